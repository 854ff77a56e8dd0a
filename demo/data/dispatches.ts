import type { WorkOrder } from '@/types'
import { daysAgo } from './clock'
import type { Company } from './company'

const summary = ({ work_order_id, title, priority, equipment_name }: WorkOrder) => {
  return { work_order_id, title, priority, equipment_name }
}

/** Work that one tenant asks another to do: two single orders and a group. */
export function dispatchesFrom(source: Company) {
  const waiting = source.orders.filter((one) => one.status === 'pending')
  const from = { source_tenant_id: source.tenant.tenant_id, source_tenant_name: source.tenant.tenant_name }
  const singles = waiting
    .filter((one) => !one.hierarchy_group_id)
    .slice(0, 2)
    .map((order, index) => ({
      ...from,
      dispatch_id: `DP-${order.work_order_id.slice(3)}`,
      is_hierarchy: false,
      dispatch_status: 'pending',
      source_work_order_id: order.work_order_id,
      source_work_order_title: order.title,
      work_order_summary: summary(order),
      dispatch_note: '请今天内到场',
      created_at: daysAgo(index + 0.2),
    }))
  const groupId = waiting.find((one) => one.hierarchy_group_id)?.hierarchy_group_id
  const children = waiting.filter((one) => groupId && one.hierarchy_group_id === groupId)
  const group = {
    ...from,
    batch_dispatch_id: `BD-${groupId?.slice(3)}`,
    is_hierarchy: true,
    status_summary: { pending: children.length, accepted: 0, rejected: 0 },
    total_work_orders: children.length,
    work_orders: children.map((one) => ({
      source_work_order_id: one.work_order_id,
      title: one.title,
      work_order_summary: summary(one),
    })),
    dispatch_note: '整组检修，请带齐工具',
    created_at: daysAgo(0.6),
  }
  return [...singles, group]
}
