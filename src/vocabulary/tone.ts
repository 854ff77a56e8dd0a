/**
 * Colours by meaning. A tag draws its text in the colour and its ground in the colour's tint; `styles/tokens.css`
 * has both for each name.
 */
export type Tone =
  | 'brand'
  | 'info' // #1890FF
  | 'success' // #52C41A
  | 'warning' // #FA8C16
  | 'amber' // #FAAD14
  | 'danger' // #F5222D
  | 'critical' // #FF4D4F
  | 'high' // #FF7A45
  | 'low' // #FADB14
  | 'neutral' // #8C8C8C
  | 'cyan' // #13C2C2
  | 'magenta' // #EB2F96
  | 'indigo' // #2F54EB
  | 'purple' // #722ED1
  | 'surplus' // #1677FF
  // Greys that stand side by side on one screen.
  | 'stopped' // #999999
  | 'rest' // #BFBFBF
  | 'pale' // #D9D9D9
  | 'unknown' // #666666
  // Dark text on the tint of its hue.
  | 'muted' // #595959 on #F5F5F5
  | 'success-strong' // #389E0D
  | 'info-strong' // #0958D9 on #E6F4FF
  | 'warning-strong' // #D46B08
  | 'danger-strong' // #CF1322
  | 'submitted' // #15803D on #ECFDF3
  | 'quiet' // #64748B on #F8FAFC
