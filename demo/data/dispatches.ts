/** Work that one tenant asks another to do, single orders and groups, and what became of each order. */
import type { WorkOrder } from '@/types'
import { groupIds } from './order-view'
import { daysAgo, now } from './clock'
import { assignment, nextOrderId } from './orders'
import type { Person } from './people'
import type { Company, Dispatch, DispatchedOrder } from './records'

/** Makes orders of this company of what was sent. */
export function accept(company: Company, dispatch: Dispatch, orders: DispatchedOrder[], assignee?: Person) {
  // The number is one more than the count of groups the company already has, so four groups give
  // '005'. It is worked out once, before any push, so that all orders of this call share one group
  // id.
  const number = String(groupIds(company.orders).length + 1).padStart(3, '0')
  // Without a plan this is falsy, and spreading it below adds no group fields.
  const group = dispatch.plan && {
    hierarchy_group_id: `HG-${company.series}-${number}`,
    hierarchy_plan_name: dispatch.plan,
  }
  return orders.map((one) => {
    const { source } = one
    // Each order is pushed before the next is built, so nextOrderId is handed a list that already
    // holds the earlier ones.
    const order: WorkOrder = {
      work_order_id: nextOrderId(company.series, company.orders),
      title: source.title,
      type: source.type,
      description: source.description,
      priority: source.priority,
      equipment_name: source.equipment_name,
      equipment_name_i18n: source.equipment_name_i18n,
      ...group,
      status: 'pending',
      created_at: dispatch.created_at,
      customer_name: dispatch.from.tenant.tenant_name,
      ...assignment(assignee),
    }
    company.orders.push(order)
    // The very object that went into company.orders is kept here, so decline can later cancel it
    // through one.order.
    Object.assign(one, { status: 'accepted', responded_at: now(), order })
    return order
  })
}

/** Refuses orders, or gives back accepted ones. */
export function decline(orders: DispatchedOrder[], status: 'rejected' | 'returned', reason: string) {
  for (const one of orders) {
    Object.assign(one, { status, reason, responded_at: now() })
    // Only an order that accept has turned into a work order has something to cancel.
    if (one.order) one.order.status = 'cancelled'
  }
}

/** Five single orders and three groups, some of them answered. */
export function addDispatches(from: Company, to: Company) {
  const waiting = from.orders.filter((one) => one.status === 'pending')
  const technician = to.people.find((one) => !one.permissions.includes('workorder:create'))
  // Sources must not be empty, because the plan is read from the first. Single orders without a
  // plan leave it undefined, which accept takes as no group.
  const add = (id: string, sources: WorkOrder[], note: string, days: number) => {
    const plan = sources[0]!.hierarchy_plan_name
    const orders = sources.map((source): DispatchedOrder => ({ source, status: 'pending' }))
    const dispatch: Dispatch = { id, from, plan, note, created_at: daysAgo(days), orders }
    to.dispatches.push(dispatch)
    return dispatch
  }

  // Five waiting single orders are needed, as the fourth is accepted and the fifth rejected below.
  const singles = waiting
    .filter((one) => !one.hierarchy_group_id)
    .slice(0, 5)
    .map((order, index) => add(`DP-${order.work_order_id.slice(3)}`, [order], '请今天内到场', index + 0.2))
  accept(to, singles[3]!, singles[3]!.orders, technician)
  decline(singles[4]!.orders, 'rejected', '本周人手不足')

  // The first group is skipped and so stays unanswered. Of the second, one order is accepted, one
  // rejected and the rest left pending.
  const [, partly, whole] = groupIds(waiting)
    .map((id) => waiting.filter((one) => one.hierarchy_group_id === id))
    .filter((children) => children.length > 2)
    .slice(0, 3)
    .map((children, index) =>
      add(`BD-${children[0]!.hierarchy_group_id!.slice(3)}`, children, '整组检修，请带齐工具', index + 0.6),
    )
  accept(to, partly!, partly!.orders.slice(0, 1), technician)
  decline(partly!.orders.slice(1, 2), 'rejected', '缺少专用工装')
  accept(to, whole!, whole!.orders, technician)

  // Replaces the time that accept and decline wrote with one hour after sending. The youngest
  // dispatch is 0.2 days old, or 4.8 hours, so its answer still lies in the past.
  for (const { created_at, orders } of to.dispatches) {
    const answered = new Date(Date.parse(created_at) + 3_600_000).toISOString()
    orders.filter((one) => one.responded_at).forEach((one) => (one.responded_at = answered))
  }
}
