/**
 * The user's own approvals come back from the server as notifications. What is noted here before an action is sent keeps
 * them from popping up on the device that caused them: `notices/approval-echo` compares.
 */
import type { ApprovalNoticeSuppression } from '@/types'
import { expiringList } from '@/utils/session/expiring-list'

export const approvalSuppressionTtlMs = 8000
export const dismissedNoticeTtlMs = 1_800_000

const suppression = expiringList('kalvio_approval_notice_suppression', {
  ttl: approvalSuppressionTtlMs,
  cap: 1,
})
const dismissedApprovals = expiringList('kalvio_approval_notice_dismissed', {
  ttl: dismissedNoticeTtlMs,
  // Somebody may decide all that waits at once.
  cap: 200,
})

export type ApprovalNotice = Omit<ApprovalNoticeSuppression, 'expiresAt'>
export type Named = Partial<Record<keyof ApprovalNotice, string | null>>

export function buildSuppressionRecord(named: Named): ApprovalNotice {
  return {
    recordId: named.recordId || named.approvalId || '',
    approvalId: named.approvalId || named.recordId || '',
    businessId: named.businessId || '',
    approvalNo: named.approvalNo || '',
    businessTitle: named.businessTitle || '',
    action: named.action || '',
  }
}

/** Called right before an approval action is sent. */
export function storeApprovalNoticeSuppression(named: Named): void {
  const record = buildSuppressionRecord(named)
  suppression.add(record)
  // Nothing is on its way any more of what was done about the same request before: what comes is another's doing.
  const settled = Date.now() + dismissedNoticeTtlMs - 60_000
  dismissedApprovals.add(
    record,
    ({ recordId, expiresAt }) => Boolean(recordId) && recordId === record.recordId && expiresAt < settled,
  )
}

/** The action of the last seconds. */
export const latestOwnAction = (): ApprovalNotice | undefined => suppression.read()[0]
export const getDismissedApprovalNotices = dismissedApprovals.read
