/** Lists of work orders in which the orders of one group stand as one card. */
import type { HierarchyGroup, WorkOrder } from '@/types'
import { readTime } from '@/utils/text/format'
import { asText as text } from '@/utils/text/as-text'
import { rootEquipmentName } from './orders'

export type SingleOrder = WorkOrder & { isGroup: false }

/**
 * Built from the first order of the group and filled up by the later ones; the counts stay at zero
 * unless the caller passes `status`.
 */
export interface FoldedGroup extends HierarchyGroup {
  isGroup: true
  hierarchy_plan_name: string
  hierarchy_root_equipment_id: string
  root_equipment_id: string
  root_equipment_name: string
  work_orders: WorkOrder[]
  status_summary: { pending: number; 'in-progress': number; completed: number; draft_completed: number }
  created_at: string
  updated_at: string
  completed_at: string
}

export type FoldedOrder = FoldedGroup | SingleOrder

interface FoldOptions {
  /** How the screen reads the status words that a group counts. */
  status?(raw: unknown): string
  /** The times by which entries are sorted; the first that is filled counts. */
  times?: readonly string[]
  /** With '>=' the later of two orders of the same time gives the group its dates. */
  later?: '>' | '>='
}

/** Groups in order of first appearance, then single orders, the newest first. */
export function foldGroups(orders: readonly WorkOrder[], options: FoldOptions = {}): FoldedOrder[] {
  const { status, times = ['created_at'], later = '>' } = options
  const groups = new Map<string, FoldedGroup>()
  const singles: SingleOrder[] = []
  // Sort times by object identity. Each entry has to be registered here, because the final sort
  // reads its time without a check.
  const timeOf = new Map<FoldedOrder, number>()

  for (const order of orders) {
    if (!order) continue
    const time = firstTime(order, times)
    // Ids are compared as trimmed text; a missing or blank one makes a single order.
    const id = String(order.hierarchy_group_id ?? '').trim()
    if (!id) {
      const single: SingleOrder = { ...order, isGroup: false }
      singles.push(single)
      timeOf.set(single, time)
      continue
    }
    let group = groups.get(id)
    if (!group) {
      group = newGroup(id, order)
      groups.set(id, group)
      timeOf.set(group, time)
    }
    const latest = timeOf.get(group)!
    // For two orders of 10:00, '>' keeps the dates of the first and '>=' takes those of the
    // second.
    if (time > latest || (later === '>=' && time === latest)) {
      timeOf.set(group, time)
      // A date that the later order lacks keeps its former value, so the three may stem from
      // different orders.
      for (const field of dateFields) group[field] = text(order[field]) || group[field]
    }
    addToGroup(group, order, status)
  }

  // Both kinds are sorted together; at equal times the stable sort leaves groups before singles.
  const folded: FoldedOrder[] = [...groups.values(), ...singles]
  return folded.sort((a, b) => timeOf.get(b)! - timeOf.get(a)!)
}

const dateFields = ['created_at', 'updated_at', 'completed_at'] as const

/**
 * Only the first filled field is read, even if `readTime` gets nothing from it; the result is then
 * 0, which sorts behind later times.
 */
function firstTime(order: WorkOrder, fields: readonly string[]): number {
  const sent = fields.map((field) => text(order[field])).find(Boolean)
  return readTime(sent)?.getTime() ?? 0
}

function newGroup(id: string, order: WorkOrder): FoldedGroup {
  return {
    isGroup: true,
    hierarchy_group_id: id,
    hierarchy_plan_name: text(order.hierarchy_plan_name),
    hierarchy_root_equipment_id: '',
    root_equipment_id: '',
    root_equipment_name: '',
    work_orders: [],
    status_summary: { pending: 0, 'in-progress': 0, completed: 0, draft_completed: 0 },
    created_at: text(order.created_at),
    updated_at: text(order.updated_at),
    completed_at: text(order.completed_at),
  }
}

function addToGroup(group: FoldedGroup, order: WorkOrder, status: FoldOptions['status']): void {
  const hierarchyRoot = text(order.hierarchy_root_equipment_id)
  const root = text(order.root_equipment_id)
  // Has to be read before the push below.
  const isFirst = group.work_orders.length === 0
  // Only the first order may lend its plain root here. If it names no root and the second has just
  // `root_equipment_id` 'B', this stays empty while the next line takes 'B'.
  group.hierarchy_root_equipment_id ||= hierarchyRoot || (isFirst ? root : '')
  group.root_equipment_id ||= root || hierarchyRoot
  group.root_equipment_name ||= rootEquipmentName(order)
  group.work_orders.push(order)
  if (!status) return
  const word = status(order.status)
  if (word === 'pending' || word === 'in-progress' || word === 'completed') group.status_summary[word]++
  // Counted on top of the status: an in-progress order with a draft raises two counts, so their
  // sum can exceed the number of orders.
  if (order.draft_completed && word !== 'completed') group.status_summary.draft_completed++
}
