/** After an action: what still speaks of the approvals is settled, here and on the server. */
import { namesOf, type Approval } from '@/composables/approvals/actions'
import type { Notification } from '@/types'
import { getNotifications, markNotificationRead } from '@/utils/api'
import { asText } from '@/utils/text/as-text'
import {
  addDismissedNotificationIds,
  clearMatchingStoredNotice,
  isAlert,
  matchesApprovalNotice,
  matchesDismissedApprovalNotice,
} from './approval-echo'
import { notificationTexts, withNotificationKeys } from './notification-text'
import { loadNotifUnreadCount } from './unread-count'

/**
 * Looked for letter by letter in the texts, in each of the three languages.
 */
const submissions = ['提交了审批申请', 'submitted an approval request', '承認申請を提出']

/** Whether a notification is about one of the approvals. Of a submission that names none, the submitter tells. */
export function isAbout(notification: Notification, approvals: readonly Approval[]): boolean {
  // An alert is never settled along with an approval, whatever its text says.
  if (isAlert(notification)) return false
  const { title, body } = notificationTexts(notification)
  if (matchesDismissedApprovalNotice(notification, title, body)) return true
  if (approvals.some((one) => matchesApprovalNotice(namesOf(one), notification, title, body))) return true
  // Takes the texts as shown and as sent, since the phrase or the name may stand in only one of
  // them.
  const said = [title, body, notification.title, notification.body].join(' ')
  // With any of the three ids present, the name proves nothing: the same submitter may have other
  // approvals. An empty submitter is passed over, because every text includes ''.
  return (
    !(notification.record_id || notification.approval_id || notification.business_id) &&
    submissions.some((word) => said.includes(word)) &&
    approvals.some(({ submitter }) => submitter && said.includes(submitter))
  )
}

const pageSize = 100

/**
 * Looks through three pages at most, so 300 notifications. A page that fails counts as empty and
 * ends the search, but the ids found before it are kept.
 */
async function unreadAbout(approvals: readonly Approval[]): Promise<string[]> {
  const ids: string[] = []
  for (let page = 1; page <= 3; page++) {
    const reply = await getNotifications({ page, page_size: pageSize, excludeCategory: '' }).catch(() => null)
    const items = Array.isArray(reply?.items) ? reply.items.map(withNotificationKeys) : []
    const related = items.filter((one) => !one.is_read && isAbout(one, approvals))
    ids.push(...related.map(({ id }) => asText(id, true)))
    // A short page is the last one: after 100 and then 40 entries, no third page is asked for.
    if (items.length < pageSize) break
  }
  // An arrival between two requests can push an entry onto the next page, where it is found again.
  return [...new Set(ids)].filter(Boolean)
}

/**
 * The ids are dismissed before the server is told, so that a poll in between doesn't report them.
 * One failed marking doesn't hold up the rest, and the count is loaded last, after all the
 * markings have ended.
 */
export async function settleNotices(approvals: readonly Approval[]): Promise<void> {
  for (const one of approvals) clearMatchingStoredNotice(namesOf(one))
  const ids = await unreadAbout(approvals)
  if (ids.length) {
    addDismissedNotificationIds(ids)
    await Promise.all(ids.map((id) => markNotificationRead(id).catch(() => null)))
  }
  await loadNotifUnreadCount()
}
