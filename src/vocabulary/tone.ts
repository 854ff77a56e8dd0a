/** Colours by meaning. `styles/tokens.css` holds --tone-<name> and its tint --tone-<name>-tint. */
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
  | 'magenta'
  | 'indigo'
  | 'purple'
  | 'surplus'

/** A word of the server's as screens show it: `key` in the catalogue, else the fixed `text`. */
export interface Word<Code extends string = string> {
  code: Code
  key?: string
  text?: string
  tone: Tone
}
