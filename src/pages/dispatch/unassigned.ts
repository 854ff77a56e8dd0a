/** Waiting orders that nobody has been given yet; those of one group stand together. */
import type { WorkOrder } from '@/types'
import { readTime } from '@/utils/text/format'
import { firstText } from '@/utils/server/replies'
import { listPriority } from '@/vocabulary/priority'

export interface UnassignedItem extends WorkOrder {
  item_key: string
  is_hierarchy: boolean
  /** Of a group. */
  work_orders?: WorkOrder[]
  work_order_count?: number
}

/** Of the entry in which an order stands. */
export const itemKey = ({ hierarchy_group_id, work_order_id }: WorkOrder) =>
  hierarchy_group_id ? `group:${hierarchy_group_id}` : `single:${work_order_id}`

export const titleOf = (item: UnassignedItem) =>
  firstText(item, ['title', 'equipment_name', 'hierarchy_group_id', 'work_order_id'])

const weights = { high: 3, medium: 2, low: 1 }
const weight = (priority: unknown) => weights[listPriority.read(priority)]
const madeAt = (item: WorkOrder) => readTime(item.created_at)?.getTime() ?? 0

const departmentIdOf = (order: WorkOrder) =>
  firstText(order, ['work_order_department_id', 'workOrderDepartmentId', 'department_id'])
const departmentNameOf = (order: WorkOrder) =>
  firstText(order, ['work_order_department_name', 'workOrderDepartmentName', 'department_name']) ||
  departmentIdOf(order)

const rootIdOf = (order: WorkOrder) => firstText(order, ['hierarchy_root_equipment_id', 'root_equipment_id'])

/** The order of the group's root equipment, else its first; a single order is its own. */
function rootOrder(item: UnassignedItem): WorkOrder {
  const orders = item.work_orders ?? []
  const rootId = rootIdOf(item) || orders.map(rootIdOf).find(Boolean)
  return orders.find((order) => rootId && order.equipment_id === rootId) ?? orders[0] ?? item
}

function groupOf(orders: readonly WorkOrder[]): UnassignedItem {
  const first = orders[0]!
  const item = { ...first, work_orders: orders } as unknown as UnassignedItem
  const root = rootOrder(item)
  const last = (field: string) =>
    firstText(
      orders.findLast((order) => order[field]),
      [field],
    )
  const heaviest = orders.reduce((top, order) =>
    weight(order.priority) > weight(top.priority) ? order : top,
  )
  const newest = orders.reduce((top, order) => (madeAt(order) > madeAt(top) ? order : top))
  const any = (field: string) =>
    firstText(root, [field]) || orders.map((order) => firstText(order, [field])).find(Boolean) || ''
  return {
    ...item,
    item_key: itemKey(first),
    is_hierarchy: true,
    title: firstText(first, ['title', 'hierarchy_plan_name', 'equipment_name', 'hierarchy_group_id']),
    hierarchy_plan_name: any('hierarchy_plan_name'),
    equipment_id: any('equipment_id'),
    equipment_name: any('equipment_name'),
    scheduled_start: any('scheduled_start'),
    scheduled_end: any('scheduled_end'),
    // The root's own order may have been given to somebody already.
    root_department_id: last('root_work_order_department_id') || departmentIdOf(root),
    root_department_name: last('root_work_order_department_name') || departmentNameOf(root),
    priority: heaviest.priority,
    created_at: newest.created_at,
    work_orders: [...orders],
    work_order_count: orders.length,
  }
}

/**
 * A group at the end of a page may go on in the next one, and is left out until all of it is there. What was made at the
 * same time comes in any order.
 */
export function withoutCut(rows: readonly WorkOrder[], hasMore: boolean): readonly WorkOrder[] {
  if (!hasMore) return rows
  const end = rows.at(-1)?.created_at
  const cut = new Set(rows.filter((row) => row.created_at === end).map((row) => row.hierarchy_group_id))
  return rows.filter(({ hierarchy_group_id }) => !hierarchy_group_id || !cut.has(hierarchy_group_id))
}

/** Newest first; of the same time a group goes before single orders. */
export function foldUnassigned(rows: readonly WorkOrder[]): UnassignedItem[] {
  const groups = new Map<string, WorkOrder[]>()
  const singles: UnassignedItem[] = []
  for (const row of rows) {
    const id = row.hierarchy_group_id
    if (id) groups.set(id, [...(groups.get(id) ?? []), row])
    else singles.push({ ...row, item_key: itemKey(row), is_hierarchy: false })
  }
  return [...[...groups.values()].map(groupOf), ...singles].toSorted(
    (one, other) => madeAt(other) - madeAt(one),
  )
}

export const departmentName = (item: UnassignedItem): string =>
  (item.is_hierarchy && firstText(item, ['root_department_name'])) || departmentNameOf(rootOrder(item)) || '-'

/** What decides who may take the work. */
export const assigneeParams = (item: UnassignedItem) => ({
  department_id:
    (item.is_hierarchy ? firstText(item, ['root_department_id']) : departmentIdOf(item)) || undefined,
  // A single order is about its own equipment, also when that is a part of a crane.
  equipment_id: (item.is_hierarchy && rootIdOf(item)) || firstText(item, ['equipment_id']) || undefined,
  at_datetime: plannedStart(item) || undefined,
})
export const plannedStart = (item: UnassignedItem): string =>
  firstText(rootOrder(item), ['scheduled_start']) || firstText(item, ['scheduled_start'])
