/** Purchase requests, stock alerts and stock counts. */
import { vocabulary } from './vocabulary'
import { asText } from '@/utils/text/as-text'

/** A request that waits for approval but was sent back to its submitter is `returned`. */
export function purchaseWord(request: { status?: unknown; approval_status?: unknown }): string {
  const isReturned =
    request.status === 'pending_approval' && request.approval_status === 'returned_to_submitter'
  return isReturned ? 'returned' : asText(request.status)
}

/** By `purchaseWord`. */
export const purchaseStatus = vocabulary({
  draft: { key: 'purchaseRequest.statusDraft', tone: 'muted' },
  pending_approval: { key: 'purchaseRequest.statusPendingApproval', tone: 'info' },
  returned: { key: 'purchaseRequest.statusReturned', tone: 'warning' },
  approved: { key: 'purchaseRequest.statusApproved', tone: 'success' },
  ordered: { key: 'purchaseRequest.statusOrdered', tone: 'warning' },
  partially_received: { key: 'purchaseRequest.statusPartialReceived', tone: 'magenta' },
  received: { key: 'purchaseRequest.statusReceived', tone: 'indigo' },
  completed: { key: 'purchaseRequest.statusCompleted', tone: 'success-strong' },
  rejected: { key: 'purchaseRequest.statusRejected', tone: 'danger' },
  cancelled: { key: 'purchaseRequest.statusCancelled', tone: 'neutral' },
})

/** Who asked for it: somebody, or the server for parts that run short. */
export const purchaseTrigger = vocabulary({
  manual: { key: 'purchaseRequest.triggerManual' },
  auto_alert: { key: 'purchaseRequest.triggerAutoAlert' },
})

/** By current stock over minimum stock. */
export function alertSeverity(ratio: number): 'critical' | 'medium' | 'low' {
  if (ratio <= 0.2) return 'critical'
  return ratio <= 0.5 ? 'medium' : 'low'
}

/** An alert that is neither being handled nor resolved shows its severity. */
export const stockAlert = vocabulary({
  processing: { key: 'inventoryAlerts.status.processing', tone: 'info' },
  resolved: { key: 'inventoryAlerts.status.resolved', tone: 'success' },
  critical: { key: 'inventoryAlerts.severity.critical', tone: 'critical' },
  medium: { key: 'inventoryAlerts.severity.medium', tone: 'warning' },
  low: { key: 'inventoryAlerts.severity.low', tone: 'low' },
})

/** Lines of an equipment count; a line without a result is pending. */
export const equipmentCount = vocabulary(
  {
    pending: { key: 'inventory.resultPending', tone: 'neutral' },
    matched: { key: 'inventory.resultMatched', tone: 'success' },
    surplus: { key: 'inventory.resultSurplus', tone: 'surplus' },
    deficit: { key: 'inventory.resultDeficit', tone: 'danger' },
    location_mismatch: { key: 'inventory.resultLocationMismatch', tone: 'warning' },
    status_mismatch: { key: 'inventory.resultStatusMismatch', tone: 'warning' },
  },
  { empty: 'pending' },
)

/** Lines of a spare-part count; a line without a result is pending. */
export const partCount = vocabulary(
  {
    pending: { key: 'sparePartInventory.resultPending', tone: 'neutral' },
    matched: { key: 'sparePartInventory.resultMatched', tone: 'success' },
    surplus: { key: 'sparePartInventory.resultSurplus', tone: 'surplus' },
    deficit: { key: 'sparePartInventory.resultDeficit', tone: 'danger' },
    not_counted: { key: 'sparePartInventory.resultNotCounted', tone: 'success' },
  },
  { empty: 'pending' },
)
