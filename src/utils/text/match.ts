import { asText } from '@/utils/text/as-text'

/** "ＱＤ－０１" and "ｸﾚｰﾝ" with letters of their usual width. */
const plain = (text: string) => text.normalize('NFKC')
const asWritten = (text: string) => text

/** What a server is asked for: the words as they are, and where they differ also in their plain forms. */
export const spellings = (...words: string[]): string[] => [...new Set([...words, ...words.map(plain)])]

/** Whether one of the texts holds what somebody typed, in any case and width. Nothing typed is held by all. */
export function anyHolds(texts: readonly unknown[], typed: string): boolean {
  const wanted = plain(typed).trim().toLowerCase()
  return !wanted || texts.some((text) => plain(asText(text)).toLowerCase().includes(wanted))
}

/** Rows whose fields hold the code itself, in any case; without any, in any width. An empty code matches nothing. */
export function matchExact<T extends object>(
  rows: readonly T[],
  code: string,
  fields: readonly (keyof T & string)[],
): T[] {
  const find = (form: typeof plain) => {
    const wanted = form(code).trim().toLowerCase()
    return rows.filter((row) =>
      fields.some((field) => wanted && form(asText(row[field], true)).toLowerCase() === wanted),
    )
  }
  const found = find(asWritten)
  return found.length ? found : find(plain)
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

/**
 * The row whose code stands whole in the text; of several the one with the longest. Without one, letters of another width
 * count, too.
 */
export function matchContained<T extends object>(
  rows: readonly T[],
  text: string,
  field: keyof T & string,
): T | undefined {
  const codeOf = (row: T) => asText(row[field], true)
  const find = (form: typeof plain) =>
    rows
      .filter((row) => standsWhole(form(text), form(codeOf(row))))
      .reduce<T | undefined>(
        (best, row) => (best && codeOf(best).length >= codeOf(row).length ? best : row),
        undefined,
      )
  return find(asWritten) ?? find(plain)
}
