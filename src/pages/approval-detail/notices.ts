/** After an action: what still speaks of the approval is settled, here and on the server. */
import type { Approval } from '@/composables/approvals/actions'
import {
  addDismissedNotificationIds,
  clearMatchingStoredNotice,
  isAlert,
  matchesDismissedApprovalNotice,
} from '@/notices/approval-echo'
import { notificationTexts, withNotificationKeys } from '@/notices/notification-text'
import { loadNotifUnreadCount } from '@/notices/unread-count'
import type { Notification } from '@/types'
import { getNotifications, markNotificationRead } from '@/utils/api'
import { asText } from '@/utils/text/as-text'

export interface Settled extends Approval {
  submitter: string
}

/**
 * Compared with lower-cased text, so a phrase added here has to be in lower case.
 */
const submissions = ['提交了审批申请', 'submitted an approval request', '承認申請を提出']

const plain = (value: unknown) => asText(value, true).toLowerCase()

/** Whether it names the approval by an id. */
export function names(notification: Partial<Notification>, { recordId, business }: Approval): boolean {
  // Empty ids are dropped, or an approval without a business id would match a notification that
  // has none either.
  const own = [recordId, business.id].map(plain).filter(Boolean)
  return [notification.record_id || notification.approval_id, notification.business_id].some((id) =>
    own.includes(plain(id)),
  )
}

/** Whether a notification is about the approval. Title and submitter count where no id tells. */
export function isAbout(notification: Notification, approval: Settled): boolean {
  // Comes first, so that an alert is never settled, even if its ids match.
  if (isAlert(notification)) return false
  const { title, body } = notificationTexts(notification)
  if (matchesDismissedApprovalNotice(notification, title, body)) return true
  if (names(notification, approval)) return true
  const said = plain(
    [title, body, notification.title, notification.body].map((text) => asText(text)).join(' '),
  )
  const isApproval =
    plain(notification.business_type).startsWith('approval') || /审批|approval|承認/.test(said)
  if (!isApproval) return false
  const { record_id, approval_id, business_id } = notification
  // The empty text is part of every string, so it has to be ruled out before `includes`.
  const has = (text?: string) => Boolean(plain(text)) && said.includes(plain(text))
  if (has(approval.number) || has(approval.recordId)) return true
  // An id that has not matched by now points to something else, so an equal title must not count.
  // Only notifications without ids go on to the weaker signs below.
  if (record_id || approval_id || business_id) return false
  return (
    has(approval.business.title) ||
    (has(approval.submitter) && submissions.some((word) => said.includes(word)))
  )
}

const pageSize = 100

async function relatedIds(approval: Settled): Promise<string[]> {
  const ids: string[] = []
  // Reads at most three pages, 300 notifications, and stops at the first that isn't full: 100 and
  // then 40 make two requests. A failed request counts as an empty page and ends the search,
  // keeping what was found.
  for (let page = 1; page <= 3; page++) {
    const reply = await getNotifications({ page, page_size: pageSize, excludeCategory: '' }).catch(() => null)
    const items = Array.isArray(reply?.items) ? reply.items.map(withNotificationKeys) : []
    ids.push(...items.filter((one) => isAbout(one, approval)).map(({ id }) => asText(id, true)))
    if (items.length < pageSize) break
  }
  // A notification may slip to the next page between two requests and be found twice.
  return [...new Set(ids)].filter(Boolean)
}

/**
 * The order matters at the end: the unread count is loaded after the marking has finished, or it
 * would still include these notifications. A marking that fails is passed over, so it stops
 * neither the others nor the count.
 */
export async function settleNotices(approval: Settled): Promise<void> {
  clearMatchingStoredNotice({
    recordId: approval.recordId,
    businessId: approval.business.id,
    approvalNo: approval.number,
    businessTitle: approval.business.title,
  })
  const ids = await relatedIds(approval)
  if (ids.length) {
    addDismissedNotificationIds(ids)
    await Promise.all(ids.map((id) => markNotificationRead(id).catch(() => null)))
  }
  await loadNotifUnreadCount()
}
