/**
 * Delivers a new notification to whatever screen is open. Eight screens draw notices themselves and hear of them
 * over the bus; above any other screen an overlay shows them. In the background a notice waits in the store.
 */
import * as bus from '@/platform/bus'
import { inForeground } from '@/platform/lifecycle'
import { closeNotice, showNotice } from '@/platform/notice'
import * as pages from '@/platform/pages'
import * as store from '@/platform/store'
import type { Events, Notification, RouteName, TopNotice } from '@/types'
import { isNotificationDismissed, isOwnApprovalEcho } from './approval-echo'
import { getStoredUserId, isAtSignIn } from '@/utils/current-user'
import { writeLog } from '@/utils/log'
import { openNotificationsWithTarget } from '@/utils/main-tab'
import { resolveNotificationText, withNotificationKeys } from './notification-text'
import { forgetStoredNotice, storedNotice } from './stored-notice'
import { rememberNotificationSignature } from './signatures'

const bannerScreenRoutes: ReadonlySet<string> = new Set<RouteName>([
  'index',
  'workbench',
  'workorders',
  'dispatch',
  'notifications',
  'profile',
  'approval',
  'approval-detail',
])

/** Just after a return to the foreground the screens are still busy waking up: notices wait a little. */
const wakingMs = 1500
const delayMs = 900

const categoryTags: Record<string, string> = {
  approval: '审批',
  work_order: '工单',
  dispatch: '派单',
  alert: '报警',
  system: '系统',
}

let lastShowAt = 0
let overlayTimer: ReturnType<typeof setTimeout> | undefined
let pageTimer: ReturnType<typeof setTimeout> | undefined

const log = (...parts: unknown[]) => writeLog('log', 'App', '[GlobalWS]', ...parts)
const text = (value: unknown): string => (value === undefined || value === null ? '' : String(value))

export const isOffBannerScreen = (): boolean => !bannerScreenRoutes.has(pages.top())

const dispatchTypes = [
  'work_order_assign',
  'work_order_assigned',
  'work_order_batch_assign',
  'work_order_batch_assigned',
]
const alertTypes =
  /^(?:sensor_alert$|inventory_alert|warranty_|scrap_|mandatory_inspection_|tool_inspection|cert_expiry)/

export function deriveNoticeCategory(notification: Partial<Notification>): string {
  const category = text(notification.category)
  const type = text(notification.business_type)
  const action = text(notification.action_url)
  if (
    category === 'dispatch' ||
    type === 'cross_tenant_dispatch' ||
    type.startsWith('dispatch') ||
    dispatchTypes.includes(type) ||
    action.includes('/dispatch') ||
    action.includes('quick-assign')
  ) {
    return 'dispatch'
  }
  return category === 'alert' || alertTypes.test(type) ? 'alert' : category
}

const noticeType = (category: string): 'success' | 'warning' =>
  category === 'alert' || category === 'approval' ? 'warning' : 'success'

export function handleRealtimeNotification(notification: unknown, source: 'ws' | 'poll' = 'ws'): boolean {
  if (typeof notification !== 'object' || notification === null || Array.isArray(notification)) return false
  // Nobody is signed in: the notice was meant for whoever just left.
  if (!getStoredUserId()) return false
  const n = notification as Notification
  if (isNotificationDismissed(n.id)) return false
  const title = resolveNotificationText(n.title_key, n.title_params, n.title) || n.title || '通知中心有新消息'
  const body = resolveNotificationText(n.body_key, n.body_params, n.body) || n.body || ''
  if (isOwnApprovalEcho(n, title, body)) {
    log(`跳过本端审批动作回声通知 (${source})`)
    return false
  }
  const category = deriveNoticeCategory(n)
  const notice: TopNotice = {
    id: text(n.id),
    title,
    message: title,
    detail: body,
    tag: (Object.hasOwn(categoryTags, category) && categoryTags[category]) || '通知',
    actionText: '点击查看 →',
    category,
    business_type: text(n.business_type),
    business_id: text(n.business_id),
    hierarchy_group_id: text(n.hierarchy_group_id),
    record_id: text(n.record_id),
    approval_id: text(n.approval_id),
    action_url: text(n.action_url),
    title_key: text(n.title_key),
    body_key: text(n.body_key),
    title_params: n.title_params ?? null,
    body_params: n.body_params ?? null,
    type: noticeType(category),
    ts: Date.now(),
  }
  rememberNotificationSignature(n)
  store.set('kalvio_workorders_notice', notice)
  announce(notice, { ...n, category, resolved_title: title, resolved_body: body })
  log(`📬 实时通知 (${source})`, title)
  return true
}

function announce(notice: TopNotice, payload: Events['ws-notification-received']): void {
  const foreground = inForeground()
  const waking = lastShowAt > 0 && Date.now() - lastShowAt < wakingMs
  const offBanner = isOffBannerScreen()
  if (foreground && offBanner) {
    if (waking) scheduleStoredNoticeOverlay(notice)
    else if (showNativeTopNotice(notice)) forgetStoredNotice()
  }
  bus.emit('notification-count-changed', -1)
  if (!foreground) {
    log('应用在后台，保留通知等待前台消费')
  } else if (waking && !offBanner) {
    schedulePageNoticeReplay(notice, payload)
  } else {
    bus.emit('top-notice-received', notice)
    bus.emit('ws-notification-received', payload)
  }
}

/** One line of at most `max` characters. */
export function truncateNoticeText(value: unknown, max = 60): string {
  const line = text(value).replace(/\s+/g, ' ').trim()
  return line.length > max ? `${line.slice(0, max - 1)}…` : line
}

/** False when it was not shown: it stays stored then, and home takes it. */
function showNativeTopNotice(notice: TopNotice): boolean {
  if (isAtSignIn()) return false
  return showNotice(
    {
      title: truncateNoticeText(notice.title || notice.message, 48),
      detail: truncateNoticeText(notice.detail, 78),
      tag: truncateNoticeText(notice.tag || '通知', 10),
      action: truncateNoticeText(notice.actionText || '点击查看 →', 12),
      type: notice.type ?? 'success',
    },
    () => openNotice(notice),
  )
}

/** A tap on the overlay: the notification center routes the notice to its screen. */
function openNotice(notice: TopNotice): void {
  const fields = ['id', 'category', 'business_type', 'business_id', 'hierarchy_group_id'] as const
  const links = ['record_id', 'approval_id', 'action_url', 'title_key', 'body_key'] as const
  const notification = {
    ...Object.fromEntries([...fields, ...links].map((field) => [field, text(notice[field])])),
    title: notice.title || notice.message || '',
    body: notice.detail ?? '',
    title_params: notice.title_params ?? null,
    body_params: notice.body_params ?? null,
  } as Notification
  openNotificationsWithTarget(withNotificationKeys(notification))
}

function scheduleStoredNoticeOverlay(notice: TopNotice): void {
  clearTimeout(overlayTimer)
  overlayTimer = setTimeout(() => {
    const stored = storedNotice()
    // Somebody has shown it meanwhile, or a newer one took its place.
    if (!stored || stored.ts !== notice.ts || !isOffBannerScreen() || !getStoredUserId()) return
    if (showNativeTopNotice(stored)) forgetStoredNotice()
  }, delayMs)
}

function schedulePageNoticeReplay(notice: TopNotice, payload: Events['ws-notification-received']): void {
  clearTimeout(pageTimer)
  pageTimer = setTimeout(() => {
    const stored = storedNotice()
    if (!stored || stored.ts !== notice.ts) return
    bus.emit('top-notice-received', stored)
    bus.emit('ws-notification-received', payload)
  }, delayMs)
}

/** The app came to the foreground: a notice that waited is shown, unless the screen on top takes it itself. */
export function replayStoredNoticeOnShow(): void {
  lastShowAt = Date.now()
  const stored = storedNotice()
  if (stored && isOffBannerScreen()) scheduleStoredNoticeOverlay(stored)
}

export function cancelDelayedNotices(): void {
  clearTimeout(overlayTimer)
  clearTimeout(pageTimer)
}

/** Nothing of a user's notices stays for the next one. */
export function dropNotices(): void {
  cancelDelayedNotices()
  closeNotice()
  forgetStoredNotice()
}
