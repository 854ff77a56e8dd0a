/** The finished inspections that a report can be made of. What was inspected together is one row. */
import { groupInOrder } from '@/utils/text/group-in-order'

export interface SourceBill {
  work_order_id: string
  hierarchy_group_id?: string | null
  hierarchy_root_equipment_id?: string | null
  equipment_id?: string
  equipment_name?: string
  title?: string
  type?: string
  completed_at?: string | null
  /** Another report has it already. */
  already_referenced?: boolean
}

export interface SourceRow {
  key: string
  title: string
  equipment: string
  type: string
  /** The day on which the last of them was finished, as written. */
  day: string
  isGroup: boolean
  orders: number
  /** The orders that no report has yet. */
  free: SourceBill[]
}

const dayOf = ({ completed_at }: SourceBill) => (completed_at ?? '').slice(0, 10)

export const sourceRows = (bills: readonly SourceBill[]): SourceRow[] =>
  groupInOrder(
    bills,
    (bill) => (bill.hierarchy_group_id ? `G:${bill.hierarchy_group_id}` : `W:${bill.work_order_id}`),
    (bill) =>
      Boolean(bill.hierarchy_root_equipment_id) && bill.hierarchy_root_equipment_id === bill.equipment_id,
  ).map(({ key, leader, rows }) => {
    const first = rows[0]!
    return {
      key,
      title: leader.title || first.title || first.work_order_id,
      equipment: leader.equipment_name || first.equipment_name || '',
      type: first.type ?? '',
      day: rows.map(dayOf).sort().at(-1)!,
      isGroup: Boolean(first.hierarchy_group_id),
      orders: rows.length,
      free: rows.filter((bill) => bill.already_referenced !== true),
    }
  })

/** The chosen period; an end that is left open is that of the orders. */
export function periodOf({ from, to }: { from: string; to: string }, bills: readonly SourceBill[]) {
  const days = bills.flatMap((bill) => dayOf(bill) || []).sort()
  return { start: from || (days[0] ?? ''), end: to || (days.at(-1) ?? '') }
}
