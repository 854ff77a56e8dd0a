export interface WordOptions {
  trim?: boolean
  anyCase?: boolean
  /** What an unknown word becomes: itself, lower-cased, with "-" for "_", or a fixed word. */
  other?: 'asSent' | 'lower' | 'hyphens' | { word: string }
  /** What an empty or missing word becomes; by default it is treated as unknown. */
  empty?: string
}
/** Reads a word of the server's by a table of its spellings. */
export function word<Code extends string>(
  raw: unknown,
  table: Readonly<Record<string, Code>>,
  options: WordOptions = {},
): string {
  const { trim = false, anyCase = false, other = 'asSent', empty } = options
  let sent = raw === null || raw === undefined ? '' : String(raw)
  if (trim) sent = sent.trim()
  if (!sent && empty !== undefined) return empty
  const looked = anyCase ? sent.toLowerCase() : sent
  if (Object.hasOwn(table, looked)) return table[looked]!
  if (typeof other === 'object') return other.word
  if (other === 'lower') return sent.toLowerCase()
  return other === 'hyphens' ? sent.toLowerCase().replaceAll('_', '-') : sent
}
