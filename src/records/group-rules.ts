/** What a group of orders may do, judged by its orders: they have a status each, the group has none of its own. */
import type { ApprovalStep, HierarchyGroup, WorkOrder } from '@/types'
import { translate } from '@/utils/i18n'
import { firstOf, isRecord, readList } from '@/utils/server/replies'
import { approvalStatus } from '@/vocabulary/approval-status'
import { isGroupInspection } from '@/vocabulary/inspection-types'
import { isDraftCompleted, isRateableInBatch, lifecycleStatus } from '@/vocabulary/order-status'
import { childrenOf, firstChild } from './orders'

type Fields = Record<string, unknown>

const statusFields = [
  'approval_status',
  'hierarchy_approval_status',
  'group_approval_status',
  'groupApprovalStatus',
]
const stepFields = [
  'approval_steps',
  'hierarchy_approval_steps',
  'group_approval_steps',
  'groupApprovalSteps',
]

/** The approval of one record by its own fields, '' when it needs none. */
export const approvalStatusOf = (record: Fields): string =>
  approvalStatus.read(firstOf(record, statusFields, 'filled'))

export interface ApprovalProgress {
  steps: ApprovalStep[]
  step: number
  total: number
}

export function approvalProgressOf(record: Fields): ApprovalProgress {
  const steps = firstOf(record, stepFields, 'present')
  return {
    steps: readList<ApprovalStep>(steps).filter(isRecord),
    step: Number(firstOf(record, ['current_step', 'currentStep'], 'filled')) || 1,
    total: Number(firstOf(record, ['total_steps', 'totalSteps'], 'filled')) || 0,
  }
}

/** The steps are the group's own, else those of its first order. */
export function groupApprovalProgress(group: HierarchyGroup): ApprovalProgress {
  const isOwn = [...statusFields, ...stepFields].some((field) => group[field])
  return approvalProgressOf(isOwn ? group : (firstChild(group) ?? group))
}

/** Of several approvals the first of these counts for the group. */
const weightiest = ['pending', 'rejected', 'cancelled', 'returned_to_submitter', 'returned_to_node']

export function groupApprovalStatus(group: HierarchyGroup): string {
  const orders = childrenOf(group)
  if (!orders.length) return ''
  const own = approvalStatusOf(group)
  if (own) return own
  const found = orders.map(approvalStatusOf).filter(Boolean)
  const heaviest = weightiest.find((status) => found.includes(status))
  if (heaviest) return heaviest
  return found.length && found.every((status) => status === 'approved') ? 'approved' : ''
}

/** Why the orders of a group can't be started, inspected or closed; null when they can. Its own approval doesn't count. */
export function approvalBlock(group: HierarchyGroup): string | null {
  const found = childrenOf(group).map(approvalStatusOf)
  const count = (status: string) => found.filter((each) => each === status).length
  if (count('pending')) return translate('tasks.approvalPendingCount', { count: count('pending') })
  if (count('rejected')) return translate('tasks.approvalRejectedCount', { count: count('rejected') })
  return null
}

/** Why a group takes neither materials nor costs; null when it does. */
export function bookingBlock(group: HierarchyGroup): string | null {
  const orders = childrenOf(group)
  if (!orders.length) return null
  return orders.every(({ status }) => lifecycleStatus.is(status, 'cancelled'))
    ? translate('tasks.batchActionBlockedCancelled')
    : approvalBlock(group)
}

export const isInspectionGroup = (group: HierarchyGroup): boolean =>
  childrenOf(group).some(({ type }) => isGroupInspection(type))

export const hasOrders = (group: HierarchyGroup, status: 'pending' | 'in-progress'): boolean =>
  childrenOf(group).some((order) => lifecycleStatus.is(order.status, status))

export function draftCompletedCount(group: HierarchyGroup): number {
  const orders = childrenOf(group)
  if (!orders.length) return Number(group.status_summary?.draft_completed) || 0
  return orders.filter(isDraftCompleted).length
}

const isNumber = (value: unknown): value is number => typeof value === 'number'
const isRated = ({ rating }: WorkOrder) => Boolean(rating)

/** Finished orders that nobody has rated yet. */
export function pendingRatings(group: HierarchyGroup): number {
  const orders = childrenOf(group)
  const told = group.rating_summary?.pending_count
  if (!orders.length) return isNumber(told) ? told : 0
  return orders.filter((order) => isRateableInBatch(order.status) && !isRated(order)).length
}

export function hasFinishedOrders(group: HierarchyGroup): boolean {
  const told = group.status_summary?.completed
  return isNumber(told) ? told > 0 : childrenOf(group).some(({ status }) => isRateableInBatch(status))
}

/** "3/8 4.5": rated orders, all of them and their mean; null while there is nothing to tell. */
export function ratingSummary(
  group: HierarchyGroup,
): { rated: number; total: number; average: string } | null {
  const orders = childrenOf(group)
  const told = group.rating_summary
  const counted = orders.filter(isRated).length
  // Those that were rated on this phone and wait to be sent are not in what the server tells.
  const isBehind = isNumber(told?.rated_count) && orders.some((order) => order._offlineRatingPending)
  const rated = isNumber(told?.rated_count) && !isBehind ? told.rated_count : counted
  const isTold = told
    ? isBehind || Number(told.rated_count ?? 0) > 0 || Number(told.pending_count ?? 0) > 0
    : rated > 0 || pendingRatings(group) > 0
  if (!isTold) return null
  const stars = orders.map(({ rating }) => Number(rating)).filter((rating) => rating > 0)
  const mean = stars.length ? (stars.reduce((sum, each) => sum + each, 0) / stars.length).toFixed(1) : ''
  return {
    rated,
    total: isNumber(told?.total) ? told.total : orders.length,
    average: told?.avg_rating && !isBehind ? String(told.avg_rating) : mean,
  }
}
