/** Which notifications only tell the user what they have just done about an approval, or what they have dealt with. */
import {
  buildSuppressionRecord,
  dismissedNoticeTtlMs,
  getDismissedApprovalNotices,
  latestOwnAction,
  type ApprovalNotice,
  type Named,
} from '@/composables/approvals/own-actions'
import type { Notification, TopNotice } from '@/types'
import { expiringList } from '@/utils/session/expiring-list'
import { asText } from '@/utils/text/as-text'
import { isApprovalReturn } from './notification-text'
import { forgetStoredNotice, storedNotice } from './stored-notice'
import { noticeCategory } from './subject'

const dismissedIds = expiringList('kalvio_dismissed_notification_ids', {
  ttl: dismissedNoticeTtlMs,
  cap: 100,
})

const lower = (value: unknown) => asText(value).toLowerCase()

export const getDismissedNotificationIds = dismissedIds.read

export function addDismissedNotificationIds(ids: string[]): void {
  for (const id of new Set(ids.map((each) => each.trim()).filter(Boolean))) {
    dismissedIds.add({ id }, (other) => other.id === id)
  }
}

export function isNotificationDismissed(id: unknown): boolean {
  const wanted = asText(id, true)
  return getDismissedNotificationIds().some((entry) => entry.id === wanted)
}

const withdrawals = ['撤销', '撤回', 'cancel']

/** Which notifications an action can have caused: by business type, or else by a word of their text. */
const echoes: Record<string, { types: string[]; words: string[] }> = {
  approve: { types: ['approval_approved'], words: ['通过', 'approved'] },
  reject: { types: ['approval_rejected'], words: ['拒绝', 'rejected'] },
  return: {
    types: [],
    words: ['退回', 'returned', 're-approve', 're-review', 'return to submitter', '修改后重新提交', '再提出'],
  },
  cancel: { types: ['approval_cancelled'], words: withdrawals },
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
  const echo = Object.hasOwn(echoes, action) ? echoes[action] : undefined
  if (!echo) return true
  if (isApprovalReturn(type)) return action === 'return'
  // The reason that somebody gave may hold any word: "the test was not passed".
  const isNamed = Object.values(echoes).some(({ types }) => types.includes(type))
  return isNamed ? echo.types.includes(type) : echo.words.some((word) => said.includes(word))
}

type Told = Partial<Notification> | TopNotice

/** No approval causes one, also where both are about the same equipment. */
export const isAlert = (notification: Told) => noticeCategory(notification) === 'alert'

function read(notification: Told, title: string, body: string) {
  const sent = notification as Partial<Notification>
  const said = [title, body, sent.title, sent.body].map(lower).join(' ')
  const type = lower(sent.business_type)
  const isApproval =
    lower(sent.category) === 'approval' ||
    type.startsWith('approval') ||
    ['审批', 'approval', '承認'].some((word) => said.includes(word))
  return { sent, said, type, isApproval }
}

/** Whether the notification, with its texts as shown, is about the approval. Titles count where no id tells. */
export function matchesApprovalNotice(
  record: Partial<ApprovalNotice>,
  notification: Told,
  title: string,
  body: string,
): boolean {
  if (isAlert(notification)) return false
  const { sent, said, type, isApproval } = read(notification, title, body)
  if (isApproval && !fits(lower(record.action), type, said)) return false
  const recordId = sent.record_id || sent.approval_id
  const isNameless = !recordId && !sent.business_id
  const names = [record.approvalNo, isNameless ? record.businessTitle : '']
    .map((name) => lower(name).trim())
    .filter(Boolean)
  return (
    (Boolean(recordId) && recordId === (record.recordId || record.approvalId)) ||
    // The request itself may stand there, too.
    (Boolean(sent.business_id) && [record.businessId, record.recordId].includes(sent.business_id)) ||
    (isApproval && names.some((name) => said.includes(name)))
  )
}

export const matchesDismissedApprovalNotice = (notification: Told, title: string, body: string): boolean =>
  getDismissedApprovalNotices().some((record) => matchesApprovalNotice(record, notification, title, body))

/** Whether the notification only tells the user what they just did. */
export function isOwnApprovalEcho(notification: Told, title: string, body: string): boolean {
  if (matchesDismissedApprovalNotice(notification, title, body)) return true
  if (lower(latestOwnAction()?.action) !== 'cancel' || isAlert(notification)) return false
  // Those about a withdrawal may name nothing. Only for some seconds is it surely the user's own.
  const { said, type, isApproval } = read(notification, title, body)
  return isApproval ? fits('cancel', type, said) : withdrawals.some((word) => said.includes(word))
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
