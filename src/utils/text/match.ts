import { asText } from '@/utils/text/as-text'

/** Whether one of the texts holds what somebody typed, in any case. Nothing typed is held by all. */
export function anyHolds(texts: readonly unknown[], typed: string): boolean {
  const wanted = typed.trim().toLowerCase()
  return !wanted || texts.some((text) => asText(text).toLowerCase().includes(wanted))
}

/** Rows whose fields hold the code itself, in any case. An empty code matches nothing. */
export function matchExact<T extends object>(
  rows: readonly T[],
  code: string,
  fields: readonly (keyof T & string)[],
): T[] {
  const wanted = code.trim().toLowerCase()
  if (!wanted) return []
  return rows.filter((row) => fields.some((field) => asText(row[field], true).toLowerCase() === wanted))
}

const goesOn = /[a-z\d-]/i

/** Whether the code stands somewhere in the text, and not only as a part of a longer one. Case counts. */
export function standsWhole(text: string, code: string): boolean {
  if (!code) return false
  for (let at = text.indexOf(code); at >= 0; at = text.indexOf(code, at + 1)) {
    if (!goesOn.test(text.charAt(at - 1)) && !goesOn.test(text.charAt(at + code.length))) return true
  }
  return false
}

/** The row whose code stands whole in the text; of several the one with the longest. */
export function matchContained<T extends object>(
  rows: readonly T[],
  text: string,
  field: keyof T & string,
): T | undefined {
  const codeOf = (row: T) => asText(row[field], true)
  return rows
    .filter((row) => standsWhole(text, codeOf(row)))
    .reduce<T | undefined>(
      (best, row) => (best && codeOf(best).length >= codeOf(row).length ? best : row),
      undefined,
    )
}
