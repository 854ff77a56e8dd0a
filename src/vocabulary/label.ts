import { translate } from '@/utils/i18n'
import type { Tone } from './tone'

/** How a word is shown: by its catalogue key, or by a text that is the same in every language. */
export interface Label {
  key?: string
  text?: string
  tone?: Tone
}
/** By word; `*` gives the tone of the words that aren't listed. */
export type Labels = Readonly<Record<string, Label>>

/** What a status tag draws. */
export interface Tag {
  text: string
  tone: Tone
}

/** The text of a word. Words without one are shown as they were sent. */
export function labelText(labels: Labels, word: string, sent: unknown = word): string {
  const label = Object.hasOwn(labels, word) ? labels[word] : undefined
  if (label?.key) return translate(label.key)
  return label?.text ?? (sent === null || sent === undefined ? '' : String(sent))
}

export function tagOf(labels: Labels, word: string, sent: unknown = word): Tag {
  const label = Object.hasOwn(labels, word) ? labels[word] : labels['*']
  return { text: labelText(labels, word, sent), tone: label?.tone ?? 'neutral' }
}
