/** The words of notices, sensor alerts and certificates. */
import { vocabulary } from './vocabulary'

/**
 * A category that isn't listed falls back to `other`, whose text lies outside the noticeCategory
 * keys.
 */
export const noticeTag = vocabulary(
  {
    approval: { key: 'tasks.noticeCategory.approval' },
    work_order: { key: 'tasks.noticeCategory.work_order' },
    dispatch: { key: 'tasks.noticeCategory.dispatch' },
    alert: { key: 'tasks.noticeCategory.alert' },
    system: { key: 'tasks.noticeCategory.system' },
    other: { key: 'tasks.noticeTag' },
  },
  { fallback: 'other' },
)

/**
 * Words and tones don't match by name: `critical` has the tone 'high', and the tone 'critical'
 * belongs to `urgent`. Without a `form`, words are compared as sent.
 */
export const sensorLevel = vocabulary({
  info: { key: 'sensorAlert.level.info', tone: 'info' },
  warning: { key: 'sensorAlert.level.warning', tone: 'amber' },
  critical: { key: 'sensorAlert.level.critical', tone: 'high' },
  urgent: { key: 'sensorAlert.level.urgent', tone: 'critical' },
})
/**
 * An acknowledged alert keeps a warning tone; `resolved` and `closed` no longer do.
 */
export const sensorStatus = vocabulary({
  open: { key: 'sensorAlert.alertStatus.open', tone: 'danger' },
  acknowledged: { key: 'sensorAlert.alertStatus.acknowledged', tone: 'warning' },
  resolved: { key: 'sensorAlert.alertStatus.resolved', tone: 'success' },
  closed: { key: 'sensorAlert.alertStatus.closed', tone: 'neutral' },
})

/**
 * Of the two that no longer hold, `expired` alone has the danger tone.
 */
export const certificateStatus = vocabulary({
  valid: { key: 'certification.status.valid', tone: 'success' },
  expired: { key: 'certification.status.expired', tone: 'danger' },
  revoked: { key: 'certification.status.revoked', tone: 'neutral' },
})
/**
 * The key of `special_equipment` is in camel case, so keys can't be built from the words.
 */
export const certificateType = vocabulary({
  electrical: { key: 'certification.type.electrical' },
  professional: { key: 'certification.type.professional' },
  safety: { key: 'certification.type.safety' },
  special_equipment: { key: 'certification.type.specialEquipment' },
  other: { key: 'certification.type.other' },
})
