/** What an answer changes on its item. Cards call these, never while the order is read-only. */
import { translate } from '@/utils/i18n'
import { optionVerdict, type Verdict } from '@/vocabulary/inspection-words'
import { getCheckType } from './check-type'
import { getRemarkText, saysEnough, trimmed, type ChecklistItem } from './item'
import { getNumericObjectiveVerdict } from './limits'

/** What a "normal" stores in a text item, in every language. */
export const normalText = '正常'

/** A text that the verdict wrote, not the user. */
export const isAutoNormalText = (item: Partial<ChecklistItem>): boolean =>
  getCheckType(item) === 'text' && [normalText, 'Normal', 'normal'].includes(trimmed(item.result_value))

export function selectOption(item: ChecklistItem, option: string): void {
  const verdict = optionVerdict(option)
  item.result_value = option
  if (verdict) {
    item.result = verdict === 'normal' ? 'pass' : 'fail'
    setVerdict(item, verdict, { preserveValue: true })
  } else {
    setVerdict(item, null, { preserveValue: true })
    item.result = undefined
  }
}

export interface VerdictOptions {
  /** Keeps the chosen option of a `select` item. */
  preserveValue?: boolean
}

export function setVerdict(
  item: ChecklistItem,
  verdict: Verdict | null,
  { preserveValue = false }: VerdictOptions = {},
): void {
  const before = item.verdict
  item.verdict = verdict ?? undefined
  item._verdict_locked = true
  item._auto = false
  if (verdict === 'na') {
    item._show_remark = true
    item.completed = saysEnough(getRemarkText(item))
    return
  }
  item._show_more = false
  if (before === 'na') {
    // It told why the check didn't apply.
    setItemRemark(item, '')
    item._show_remark = false
  }
  const type = getCheckType(item)
  if (type === 'select' && !preserveValue) chooseFor(item, verdict)
  if (type === 'text' && verdict) writeFor(item, verdict)
}

/** The option that says what the verdict says. */
function chooseFor(item: ChecklistItem, verdict: Verdict | null): void {
  if (!verdict) return
  const fails = verdict === 'replace'
  const option = item.options.find((each) => optionVerdict(each) === (fails ? 'replace' : 'normal'))
  item.result_value = option ?? translate(fails ? 'inspection.abnormal' : 'inspection.normal')
  item.result = fails ? 'fail' : 'pass'
}

function writeFor(item: ChecklistItem, verdict: Verdict): void {
  const isOwnText = trimmed(item.result_value) !== '' && !isAutoNormalText(item)
  item._text_force_open = verdict !== 'normal'
  if (!isOwnText) item.result_value = verdict === 'normal' ? normalText : ''
}

/** On every change of a measured value. The user's own "wear" or "replace" stands; a "normal" must be true. */
export function checkNumericValue(item: ChecklistItem): void {
  const measured = getNumericObjectiveVerdict(item)
  if (!item._verdict_locked) item.verdict = measured ?? undefined
  else if (measured && item.verdict === 'normal' && measured !== 'normal') {
    item.verdict = measured
    item._verdict_locked = false
  }
}

/** On every change of a text answer. */
export function checkTextValue(item: ChecklistItem): void {
  if (item.verdict === 'normal') item._text_force_open = true
}

export function setItemRemark(item: ChecklistItem, text: string): void {
  item.remark = text
  item.notes = text
}

/** On every change of a remark, which is the reason of an item that doesn't apply. */
export function onRemarkInput(item: ChecklistItem, text: string): void {
  setItemRemark(item, text)
  if (item.verdict === 'na') setVerdict(item, 'na')
}

/** Whether a text item shows its input. */
export function textInputVisible(item: ChecklistItem): boolean {
  if (getCheckType(item) !== 'text' || item.verdict === 'na') return false
  if (item._text_force_open || item.verdict === 'wear' || item.verdict === 'replace') return true
  return item.verdict !== 'normal' && trimmed(item.result_value) !== '' && !isAutoNormalText(item)
}
