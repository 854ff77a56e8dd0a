/** What the server sent, as text; what is missing is ''. */
export function asText(raw: unknown, trim = false): string {
  const text = raw === null || raw === undefined ? '' : String(raw)
  return trim ? text.trim() : text
}
