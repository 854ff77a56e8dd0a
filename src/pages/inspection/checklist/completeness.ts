/** When an item counts as done, and what keeps a checklist from being submitted. */
import { translate } from '@/utils/i18n'
import { getCheckType } from './check-type'
import {
  aboutItem,
  getInspectionItemName,
  getRemarkText,
  hasInspectionResultValue,
  isPresent,
  saysEnough,
  type ChecklistItem,
} from './item'
import { hasNumericRange, isAmbiguous } from './limits'
import { hasPhoto, missesPhoto } from './photo-rules'

type Item = Partial<ChecklistItem>

const hasAddress = (item: Item) => Array.isArray(item.photo_urls) && item.photo_urls.length > 0

const isAnswered: Record<string, (item: Item) => boolean> = {
  numeric: (item) =>
    hasInspectionResultValue(item)
      ? !isAmbiguous(item)
      : !hasNumericRange(item) && ['normal', 'wear', 'replace'].includes(String(item.verdict)),
  text: hasInspectionResultValue,
  signature: (item) => Boolean(item.signature_url) || hasAddress(item) || hasInspectionResultValue(item),
  photo: (item) => hasPhoto(item) || Boolean(item.photo) || hasAddress(item),
}

const isDamaged = (item: Item) => item.verdict === 'wear' || item.verdict === 'replace'

/** Damage that is described in too few words, or not at all. */
export const lacksDescription = (item: Item): boolean =>
  getCheckType(item) === 'text' && isDamaged(item) && !saysEnough(item.result_value)

export function isItemCompleted(item: Item | null | undefined): boolean {
  if (!item || missesPhoto(item)) return false
  if (item.verdict === 'na') return saysEnough(getRemarkText(item))
  const type = getCheckType(item)
  if (type === 'text' && isDamaged(item)) return !lacksDescription(item)
  if (Object.hasOwn(isAnswered, type)) return isAnswered[type]!(item)
  return hasInspectionResultValue(item) || isPresent(item.result)
}

/** Writes down whether the item is complete, as drafts carry it. */
export function enforceCompletionState(item: ChecklistItem | null | undefined): boolean {
  if (!item) return false
  item.completed = isItemCompleted(item)
  return item.completed
}

/** The key of the text that tells what an item lacks; null when it can be submitted. */
export function blockReason(item: ChecklistItem): string | null {
  if (lacksDescription(item)) return 'inspection.descRequired'
  if (item.verdict === 'na' && !saysEnough(getRemarkText(item))) return 'inspection.naReasonRequired'
  if (item.verdict !== 'na' && isAmbiguous(item)) return 'inspection.inputNumber'
  if (missesPhoto(item)) {
    return item.photo_required_when === 'always'
      ? 'inspection.alwaysPhotoRequired'
      : 'inspection.replacePhotoRequired'
  }
  return item.required && !isItemCompleted(item) ? 'inspection.completeRequired' : null
}

export interface Missing {
  item: ChecklistItem
  /** What it lacks, with its name. */
  reason: string
}

/** What keeps the items from being submitted, one reason each. With `optional`, those that may stay open are told too. */
export function missingIn(items: readonly ChecklistItem[], { optional = false } = {}): Missing[] {
  return items.flatMap((item) => {
    const key = blockReason(item) ?? (optional && !isItemCompleted(item) ? 'inspection.incomplete' : null)
    return key ? [{ item, reason: aboutItem(getInspectionItemName(item), translate(key)) }] : []
  })
}

export const getSubmitBlockReasons = (items: readonly ChecklistItem[]): string[] =>
  items.length ? missingIn(items).map(({ reason }) => reason) : [translate('inspection.completeRequired')]

const mostReasons = 8

/** As many reasons as a dialog can show, then how many more there are. */
export function shortReasons(reasons: readonly string[]): string[] {
  const more = reasons.length - mostReasons
  return more > 0 ? [...reasons.slice(0, mostReasons), `…(+${more})`] : [...reasons]
}

export function progressOf(items: readonly ChecklistItem[]) {
  const done = items.filter(isItemCompleted).length
  const requiredOpen = items.filter((item) => item.required && !isItemCompleted(item)).length
  return {
    done,
    total: items.length,
    /** Required items that are still open. */
    requiredOpen,
  }
}
