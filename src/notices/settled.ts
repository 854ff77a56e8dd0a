/** After an action: what still speaks of the approvals is settled, here and on the server. */
import { namesOf, type Approval } from '@/composables/approvals/actions'
import type { Notification } from '@/types'
import { getNotifications, markNotificationRead } from '@/utils/api'
import { asText } from '@/utils/text/as-text'
import {
  addDismissedNotificationIds,
  clearMatchingStoredNotice,
  isAlert,
  matchesDismissedApprovalNotice,
} from './approval-echo'
import { notificationTexts, withNotificationKeys } from './notification-text'
import { loadNotifUnreadCount } from './unread-count'

const submissions = ['提交了审批申请', 'submitted an approval request', '承認申請を提出']

const plain = (value: unknown) => asText(value, true).toLowerCase()

/** Whether it names the approval by an id. */
function names(notification: Partial<Notification>, { recordId, business }: Approval): boolean {
  const own = [recordId, business.id].map(plain).filter(Boolean)
  return [notification.record_id || notification.approval_id, notification.business_id].some((id) =>
    own.includes(plain(id)),
  )
}

/** Whether a notification is about one of the approvals. Title and submitter count where no id tells. */
export function isAbout(notification: Notification, approvals: readonly Approval[]): boolean {
  if (isAlert(notification)) return false
  const { title, body } = notificationTexts(notification)
  if (matchesDismissedApprovalNotice(notification, title, body)) return true
  if (approvals.some((one) => names(notification, one))) return true
  const said = plain(
    [title, body, notification.title, notification.body].map((text) => asText(text)).join(' '),
  )
  const isApproval =
    plain(notification.business_type).startsWith('approval') || /审批|approval|承認/.test(said)
  if (!isApproval) return false
  const { record_id, approval_id, business_id } = notification
  const has = (text?: string) => Boolean(plain(text)) && said.includes(plain(text))
  if (approvals.some(({ number, recordId }) => has(number) || has(recordId))) return true
  if (record_id || approval_id || business_id) return false
  const isSubmission = submissions.some((word) => said.includes(word))
  return approvals.some(({ business, submitter }) => has(business.title) || (isSubmission && has(submitter)))
}

const pageSize = 100

async function unreadAbout(approvals: readonly Approval[]): Promise<string[]> {
  const ids: string[] = []
  for (let page = 1; page <= 3; page++) {
    const reply = await getNotifications({ page, page_size: pageSize, excludeCategory: '' }).catch(() => null)
    const items = Array.isArray(reply?.items) ? reply.items.map(withNotificationKeys) : []
    const related = items.filter((one) => !one.is_read && isAbout(one, approvals))
    ids.push(...related.map(({ id }) => asText(id, true)))
    if (items.length < pageSize) break
  }
  return [...new Set(ids)].filter(Boolean)
}

export async function settleNotices(approvals: readonly Approval[]): Promise<void> {
  for (const one of approvals) clearMatchingStoredNotice(namesOf(one))
  const ids = await unreadAbout(approvals)
  if (ids.length) {
    addDismissedNotificationIds(ids)
    await Promise.all(ids.map((id) => markNotificationRead(id).catch(() => null)))
  }
  await loadNotifUnreadCount()
}
