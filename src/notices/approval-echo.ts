/**
 * The user's own approvals come back from the server as notifications. What the approval screen notes here before
 * it acts keeps them from popping up on the device that caused them.
 */
import type { ApprovalNoticeSuppression, Notification, TopNotice } from '@/types'
import { asText } from '@/vocabulary/word'
import { expiringList } from './expiring-list'
import { isApprovalReturn } from './notification-text'
import { forgetStoredNotice, storedNotice } from './stored-notice'

export const approvalSuppressionTtlMs = 8000
export const dismissedNoticeTtlMs = 1_800_000

const suppression = expiringList('kalvio_approval_notice_suppression', {
  ttl: approvalSuppressionTtlMs,
  cap: 1,
})
const dismissedApprovals = expiringList('kalvio_approval_notice_dismissed', {
  ttl: dismissedNoticeTtlMs,
  cap: 20,
})
const dismissedIds = expiringList('kalvio_dismissed_notification_ids', {
  ttl: dismissedNoticeTtlMs,
  cap: 100,
})

export type ApprovalNotice = Omit<ApprovalNoticeSuppression, 'expiresAt'>
type Named = Partial<Record<keyof ApprovalNotice, string | null>>

const lower = (value: unknown) => asText(value).toLowerCase()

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
export function storeApprovalNoticeSuppression(named: Named & { ttl?: number; dismissedTtl?: number }): void {
  suppression.add(buildSuppressionRecord(named), undefined, named.ttl)
  addDismissedApprovalNotice(named, named.dismissedTtl)
}

export const getDismissedApprovalNotices = dismissedApprovals.read
export const getDismissedNotificationIds = () =>
  dismissedIds.read().filter(({ id }) => String(id ?? '').trim())

export function addDismissedApprovalNotice(named: Named, ttl?: number): void {
  dismissedApprovals.add(buildSuppressionRecord(named), undefined, ttl)
}

export function addDismissedNotificationIds(ids: string[], ttl?: number): void {
  for (const id of new Set(ids.map((each) => each.trim()).filter(Boolean))) {
    dismissedIds.add({ id }, (other) => other.id === id, ttl)
  }
}

export function isNotificationDismissed(id: unknown): boolean {
  const wanted = String(id ?? '').trim()
  return Boolean(wanted) && getDismissedNotificationIds().some((entry) => String(entry.id).trim() === wanted)
}

/** Which notifications an action can have caused: by business type, or by a word of their text. */
const echoes: Record<string, { types: string[]; words: string[] }> = {
  approve: { types: ['approval_approved'], words: ['通过', 'approved'] },
  reject: { types: ['approval_rejected'], words: ['拒绝', 'rejected'] },
  return: {
    types: [],
    words: ['退回', 'returned', 're-approve', 're-review', 'return to submitter', '修改后重新提交', '再提出'],
  },
  cancel: { types: ['approval_cancelled'], words: ['撤销', '撤回', 'cancel'] },
  resubmit: {
    types: ['approval_resubmitted', 'approval_submit'],
    words: [
      '重新提交了审批申请',
      'resubmitted the approval request',
      'submitted an approval request',
      '承認申請を再提出しました',
      '承認申請を提出しました',
    ],
  },
}

function fits(action: string, type: string, said: string): boolean {
  if (!action) return true
  if (type === 'approval_submit' || type === 'approval_resubmitted') return action === 'resubmit'
  const echo = Object.hasOwn(echoes, action) ? echoes[action] : undefined
  if (!echo) return true
  return (
    echo.types.includes(type) ||
    (action === 'return' && isApprovalReturn(type)) ||
    echo.words.some((word) => said.includes(word))
  )
}

type Told = Partial<Notification> | TopNotice

/** Whether the notification, with its texts as shown, is about the approval. */
export function matchesApprovalNotice(
  record: Partial<ApprovalNotice>,
  notification: Told,
  title: string,
  body: string,
): boolean {
  const sent = notification as Partial<Notification>
  const said = [title, body, sent.title, sent.body].map(lower).join(' ')
  const type = lower(sent.business_type)
  const action = lower(record.action)
  const isApproval =
    lower(sent.category) === 'approval' ||
    type.startsWith('approval') ||
    ['审批', 'approval', '承認'].some((word) => said.includes(word))
  if (isApproval && !fits(action, type, said)) return false

  const recordId = sent.record_id || sent.approval_id
  const names = [record.approvalNo, record.businessTitle].map((name) => lower(name).trim()).filter(Boolean)
  return (
    (Boolean(recordId) && recordId === (record.recordId || record.approvalId)) ||
    (Boolean(sent.business_id) && sent.business_id === record.businessId) ||
    (isApproval && names.some((name) => said.includes(name))) ||
    (action === 'cancel' && (isApproval || ['撤销', '撤回', 'cancel'].some((word) => said.includes(word))))
  )
}

export const matchesDismissedApprovalNotice = (notification: Told, title: string, body: string): boolean =>
  getDismissedApprovalNotices().some((record) => matchesApprovalNotice(record, notification, title, body))

/** Whether the notification only tells the user what they just did. The first echo uses up the suppression. */
export function isOwnApprovalEcho(notification: Told, title: string, body: string): boolean {
  if (matchesDismissedApprovalNotice(notification, title, body)) return true
  const [record] = suppression.read()
  if (!record || !matchesApprovalNotice(record, notification, title, body)) return false
  addDismissedApprovalNotice(record)
  suppression.clear()
  return true
}

/** After an action: the notice that waits to be shown goes when it is about that approval. */
export function clearMatchingStoredNotice(named: Named): void {
  const notice = storedNotice()
  const record = buildSuppressionRecord({ ...named, action: '' })
  // One that can't be read is of no use to anybody.
  if (
    !notice ||
    matchesApprovalNotice(record, notice, notice.title || notice.message || '', notice.detail ?? '')
  ) {
    forgetStoredNotice()
  }
}
