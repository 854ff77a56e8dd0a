/** Marks the checklist of an order that nobody could get to, and gives back what it held. */
import { checkNumericValue, setItemRemark } from './answers'
import { getCheckType } from './check-type'
import { getRemarkText, trimmed, type ChecklistItem } from './item'
import { getItemPhotos } from './photo'

const answerOf = (item: ChecklistItem) =>
  JSON.stringify([item.result_value ?? '', getItemPhotos(item).length, Boolean(item.signature_url)])

/** What somebody wrote stays; the reason stands where nothing did. */
export function applyNaToCurrentChecklist(items: readonly ChecklistItem[], reason: string): void {
  for (const item of items) {
    const { verdict, _verdict_locked, _show_remark, _before_na } = item
    const before = _before_na ?? { verdict, _verdict_locked, _show_remark, remark: getRemarkText(item) }
    const marked = trimmed(before.remark) ? before.remark : reason
    item._before_na = { ...before, marked, answer: answerOf(item) }
    setItemRemark(item, marked)
    Object.assign(item, { verdict: 'na', _verdict_locked: true, _show_remark: true })
  }
}

/** Whether an item has been answered since its order was marked: somebody got there after all. */
export const isAnsweredSince = (item: ChecklistItem): boolean =>
  Boolean(item._before_na) && (item.verdict !== 'na' || answerOf(item) !== item._before_na!.answer)

/** What was entered since stays. */
export function clearNaFromCurrentChecklist(items: readonly ChecklistItem[]): void {
  for (const item of items) {
    const before = item._before_na
    if (!before) continue
    item._before_na = undefined
    const { verdict, _verdict_locked, _show_remark, remark, marked } = before
    if ([marked, ''].includes(getRemarkText(item))) setItemRemark(item, remark)
    if (item.verdict === 'na') Object.assign(item, { verdict, _verdict_locked, _show_remark })
    if (getCheckType(item) === 'numeric') checkNumericValue(item)
  }
}
