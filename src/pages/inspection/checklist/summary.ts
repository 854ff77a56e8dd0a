/** Sums a checklist up into one word, by which the orders of a group are told apart. */
import { optionVerdict } from '@/vocabulary/inspection-words'
import { reading } from '@/vocabulary/vocabulary'
import { asText } from '@/utils/text/as-text'
import { loose } from '@/vocabulary/word'
import { isItemCompleted } from './completeness'
import type { ChecklistItem } from './item'

export type SummaryStatus = 'normal' | 'wear' | 'replace' | ''

/**
 * Matches whole words only. An unknown word gives '', which is falsy and so lets the search in
 * `parts` go on.
 */
const exactly = reading(
  {
    replace: ['replace', 'replacement', 'need_replace', 'needs_replacement', '更换', '需更换', '需要更换'],
    wear: ['wear', 'worn', 'abnormal', 'warning', 'warn', 'fail', '磨损', '异常'],
    normal: ['normal', 'pass', 'passed', 'ok', '正常'],
    '': [],
  },
  { form: loose, fallback: '' },
)
/** Looked for inside longer words, in this order: "abnormal" contains "normal". */
const parts = {
  replace: ['replace', '更换'],
  wear: ['wear', '磨损', 'abnormal', '异常', 'fail'],
  normal: ['normal', '正常', 'pass'],
}

/**
 * The exact table goes first, the search inside words second: "replaced" isn't in the table but
 * contains "replace".
 */
export function normalizeChecklistSummaryStatusValue(value: unknown): SummaryStatus {
  const text = loose(asText(value))
  const found =
    exactly.read(value) ||
    Object.entries(parts).find(([, words]) => words.some((each) => text.includes(each)))?.[0]
  return (found ?? '') as SummaryStatus
}

/**
 * The order is the precedence: a `verdict` that can be read outranks `result`, and so on down. A
 * field whose word isn't understood is passed over.
 */
const statusFields = [
  'verdict',
  'result',
  'result_status',
  'resultStatus',
  'status',
  'check_result',
  'checkResult',
  'summary_status',
  'summaryStatus',
]

export function getChecklistItemSummaryStatus(
  item: Partial<ChecklistItem> | null | undefined,
): SummaryStatus {
  if (!item) return ''
  // These flags outrank every worded status, but only as a real `true`.
  if (item.needs_replacement === true || item.need_replace === true) return 'replace'
  const told = statusFields.map((field) => normalizeChecklistSummaryStatusValue(item[field])).find(Boolean)
  if (told) return told
  if (typeof item.pass === 'boolean') return item.pass ? 'normal' : 'wear'
  // A measured 0 goes on as an answer. `value` is asked only when `result_value` is null or
  // undefined, not when it is an empty string.
  const value = item.result_value ?? item.value
  if (value === undefined || value === null || value === '') return ''
  const chosen = optionVerdict(value)
  // Any verdict of an option other than 'normal' counts as wear; 'replace' can't come from here.
  if (chosen) return chosen === 'normal' ? 'normal' : 'wear'
  return isItemCompleted(item) ? 'normal' : ''
}

/**
 * The worst status wins: normal, wear and '' together give 'wear'. A list that is null or empty
 * gives ''.
 */
export function getChecklistSummaryStatus(
  items: readonly Partial<ChecklistItem>[] | null | undefined,
): SummaryStatus {
  const found = new Set((items ?? []).map(getChecklistItemSummaryStatus))
  if (found.has('replace')) return 'replace'
  if (found.has('wear')) return 'wear'
  // An item may be completed and yet have no status of its own; one such item is enough for
  // 'normal' when nothing worse was found.
  return found.has('normal') || items?.some(isItemCompleted) ? 'normal' : ''
}
