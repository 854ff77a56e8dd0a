/** How words are compared. */
import { asText } from '@/utils/text/as-text'

export const trimmed = (sent: string): string => sent.trim()
export const lower = (sent: string): string => sent.toLowerCase()
/** Neither case nor blanks around a word count. */
export const loose = (sent: string): string => sent.trim().toLowerCase()
export const hyphens = (sent: string): string => loose(sent).replaceAll('_', '-')

export function isOneOf(
  raw: unknown,
  words: readonly string[],
  { trim = false, anyCase = false } = {},
): boolean {
  const text = asText(raw, trim)
  return words.includes(anyCase ? text.toLowerCase() : text)
}
