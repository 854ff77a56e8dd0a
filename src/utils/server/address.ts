/** Server paths. Every id and every value is encoded here and nowhere else. */

type Value = string | number | null | undefined

const unsafe = new Set(['', '.', '..'])

/** path`/api/v1/work-orders/${id}/materials`. Refuses ids that would make it another path. */
export function path(parts: TemplateStringsArray, ...values: Value[]): string {
  return String.raw({ raw: parts }, ...values.map(segment))
}

function segment(value: Value): string {
  const text = String(value ?? '')
  if (unsafe.has(text)) throw new Error(`"${text}" is no id`)
  return encodeURIComponent(text)
}

/**
 * "?a=1&b=x%2Cy", or '' when nothing is left. Absent values are dropped, and empty texts unless they are to be kept;
 * lists are joined by ",".
 */
export function query(pairs: object, { keepEmpty = false } = {}): string {
  const written = Object.entries(pairs)
    .filter(([, value]) => value !== undefined && value !== null && (keepEmpty || value !== ''))
    .map(([key, value]) => `${encodeURIComponent(key)}=${encodeURIComponent(String(value))}`)
  return written.length ? `?${written.join('&')}` : ''
}
