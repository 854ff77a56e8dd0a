/** Measured values and the limits that they are held against. Both limits belong to the range. */
import { translate } from '@/utils/i18n'
import { isTemperature, plainDigits } from '@/utils/text/typed-number'
import { getCheckType } from './check-type'
import { hasInspectionResultValue, isPresent, type ChecklistItem } from './item'

type Item = Partial<ChecklistItem>

const lower = (item: Item) => item.min_value ?? item.min
const upper = (item: Item) => item.max_value ?? item.max
const below = (value: number, limit: unknown) => isPresent(limit) && value < Number(limit)
const above = (value: number, limit: unknown) => isPresent(limit) && value > Number(limit)

const textOf = (value: unknown) => plainDigits(String(value ?? ''))

/** The whole text as a number; blanks are none. */
const asNumber = (value: unknown) => (textOf(value) ? Number(textOf(value)) : NaN)

export const hasNumericRange = (item: Item): boolean =>
  [lower(item), upper(item)].some((limit) => Number.isFinite(asNumber(limit)))

/** A value as the server can read it, also when it was typed with a comma or with wide digits. */
export const plainMeasure = (value: ChecklistItem['result_value']) =>
  typeof value === 'string' && !Number.isNaN(asNumber(value)) ? textOf(value) : value

export const mayBeNegative = (item: Item): boolean =>
  asNumber(lower(item)) < 0 ||
  asNumber(upper(item)) < 0 ||
  (isTemperature(item.unit) && Number.isNaN(asNumber(lower(item))))

/** What the value says by itself; null when it says nothing. Too low is worn, too high is to be replaced. */
export function getNumericObjectiveVerdict(item: Item): 'normal' | 'wear' | 'replace' | null {
  const value = asNumber(item.result_value)
  if (Number.isNaN(value)) return null
  if (below(value, lower(item))) return 'wear'
  if (above(value, upper(item))) return 'replace'
  return [lower(item), upper(item)].some(isPresent) ? 'normal' : null
}

/** "1,200" is 1.2 or 1200, and "9..5" nobody knows what. "380,381,379" are three phases. */
export const isAmbiguous = (item: Item): boolean => {
  const text = textOf(item.result_value)
  const isMistyped = /^-?[\d.]+$/.test(text) && Number.isNaN(Number(text))
  return getCheckType(item) === 'numeric' && (isMistyped || /^[^.,]*\d,\d{3}(?!\d)[^,]*$/.test(text))
}

/** Also for a value with its unit behind it. */
export function isValueOutOfRange(item: Item): boolean {
  const isOne = hasInspectionResultValue(item) && !isAmbiguous(item)
  const value = isOne ? Number.parseFloat(textOf(item.result_value)) : NaN
  return below(value, lower(item)) || above(value, upper(item))
}

export function getNumericPlaceholder(item: Item): string {
  const [min, max] = [lower(item), upper(item)]
  if (!isPresent(min) && !isPresent(max)) return translate('inspection.inputNumber')
  return translate('inspection.rangeHint', {
    min: isPresent(min) ? min : '-∞',
    max: isPresent(max) ? max : '+∞',
  })
}
