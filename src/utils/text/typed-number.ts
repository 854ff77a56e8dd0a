import { translate } from '../i18n'

/**
 * The digits, the minus and the decimal point as a program reads them: Asian keyboards type others, and some phones a
 * comma. One or two digits behind it are decimals, as are all behind "0,"; three may be thousands, and nobody knows which.
 * A list of numbers stays as it is.
 */
export const plainDigits = (text: string): string =>
  text
    .normalize('NFKC')
    .trim()
    .replace(/^[—−–ー]/, '-')
    .replaceAll('。', '.')
    .replace(/^(-?0|[^.,]*(?=,\d{0,2}(?!\d))),(?!.*[.,]\d)/, '$1.')

/** Some phones offer no minus beside the digits: below zero, somebody needs all keys. */
export const isTemperature = (unit?: string | null): boolean => /℃|℉|° ?[CF]|摄氏/i.test(unit ?? '')

/**
 * A price or a quantity as it was typed, 0 for an empty field. NaN when it is no number or below 0, so that nothing false
 * is reckoned or sent: "1,200" is NaN.
 */
export function typedNumber(text: string): number {
  const plain = plainDigits(text)
  if (!plain) return 0
  return /^(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : NaN
}

/** Names what can't be read, '' when it can. */
export function numberProblem(text: string, name = ''): string {
  if (!Number.isNaN(typedNumber(text))) return ''
  return name ? translate('common.badNumberIn', { name }) : translate('common.badNumber')
}
