/** "All normal": fills in what nobody has touched, as far as that can be done without looking. */
import { isNotApplicable, optionVerdict } from '@/vocabulary/inspection-words'
import { selectOption, setVerdict } from './answers'
import { getCheckType } from './check-type'
import { enforceCompletionState, isItemCompleted } from './completeness'
import { getRemarkText, hasInspectionResultValue, trimmed, type ChecklistItem } from './item'
import { hasPhoto } from './photo-rules'

/** The option that says "normal", else the first that says nothing bad; '' when there is none. */
export function getDefaultNormalOption(item: ChecklistItem): string {
  if (getCheckType(item) !== 'select' || !Array.isArray(item.options)) return ''
  const isHarmless = (option: string) =>
    trimmed(option) !== '' && !optionVerdict(option) && !isNotApplicable(option)
  return item.options.find((each) => optionVerdict(each) === 'normal') ?? item.options.find(isHarmless) ?? ''
}

export const canAutoSetNormal = (item: ChecklistItem): boolean =>
  ['numeric', 'text'].includes(getCheckType(item)) || getDefaultNormalOption(item) !== ''

export const hasManualInspectionInput = (item: ChecklistItem): boolean =>
  hasInspectionResultValue(item) ||
  trimmed(getRemarkText(item)) !== '' ||
  hasPhoto(item) ||
  Boolean(item.signature_url || item.photo || item.photo_urls?.length || item.verdict)

export const getBulkNormalCandidates = (items: readonly ChecklistItem[]): ChecklistItem[] =>
  items.filter((item) => !isItemCompleted(item) && !hasManualInspectionInput(item) && canAutoSetNormal(item))

/** Answers how many items it filled in and how many are still open. */
export function applyBulkNormalDefaults(items: readonly ChecklistItem[]): { auto: number; manual: number } {
  const candidates = getBulkNormalCandidates(items)
  for (const item of candidates) {
    const option = getDefaultNormalOption(item)
    if (option) selectOption(item, option)
    setVerdict(item, 'normal', { preserveValue: true })
    if (option) item.result = 'pass'
    item._auto = true
  }
  return { auto: candidates.length, manual: items.filter((item) => !enforceCompletionState(item)).length }
}
