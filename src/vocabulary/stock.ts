/** Purchase requests, stock alerts and stock counts. */
import type { Labels } from './label'
import type { Tone } from './tone'

/** A request that waits for approval but was sent back to its submitter is `returned`. */
export function purchaseStatus(request: { status?: unknown; approval_status?: unknown }): string {
  if (request.status === 'pending_approval' && request.approval_status === 'returned_to_submitter') {
    return 'returned'
  }
  return String(request.status ?? '')
}

export const purchaseStatusLabels: Labels = {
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
}

export type AlertSeverity = 'critical' | 'medium' | 'low'

/** By current stock over minimum stock. */
export function alertSeverity(ratio: number): AlertSeverity {
  if (ratio <= 0.2) return 'critical'
  return ratio <= 0.5 ? 'medium' : 'low'
}

export const severityTones: Readonly<Record<AlertSeverity, Tone>> = {
  critical: 'critical',
  medium: 'warning',
  low: 'low',
}

/** An alert that is neither being handled nor resolved shows its severity. */
export const alertLabels: Labels = {
  processing: { key: 'inventoryAlerts.status.processing', tone: 'info' },
  resolved: { key: 'inventoryAlerts.status.resolved', tone: 'success' },
  critical: { key: 'inventoryAlerts.severity.critical', tone: 'critical' },
  medium: { key: 'inventoryAlerts.severity.medium', tone: 'warning' },
  low: { key: 'inventoryAlerts.severity.low', tone: 'low' },
}

/** Lines of an equipment count; a line without a result is pending. */
export const equipmentCountLabels: Labels = {
  pending: { key: 'inventory.resultPending', tone: 'neutral' },
  matched: { key: 'inventory.resultMatched', tone: 'success' },
  surplus: { key: 'inventory.resultSurplus', tone: 'surplus' },
  deficit: { key: 'inventory.resultDeficit', tone: 'danger' },
  location_mismatch: { key: 'inventory.resultLocationMismatch', tone: 'warning' },
  status_mismatch: { key: 'inventory.resultStatusMismatch', tone: 'warning' },
}

/** Lines of a spare-part count; a line without a result is pending. */
export const partCountLabels: Labels = {
  pending: { key: 'sparePartInventory.resultPending', tone: 'neutral' },
  matched: { key: 'sparePartInventory.resultMatched', tone: 'success' },
  surplus: { key: 'sparePartInventory.resultSurplus', tone: 'surplus' },
  deficit: { key: 'sparePartInventory.resultDeficit', tone: 'danger' },
  not_counted: { key: 'sparePartInventory.resultNotCounted', tone: 'success' },
}
