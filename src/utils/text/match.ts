import { asText } from '@/utils/text/as-text'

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

/** Rows whose field stands somewhere inside the text, case counting. Rows without a value match nothing. */
export function matchContained<T extends object>(
  rows: readonly T[],
  text: string,
  field: keyof T & string,
): T[] {
  return rows.filter((row) => {
    const value = asText(row[field], true)
    return value !== '' && text.includes(value)
  })
}
