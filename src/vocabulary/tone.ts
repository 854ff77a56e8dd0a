/**
 * Colours by meaning. A tag draws its text in the colour and its ground in the colour's tint; `styles/tokens.css`
 * has both for each name.
 */
export type Tone =
  | 'brand'
  | 'info'
  | 'success'
  | 'warning'
  | 'amber'
  | 'danger'
  | 'critical'
  | 'high'
  | 'low'
  | 'neutral'
  | 'cyan'
  | 'magenta'
  | 'indigo'
  | 'purple'
  | 'surplus'
  // Greys that stand side by side on one screen.
  | 'stopped'
  | 'rest'
  | 'pale'
  | 'unknown'
  // Dark text on the tint of its hue.
  | 'muted'
  | 'success-strong'
  | 'info-strong'
  | 'warning-strong'
  | 'danger-strong'
  | 'submitted'
  | 'quiet'
