export interface WordOptions {
  trim?: boolean
  anyCase?: boolean
  /** What an unknown word becomes: itself, lower-cased, lower-cased with "-" for "_", or a fixed word. */
  other?: 'asSent' | 'lower' | 'hyphens' | { word: string }
  /** What an empty or missing word becomes. */
  empty?: string
}

/** Reads a word of the server's by a table that lists the spellings of each meaning. */
export function word(raw: unknown, table: Spellings, options: WordOptions = {}): string {
  const { trim = false, anyCase = false, other = 'asSent', empty = '' } = options
  const sent = asText(raw, trim)
  if (!sent) return empty
  const looked = anyCase ? sent.toLowerCase() : sent
  for (const [meaning, spellings] of Object.entries(table)) {
    if (spellings.includes(looked)) return meaning
  }
  if (typeof other === 'object') return other.word
  if (other === 'asSent') return sent
  return other === 'lower' ? sent.toLowerCase() : sent.toLowerCase().replaceAll('_', '-')
}

export type Spellings = Readonly<Record<string, readonly string[]>>

export function asText(raw: unknown, trim = false): string {
  const text = raw === null || raw === undefined ? '' : String(raw)
  return trim ? text.trim() : text
}

export function isOneOf(
  raw: unknown,
  words: readonly string[],
  { trim = false, anyCase = false } = {},
): boolean {
  const text = asText(raw, trim)
  return words.includes(anyCase ? text.toLowerCase() : text)
}
