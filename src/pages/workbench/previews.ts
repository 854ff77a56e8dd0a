/** The orders that wait, and those done last, as the workbench shows them. */
import { faWrench } from '@fortawesome/free-solid-svg-icons'
import {
  countTags,
  priorityTag,
  whereOnlyOpen,
  type GroupCardData,
  type OrderCardData,
} from '@/components/order-cards/cards'
import { foldGroups, type FoldedGroup, type FoldedOrder, type SingleOrder } from '@/records/fold-groups'
import { localizedEquipmentName } from '@/records/localized-record'
import { groupEquipment, groupTitle } from '@/records/orders'
import type { WorkOrder } from '@/types'
import { translate as t } from '@/utils/i18n'
import { firstText } from '@/utils/server/replies'
import { previewStatus } from '@/vocabulary/order-status'

/**
 * Counted after folding, so a group takes one of the three places however many orders it holds.
 */
const most = 3

/** What happened last comes first: an order that was finished counts by that, another by its last change. */
export const previewsOf = (orders: readonly WorkOrder[] | null | undefined): FoldedOrder[] =>
  foldGroups(Array.isArray(orders) ? orders : [], {
    status: previewStatus.read,
    times: ['completed_at', 'closed_at', 'updated_at', 'created_at'],
    later: '>=',
  }).slice(0, most)

/**
 * A function and not a constant: the words are looked up at each call and not once when the module
 * loads.
 */
const onTime = () => ({ text: t('workbench.onTime'), tone: 'success' as const })
const overdue = () => ({ text: t('workbench.overdue'), tone: 'danger' as const })

/**
 * A done group is given labels for its completed orders alone. An open one gets pending,
 * in-progress and completed, in that order, because the spread comes last. An empty plan name
 * falls back to the general word for such a task.
 */
export function groupFacts(group: FoldedGroup, isDone: boolean): GroupCardData {
  const completed = { completed: 'status.completed' }
  return {
    title: groupTitle(group, { plan: true }),
    plan: group.hierarchy_plan_name || t('tasks.hierarchyTask'),
    lines: [{ text: groupEquipment(group), icon: faWrench }],
    counts: countTags(
      group.status_summary,
      isDone ? completed : { pending: 'status.pending', 'in-progress': 'status.inProgress', ...completed },
      whereOnlyOpen,
    ),
  }
}

/**
 * A done order carries exactly one tag, on time or overdue, decided by on_time. An open one has
 * its priority in any case, with overdue before it if is_overdue is set.
 */
export function orderFacts(order: SingleOrder, isDone: boolean): OrderCardData {
  // An empty title counts as none, so the id stands in for it too.
  const title = order.title || order.work_order_id
  const equipment = localizedEquipmentName(order)
  if (isDone) {
    return {
      title,
      tags: [order.on_time ? onTime() : overdue()],
      lines: [{ text: equipment, icon: faWrench }],
    }
  }
  return {
    title,
    tags: [...(order.is_overdue ? [overdue()] : []), priorityTag(order.priority)],
    lines: [{ text: equipment || firstText(order, ['equipment_id']), icon: faWrench }],
  }
}
