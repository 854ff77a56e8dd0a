/**
 * Brings a new notification to the screen on top, whichever that is. Screens with `useTopNotice` draw notices themselves;
 * over any other, and over open sheets, an overlay shows them. A notice waits in the store until one of them has shown it.
 */
import * as bus from '@/platform/bus'
import { inForeground } from '@/platform/screens/lifecycle'
import { closeNotice, showNotice } from '@/platform/messages/notice'
import * as pages from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import type { Notification, TopNotice } from '@/types'
import { getStoredUserId, isAtSignIn } from '@/utils/session/current-user'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { isRecord } from '@/utils/server/replies'
import { noticeTag } from '@/vocabulary/notices'
import { asText } from '@/utils/text/as-text'
import { isNotificationDismissed, isOwnApprovalEcho } from './approval-echo'
import { openNotificationsWithTarget } from './hand-over'
import { resolveNotificationText } from './notification-text'
import { rememberNotificationSignature } from './signatures'
import { forgetStoredNotice, storedNotice, takeStoredNotice, wasShown } from './stored-notice'
import { noticeCategory } from './subject'

/** Just after a return to the foreground the screens are still busy waking up: notices wait a little. */
const wakingMs = 1500
const delayMs = 900

let lastShowAt = 0
let timer: ReturnType<typeof setTimeout> | undefined

const log = (...parts: unknown[]) => writeLog('log', 'App', '[GlobalWS]', ...parts)

export const noticeType = (category: unknown): 'success' | 'warning' =>
  category === 'alert' || category === 'approval' ? 'warning' : 'success'

/** Answers whether it was delivered. */
export function handleRealtimeNotification(notification: unknown, source: 'ws' | 'poll' = 'ws'): boolean {
  // With nobody signed in, the notice was meant for whoever just left.
  if (!isRecord(notification) || !getStoredUserId()) return false
  const n = notification as unknown as Notification
  if (n.is_read || wasShown(asText(n.id)) || isNotificationDismissed(n.id)) return false
  const title =
    resolveNotificationText(n.title_key, n.title_params, n.title) ||
    n.title ||
    translate('tasks.newNotification')
  const body = resolveNotificationText(n.body_key, n.body_params, n.body) || n.body || ''
  if (isOwnApprovalEcho(n, title, body)) {
    log(`跳过本端审批动作回声通知 (${source})`)
    return false
  }
  const category = noticeCategory(n)
  rememberNotificationSignature(n)
  deliver({
    id: asText(n.id),
    title,
    message: title,
    detail: body,
    tag: noticeTag.tag(category).text,
    actionText: translate('tasks.noticeAction'),
    category,
    business_type: asText(n.business_type),
    business_id: asText(n.business_id),
    hierarchy_group_id: asText(n.hierarchy_group_id),
    record_id: asText(n.record_id),
    approval_id: asText(n.approval_id),
    action_url: asText(n.action_url),
    title_key: asText(n.title_key),
    body_key: asText(n.body_key),
    title_params: n.title_params ?? null,
    body_params: n.body_params ?? null,
    type: noticeType(category),
    ts: Date.now(),
  })
  // The bell doesn't count what is dispatched: the next question would take it back.
  if (n.category !== 'dispatch') bus.emit('notification-count-changed', -1)
  log(`📬 实时通知 (${source})`, title)
  return true
}

/** Shows a notice as soon as somebody can see it. A newer one takes its place. */
export function deliver(notice: TopNotice): void {
  store.set('kalvio_workorders_notice', notice)
  if (!inForeground()) return
  if (Date.now() - lastShowAt < wakingMs) showSoon()
  else showWaiting()
}

function showSoon(): void {
  clearTimeout(timer)
  timer = setTimeout(showWaiting, delayMs)
}

/** Shows what waits. At the sign-in it goes on waiting: home takes it. */
function showWaiting(): void {
  const notice = storedNotice()
  if (!notice || !getStoredUserId() || isAtSignIn()) return
  // A screen that draws notices itself takes it.
  if (!pages.isCovered()) bus.emit('top-notice-received', notice)
  if (takeStoredNotice()) showNativeTopNotice(notice)
}

/** A tap leads on by way of the notification center. */
function showNativeTopNotice(notice: TopNotice): void {
  showNotice(
    {
      title: notice.title || notice.message || '',
      detail: notice.detail ?? '',
      tag: notice.tag || translate('tasks.noticeTag'),
      action: notice.actionText || translate('tasks.noticeAction'),
      type: notice.type ?? 'success',
    },
    () => openNotificationsWithTarget(notice),
  )
}

/** The app came to the foreground. A screen that draws notices takes the waiting one as it is shown. */
export function replayStoredNoticeOnShow(): void {
  lastShowAt = Date.now()
  showSoon()
}

export const cancelDelayedNotices = (): void => clearTimeout(timer)

/** Nothing of a user's notices stays for the next one. */
export function dropNotices(): void {
  cancelDelayedNotices()
  closeNotice()
  forgetStoredNotice()
}
