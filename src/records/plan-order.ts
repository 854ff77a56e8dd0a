import type { WorkOrder } from '@/types'
import { readTime } from '@/utils/text/format'
import { localizedEquipmentName } from './localized-record'

const orderFields = [
  'sort_order',
  'display_order',
  'order_index',
  'plan_order',
  'sequence',
  'seq',
  'order_no',
  'task_order',
]

/** The first field that reads as a number. An empty one counts as 0; without any, the order goes last. */
const place = (order: WorkOrder): number =>
  orderFields.map((field) => Number(order[field])).find(Number.isFinite) ?? Infinity

const name = (order: WorkOrder) => String(localizedEquipmentName(order) || order.title || '').trim()
const created = (order: WorkOrder) => readTime(order.created_at)?.getTime() ?? 0
/** EQ-2 before EQ-10. */
const { compare } = new Intl.Collator('zh-Hans-CN', { numeric: true, sensitivity: 'base' })

/** The orders of a group as the plan has them, else by the names of their equipment. */
export const inPlanOrder = (orders: readonly WorkOrder[]): WorkOrder[] =>
  [...orders].sort((a, b) => {
    const [first, second] = [place(a), place(b)]
    if (first !== second) return first < second ? -1 : 1
    return (
      compare(name(a), name(b)) ||
      compare(String(a.work_order_id ?? '').trim(), String(b.work_order_id ?? '').trim()) ||
      created(a) - created(b)
    )
  })
