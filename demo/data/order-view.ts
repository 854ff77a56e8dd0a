/** Work orders and their groups as the server sends them: with the state of their approval. */
import type { ApprovalRecord, HierarchyGroup, WorkOrder } from '@/types'
import { isDone } from './orders'
import { siteFacts } from './site-facts'
import { textOf } from './values'
import type { Company } from './records'

/**
 * Both views spread these fields last, so the created_by of the approval replaces that of the
 * order or of the group's first order.
 */
const approvalFields = ({ status, current_step, total_steps, steps, created_by }: ApprovalRecord) => ({
  approval_status: status,
  current_step,
  total_steps,
  approval_steps: steps,
  created_by,
})

/** The newest approval of an order or, for a child, of its group. */
export const approvalOf = (company: Company, order: Partial<WorkOrder>): ApprovalRecord | undefined =>
  company.approvals.findLast(
    (one) => one.business_id === (order.hierarchy_group_id || order.work_order_id) && one.business_id,
  )

/** Work that waits for an approval, or was refused one, may not begin. */
export const mayBegin = (company: Company, order: WorkOrder) =>
  (approvalOf(company, order)?.status ?? 'approved') === 'approved'

/**
 * The order of the spreads decides who wins: site facts and the looked-up name give way to what
 * the order carries itself, and the approval overrides both. Without an approval the last spread
 * adds nothing.
 */
export function orderView(company: Company, order: WorkOrder): WorkOrder {
  const approval = approvalOf(company, order)
  const creator = company.people.find((one) => one.user_id === order.created_by)
  return {
    ...siteFacts(order),
    creator_name: creator?.display_name,
    ...order,
    ...(approval && { record_id: approval.record_id, ...approvalFields(approval) }),
  }
}

/** The order with what happened to it, step by step. */
export function detailView(company: Company, order: WorkOrder): WorkOrder {
  // Built first because the creator's name is looked up there and the log below needs it.
  const view = orderView(company, order)
  const steps = [
    [order.created_at, view.creator_name, '创建工单'],
    [order.started_at, order.assigned_to_name, '开始处理'],
    [order.completed_at, order.assigned_to_name, '完成工单'],
    [order.rated_at, order.customer_name, `评价 ${order.rating} 星`],
  ]
  // A step without a time has not happened and drops out: a pending order with started_at null and
  // no later times keeps its creation alone. A step without a name is put down to '系统'.
  const logs = steps
    .filter(([time]) => time)
    .map(([time, operator, content]) => ({ time, operator: operator || '系统', content }))
  return { logs, ...view }
}

export const childrenOf = (company: Company, groupId: string) =>
  company.orders.filter((one) => one.hierarchy_group_id === groupId).map((one) => orderView(company, one))

export function groupView(company: Company, groupId: string): HierarchyGroup {
  const children = childrenOf(company, groupId)
  // The group needs at least one order, since the shared fields are read from the first.
  const first = children[0]!
  // Cancelled orders fall under none of the words asked for, so one pending, one rated and one
  // cancelled order give 1 pending and 1 completed out of a total of 3.
  const count = (...words: string[]) => children.filter((one) => words.includes(one.status!)).length
  // A rating of null or 0 stays out of the average. Ratings 4, 5 and 5 give 14 / 3, rounded to
  // 4.7; with no rating the average is null, which avoids a division by zero.
  const rated = children.filter((one) => one.rating)
  const approval = approvalOf(company, first)
  return {
    hierarchy_group_id: groupId,
    hierarchy_plan_name: first.hierarchy_plan_name,
    hierarchy_root_equipment_id: textOf(first.hierarchy_root_equipment_id),
    root_equipment_name: first.root_equipment_name,
    root_equipment_name_i18n: first.root_equipment_name_i18n,
    is_hierarchy: true,
    created_at: first.created_at,
    created_by: first.created_by,
    type: first.type,
    priority: first.priority,
    customer_name: first.customer_name,
    work_order_count: children.length,
    work_orders: children,
    status_summary: {
      pending: count('pending'),
      'in-progress': count('in-progress'),
      draft_completed: children.filter((one) => one.draft_completed && !one.completed_at).length,
      completed: count('completed', 'rated'),
    },
    rating_summary: {
      rated_count: rated.length,
      pending_count: children.filter((one) => isDone(one) && !one.rating).length,
      total: children.length,
      avg_rating: rated.length
        ? Number((rated.reduce((sum, one) => sum + one.rating!, 0) / rated.length).toFixed(1))
        : null,
    },
    ...(approval && approvalFields(approval)),
  }
}

/**
 * Orders outside a group have no id and drop out; the Set keeps each id once, in the order of
 * first appearance.
 */
export const groupIds = (orders: WorkOrder[]) => [
  ...new Set(orders.map((one) => one.hierarchy_group_id).filter((id) => id !== undefined)),
]
