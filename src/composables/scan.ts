import type { SourceTexts } from './photos'

export interface ScanTexts {
  source?: SourceTexts
  /** Nothing readable; absent: nothing is said. */
  empty?: string
  failed: string
}
/** The code that a label holds, trimmed; null when the user backed out or was told why there is none. */
export declare function scanCode(options: {
  from: 'camera' | 'ask'
  texts: ScanTexts
}): Promise<string | null>

export interface Label {
  code: string
  batch: string
  /** The text as it was read. */
  raw: string
  price?: number
}
/** Reads a label by the server's rules; without a rule for it only `raw` is filled. */
export declare function parseLabel(text: string): Promise<Label>
