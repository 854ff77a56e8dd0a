/** A handover while it is written. */
import { todayYmd } from '@/utils/text/format'
import { storedUser } from '@/utils/session/current-user'
import { asText } from '@/utils/text/as-text'
import { firstText } from '@/utils/server/replies'
import { commonItem } from '@/vocabulary/workforce'
import { itemsOf, type PendingItem, type ShiftHandover } from './handovers'

export interface HandoverForm {
  handover_date: string
  shift_type: string
  leader_id: string
  department_id: string
  main_content: string
  abnormal_description: string
  pending_items: PendingItem[]
  /** Typed, but not added yet. */
  item: string
  /** What the chosen ones are called, as long as their lists are missing. */
  names: { creator: string; leader: string; department: string }
}

export function formOf(handover?: ShiftHandover): HandoverForm {
  return {
    handover_date: handover ? asText(handover.handover_date) : todayYmd(),
    shift_type: handover ? asText(handover.shift_type) : 'morning',
    leader_id: asText(handover?.leader_id),
    department_id: asText(handover ? handover.department_id : storedUser()?.department_id),
    main_content: asText(handover?.main_content),
    abnormal_description: asText(handover?.abnormal_description),
    pending_items: handover ? itemsOf(handover).map((one) => ({ ...one })) : [],
    item: '',
    names: {
      creator: handover
        ? firstText(handover, ['created_by_username', 'created_by_name'])
        : firstText(storedUser(), ['username', 'name']),
      leader: firstText(handover, ['leader_name', 'leader_username']),
      department: firstText(handover, ['department_name']),
    },
  }
}

/** What was changed in a form that was begun earlier, in the record as it is now. */
export function withChanges(
  now: HandoverForm,
  { form, begun }: { form: HandoverForm; begun: HandoverForm },
): HandoverForm {
  const isChanged = ([field, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(begun[field as keyof HandoverForm])
  const changes = Object.fromEntries(Object.entries(form).filter(isChanged))
  return { ...now, ...changes, pending_items: withItems(now.pending_items, form, begun) }
}

/** Each of two people may have added items, and taken some away. */
function withItems(now: PendingItem[], form: HandoverForm, begun: HandoverForm): PendingItem[] {
  const isNewTo = (items: PendingItem[]) => (one: PendingItem) => !items.some(({ item }) => item === one.item)
  const removed = without(begun.pending_items, form.pending_items)
  const added = form.pending_items.filter(isNewTo(begun.pending_items))
  return [...without(now, removed), ...added.filter(isNewTo(now))]
}

/** Of two equal ones only one may be gone. */
function without(items: readonly PendingItem[], others: readonly PendingItem[]): PendingItem[] {
  const left = [...others]
  return items.filter(({ item, assignee }) => {
    const at = left.findIndex((one) => one.item === item && one.assignee === assignee)
    if (at >= 0) left.splice(at, 1)
    return at < 0
  })
}

/** False when there is nothing to add, or it is there already: then the field keeps its text. */
export function addItem(form: HandoverForm, text = form.item): boolean {
  const item = text.trim()
  if (!item || form.pending_items.some((one) => one.item === item)) return false
  form.pending_items.push({ item, assignee: '', status: 'pending' })
  return true
}

/** What still stands in the field for pending items is meant to be one. */
export function bodyOf({ item, names: _, ...written }: HandoverForm) {
  const form = { ...written, item, pending_items: [...written.pending_items] } as HandoverForm
  addItem(form)
  return { ...written, pending_items: form.pending_items }
}
export type HandoverBody = ReturnType<typeof bodyOf>

const fields = [
  'handover_date',
  'shift_type',
  'leader_id',
  'department_id',
  'main_content',
  'abnormal_description',
] as const

/** Whether the server's handover says what was sent. */
export const isSaved = (handover: ShiftHandover, body: HandoverBody): boolean =>
  fields.every((field) => asText(handover[field], true) === asText(body[field], true)) &&
  itemsOf(handover)
    .map(({ item }) => item)
    .join('\n') === body.pending_items.map(({ item }) => item).join('\n')

export const commonItems = () => commonItem.options().map(({ label }) => label)
