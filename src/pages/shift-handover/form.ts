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

export const commonItems = () => commonItem.options().map(({ label }) => label)
