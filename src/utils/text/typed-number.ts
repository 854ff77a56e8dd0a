import { translate } from '../i18n'

/**
 * A price or a quantity as it was typed, 0 for an empty field. NaN when it is no number or below 0, so that nothing false
 * is reckoned or sent. One or two digits behind a comma are decimals; three may be thousands, and nobody knows which:
 * "1,200" is NaN.
 */
export function typedNumber(text: string): number {
  // Asian keyboards type wide digits.
  const plain = text
    .normalize('NFKC')
    .trim()
    .replace(/,(\d{1,2})$/, '.$1')
  if (!plain) return 0
  return /^(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : NaN
}

/** Names what can't be read, '' when it can. */
export function numberProblem(text: string, name = ''): string {
  if (!Number.isNaN(typedNumber(text))) return ''
  return name ? translate('common.badNumberIn', { name }) : translate('common.badNumber')
}
