/** What an item's card says. */
import { translate } from '@/utils/i18n'
import { inspectionOption, optionOutcome, optionVerdict } from '@/vocabulary/inspection-words'
import { getCheckType } from './check-type'
import { lacksDescription } from './completeness'
import { getRemarkText, saysEnough, trimmed, type ChecklistItem } from './item'
import { isValueOutOfRange } from './limits'

/** An option in the user's language. */
export const translateOption = (option: unknown): string => inspectionOption.tag(option).text

/**
 * The option that was chosen: an order may hold it in another language, or in words of the server. What is no option of
 * the item stays as it is.
 */
export function chosenOption({ options, result_value: value }: ChecklistItem): string {
  const text = String(value ?? '')
  const meant = optionVerdict(text)
  const isSame = (option: string) =>
    translateOption(option) === translateOption(text) || (meant && optionVerdict(option) === meant)
  return String(options.find((option) => String(option) === text) ?? options.find(isSame) ?? text)
}

/** Whether a finished item is marked with a tick or a cross. */
export function getItemStatusClass(item: ChecklistItem): 'pass' | 'fail' {
  if (item.verdict === 'normal') return 'pass'
  if (item.verdict === 'wear' || item.verdict === 'replace') return 'fail'
  const type = getCheckType(item)
  const failed =
    type === 'select' ? optionOutcome(item.result_value || item.result) === 'fail' : isValueOutOfRange(item)
  return failed && ['select', 'numeric'].includes(type) ? 'fail' : 'pass'
}

/** The colour of a chosen option. */
export function optionTone(option: string): 'success' | 'danger' | 'amber' | 'brand' {
  const meant = optionVerdict(option)
  if (!meant) return 'brand'
  return ({ normal: 'success', wear: 'amber', replace: 'danger' } as const)[meant]
}

/** How the pencil of the remark looks. */
export function getRemarkChipClass(item: ChecklistItem): 'warning' | 'filled' | '' {
  const remark = getRemarkText(item)
  if (item.verdict === 'na' && !saysEnough(remark)) return 'warning'
  return trimmed(remark) ? 'filled' : ''
}

export const getRemarkPlaceholder = (item: ChecklistItem): string =>
  translate(item.verdict === 'na' ? 'inspection.naRemarkPlaceholder' : 'inspection.remarkPlaceholder')

/** Damage that somebody has begun to describe. */
export const textDescInsufficient = (item: ChecklistItem): boolean =>
  lacksDescription(item) && trimmed(item.result_value) !== ''
