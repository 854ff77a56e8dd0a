/** A value that may stand there as JSON text or as it is; undefined when the text can't be read. */
export function readJson(value: unknown): unknown {
  if (typeof value !== 'string') return value
  try {
    return JSON.parse(value)
  } catch {
    return undefined
  }
}
