/** The finished inspections that a report can be made of. What was inspected together is one row. */
import { todayYmd } from '@/utils/text/format'
import { groupInOrder } from '@/utils/text/group-in-order'

/** The server is asked for no more at once. */
export const limit = 500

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

const day = 86_400_000

/** Where an end is open, the halves part between 2000 and today. A single day has none. */
export function halvesOf({ from, to }: { from: string; to: string }) {
  const [first, last] = [Date.parse(from || '2000-01-01'), Date.parse(to || todayYmd())]
  if (first >= last) return []
  const middle = Math.floor((first + last) / 2 / day) * day
  const dateOf = (time: number) => new Date(time).toISOString().slice(0, 10)
  return [
    { from: dateOf(middle + day), to },
    { from, to: dateOf(middle) },
  ]
}

/** The day of which there may be more than the server names, '' without one. */
export const fullDayOf = (bills: readonly SourceBill[]): string =>
  groupInOrder(bills, dayOf).find(({ rows }) => rows.length >= limit)?.key ?? ''
