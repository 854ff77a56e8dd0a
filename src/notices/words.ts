/** Notifications, sensor alerts and certificates. */
import type { Notification } from '@/types'
import { vocabulary } from '@/vocabulary/vocabulary'
import { asText, isOneOf } from '@/vocabulary/word'

/**
 * Tones run one step apart from the names: `critical` has the tone 'high', and only `urgent` has
 * 'critical'.
 */
export const sensorLevel = vocabulary({
  info: { key: 'sensorAlert.level.info', tone: 'info' },
  warning: { key: 'sensorAlert.level.warning', tone: 'amber' },
  critical: { key: 'sensorAlert.level.critical', tone: 'high' },
  urgent: { key: 'sensorAlert.level.urgent', tone: 'critical' },
})
export const sensorStatus = vocabulary({
  open: { key: 'sensorAlert.alertStatus.open', tone: 'danger' },
  acknowledged: { key: 'sensorAlert.alertStatus.acknowledged', tone: 'warning' },
  resolved: { key: 'sensorAlert.alertStatus.resolved', tone: 'success' },
  closed: { key: 'sensorAlert.alertStatus.closed', tone: 'neutral' },
})

export const certificateStatus = vocabulary({
  valid: { key: 'certification.status.valid', tone: 'success' },
  expired: { key: 'certification.status.expired', tone: 'danger' },
  revoked: { key: 'certification.status.revoked', tone: 'neutral' },
})
/**
 * Kinds carry no tone, unlike the statuses above.
 */
export const certificateType = vocabulary({
  electrical: { key: 'certification.type.electrical' },
  professional: { key: 'certification.type.professional' },
  safety: { key: 'certification.type.safety' },
  special_equipment: { key: 'certification.type.specialEquipment' },
  other: { key: 'certification.type.other' },
})

/**
 * Both spellings are compared whole, so a longer type that merely begins like one of them doesn't
 * match.
 */
const assignments = ['work_order_assign', 'work_order_assigned']
const batchAssignments = ['work_order_batch_assign', 'work_order_batch_assigned']

/** Whether a notification belongs to dispatching. A single assigned order leads to the order itself. */
export function isDispatchNotification(notice: Partial<Notification>): boolean {
  const type = asText(notice.business_type)
  const id = asText(notice.business_id)
  const action = asText(notice.action_url)
  if (assignments.includes(type)) {
    // Comes before the category and link are looked at: an assignment of 'WO-12' without a group
    // is no dispatch notice, even in the category 'dispatch'. With 'group=' in its link it is one.
    if (id.startsWith('WO-') && !action.includes('group=')) return false
    if (id.startsWith('HG-') || id.startsWith('BD-') || action.includes('group=')) return true
  }
  // Assignments whose id has none of the known beginnings also end up here, and need another sign
  // of dispatching.
  return (
    notice.category === 'dispatch' ||
    type === 'cross_tenant_dispatch' ||
    type.startsWith('dispatch') ||
    batchAssignments.includes(type) ||
    action.includes('/dispatch') ||
    action.includes('quick-assign')
  )
}

/**
 * Beginnings, not whole types: 'warranty_' covers whatever follows it. 'sensor_alert' is missing
 * here because it has to match exactly.
 */
const alertTypes = [
  'inventory_alert',
  'warranty_',
  'scrap_',
  'mandatory_inspection_',
  'tool_inspection',
  'cert_expiry',
]

/**
 * One sign is enough, so a fitting type makes an alert of a notification in any category.
 */
export function isAlertNotification(notice: Partial<Notification>): boolean {
  const type = asText(notice.business_type)
  return (
    notice.category === 'alert' ||
    type === 'sensor_alert' ||
    alertTypes.some((start) => type.startsWith(start))
  )
}

/** Decides icon and tag. The tab in which a notification is listed goes by its own category. */
export function notificationCategory(notice: Partial<Notification>): string {
  // Asked separately, because `isDispatchNotification` says no to a single assigned order: 'WO-12'
  // still gets the dispatch icon, though it opens as an order.
  if (isOneOf(notice.business_type, [...assignments, ...batchAssignments])) return 'dispatch'
  if (isDispatchNotification(notice)) return 'dispatch'
  // Dispatching has gone first, so a notice that shows both signs is no alert here. An empty or
  // absent category becomes 'system'.
  return isAlertNotification(notice) ? 'alert' : notice.category || 'system'
}
