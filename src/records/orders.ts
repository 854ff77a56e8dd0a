/** What screens read from single and grouped work orders, past the many forms in which they arrive. */
import type { GroupStatusSummary, HierarchyGroup, WorkOrder } from '@/types'
import { drawerStatus, isDraftCompleted } from '@/vocabulary/order-status'
import { asText } from '@/utils/text/as-text'
import { getHierarchyGroups, getWorkOrder } from '@/utils/api'
import { storedUser } from '@/utils/session/current-user'
import { translate } from '@/utils/i18n'
import { isRecord } from '@/utils/server/replies'
import { localizedEquipmentName, localizedEquipmentType, pickLocalizedText } from './localized-record'

/** A work order or a group, as a list row or a drawer holds it. */
export type OrderRecord = WorkOrder | HierarchyGroup
/** What a list card knows of its group before the group is loaded. */
type GroupMeta = Partial<HierarchyGroup>

const text = (value: unknown) => asText(value, true)

/** `isGroup: false` marks a single order that belongs to a group, whose id it carries. */
export function isGroup(record: OrderRecord | null | undefined): record is HierarchyGroup {
  return Boolean(record && (record.isGroup ?? (record.hierarchy_group_id || record.is_hierarchy)))
}

/** It says more than its id: there is something to show without asking the server. */
export const isTelling = (record: OrderRecord): boolean =>
  isGroup(record) ? childrenOf(record).length > 0 : Boolean(record.title || localizedEquipmentName(record))

/** The orders of a group, an empty list without any. */
export const childrenOf = (group: HierarchyGroup): WorkOrder[] =>
  Array.isArray(group.work_orders) ? group.work_orders : []

/** Submitter, approval and start rule of a group are those of its first order. */
export const firstChild = (group: HierarchyGroup): WorkOrder | undefined => childrenOf(group)[0]

const codes = ['equipment_code', 'asset_number', 'equipment_id']

/** What tells an order from others of its group whose equipment is called the same; '' when its name does. */
export function codeAmongNamesakes(
  orders: readonly WorkOrder[],
  order: WorkOrder,
  nameOf: (order: WorkOrder) => string = localizedEquipmentName,
): string {
  const name = nameOf(order)
  const others = orders.filter((each) => each.work_order_id !== order.work_order_id && nameOf(each) === name)
  if (!name || !others.length) return ''
  const code = codes.find((field) => order[field] && others.every((each) => each[field] !== order[field]))
  return String(order[code ?? 'work_order_id'])
}

/** Which machine of a group an order is for. */
export const nameInGroup = (orders: readonly WorkOrder[], order: WorkOrder): string =>
  [localizedEquipmentName(order) || order.work_order_id, codeAmongNamesakes(orders, order)]
    .filter(Boolean)
    .join(' · ')

/** The order of the group's root equipment. */
function rootChild(group: HierarchyGroup): WorkOrder | undefined {
  const rootId = text(group.hierarchy_root_equipment_id) || text(group.root_equipment_id)
  return rootId ? childrenOf(group).find((order) => text(order.equipment_id) === rootId) : undefined
}

const countFields = ['work_order_count', 'child_count', 'children_count', 'device_count']

/** The number of devices: what the group tells of itself, if that is a number above 0, else its orders. */
export function groupCount(group: HierarchyGroup): number {
  const told = countFields.map((field) => group[field]).find((value) => value !== undefined && value !== null)
  const count = Number(told)
  return Number.isFinite(count) && count > 0 ? count : childrenOf(group).length
}

const firstNumber = (...values: unknown[]) => Number(values.find(Boolean)) || 0

type StatusSummary = Record<'pending' | 'in-progress' | 'draft_completed' | 'completed', number>

/** The group's own counts, else counted from its orders. A draft-completed order counts twice. */
export function statusSummary(group: HierarchyGroup): StatusSummary {
  const told = group.status_summary as (GroupStatusSummary & Record<string, unknown>) | null | undefined
  if (told) {
    return {
      pending: firstNumber(told.pending),
      'in-progress': firstNumber(told['in-progress'], told.in_progress),
      draft_completed: firstNumber(told.draft_completed, told.draftCompleted),
      completed: firstNumber(told.completed),
    }
  }
  const counted: StatusSummary = { pending: 0, 'in-progress': 0, draft_completed: 0, completed: 0 }
  for (const order of childrenOf(group)) {
    const status = drawerStatus.read(order.status)
    if (status === 'rated') counted.completed++
    else if (status === 'pending' || status === 'in-progress' || status === 'completed') counted[status]++
    if (isDraftCompleted(order)) counted.draft_completed++
  }
  return counted
}

export interface ApprovalState {
  status: string
  step: number
  steps: number
  submitter: string
}

/** The approval of an order, or of a group's first order; the status as sent, '' when there is none. */
export function approvalStateOf(record: OrderRecord): ApprovalState {
  const source: OrderRecord | undefined = isGroup(record) ? firstChild(record) : record
  return {
    status: source?.approval_status ?? '',
    step: source?.current_step || 1,
    steps: source?.total_steps || 0,
    submitter: text(source?.created_by),
  }
}

/** Whether the signed-in user submitted the record: only then it can be withdrawn or submitted again. */
export function isSubmitter(record: OrderRecord): boolean {
  const user = storedUser()
  const id = text(user?.user_id) || text(user?.username)
  return id !== '' && id === approvalStateOf(record).submitter
}

/** Orders without an approval, and approved ones, may be started. */
export const mayStart = (record: OrderRecord): boolean =>
  ['', 'approved'].includes(approvalStateOf(record).status)

type NameField = 'assigned_to_name' | 'assignee_name'

/** Drawers take the assigned person's name first, lists the assignee's. */
export function assignee(order: WorkOrder, first: NameField = 'assignee_name'): string {
  const second: NameField = first === 'assignee_name' ? 'assigned_to_name' : 'assignee_name'
  return order[first] || order[second] || order.assigned_to || ''
}

/** Who works on a group: "A", "A / B" or "A 等3人"; `none` when nobody does. */
export function assignees(group: HierarchyGroup, options: { first?: NameField; none?: string } = {}): string {
  const names = [...new Set(childrenOf(group).map((order) => assignee(order, options.first)))].filter(Boolean)
  if (names.length === 0) return options.none ?? translate('workorderDetail.unassigned')
  if (names.length <= 2) return names.join(' / ')
  return translate('orderDrawer.people', { name: names[0]!, count: names.length })
}

/** The title of a group's first order, else the plan (if `plan`), else the id. */
export function groupTitle(group: HierarchyGroup, { plan = false } = {}): string {
  return firstChild(group)?.title || (plan && group.hierarchy_plan_name) || group.hierarchy_group_id || ''
}

/** The name of the root equipment that an order of a group carries. */
export function rootEquipmentName(order: WorkOrder): string {
  const root = order.root_equipment as { name?: unknown; equipment_name?: unknown } | null | undefined
  return (
    [
      order.root_equipment_name,
      order.hierarchy_root_equipment_name,
      root?.name,
      root?.equipment_name,
      order.parent_equipment_name,
    ]
      .map(text)
      .find(Boolean) ?? ''
  )
}

/** What stands above an order or a group, '' when there is only its id. */
export const titleOf = (record: OrderRecord): string =>
  isGroup(record) ? (firstChild(record)?.title ?? '') : record.title || localizedEquipmentName(record)

/** An order's own `type` tells what is to be done, not what its equipment is. */
export const equipmentTypeOf = (order: WorkOrder): string =>
  localizedEquipmentType({ ...order, type: undefined })

/** What an order calls its equipment, in the user's language when it knows that. */
const equipmentOf = (order?: WorkOrder): string =>
  localizedEquipmentName(order) || text(order?.equipment_name) || text(order?.equipment_id)

/** What the drawer calls a group's equipment: as its first order does. */
export const drawerGroupEquipment = (group: HierarchyGroup): string =>
  childrenOf(group).map(equipmentOf).find(Boolean) ?? ''

/** The root's name in the user's language, also when its own order isn't listed. */
function rootName(group: HierarchyGroup): string {
  const names = [group, ...childrenOf(group)].map((one) => one.root_equipment_name_i18n).find(isRecord)
  return pickLocalizedText(names, text(group.root_equipment_name))
}

/** What a group's card calls its equipment: the root, else the first order's. */
export const groupEquipment = (group: HierarchyGroup): string =>
  localizedEquipmentName(rootChild(group)) ||
  rootName(group) ||
  equipmentOf(rootChild(group)) ||
  drawerGroupEquipment(group)

/** Stands for a group that is still loading, or that the server no longer lists. */
export function placeholderGroup(id: string, title = '', meta: GroupMeta = {}): HierarchyGroup {
  return {
    ...Object.fromEntries(countFields.map((field) => [field, meta[field]])),
    isGroup: true,
    hierarchy_group_id: id,
    hierarchy_plan_name: meta.hierarchy_plan_name || title || id,
    created_at: meta.created_at || '',
    status_summary: meta.status_summary ?? undefined,
    work_orders: Array.isArray(meta.work_orders) ? meta.work_orders : [],
  }
}

/** A single order by its id; null when there is none. */
export async function findOrder(id: string): Promise<WorkOrder | null> {
  const order = await getWorkOrder(id)
  return order ? { ...order, isGroup: false } : null
}

/** Looks through the pages of groups; null when none of them holds the group. */
export async function findGroup(id: string): Promise<HierarchyGroup | null> {
  for (let page = 1, pages = 1; page <= pages; page++) {
    const reply = await getHierarchyGroups({ page, page_size: 50 })
    const found = reply?.groups?.find((group) => group.hierarchy_group_id === id)
    if (found) return { ...found, isGroup: true }
    pages = Number(reply?.total_pages) || 1
  }
  return null
}
