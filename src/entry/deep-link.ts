/**
 * Links from outside that name a business record or a notification. A link waits as the pending one while nobody
 * is signed in, or while somebody else is; the way home after a start or a sign-in then opens it.
 */
import { shallowRef } from 'vue'
import * as bus from '@/platform/bus'
import { forgetLaunchArgument } from '@/platform/screens/lifecycle'
import * as pages from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import type { Notification } from '@/types'
import { path } from '@/utils/server/address'
import { kindOf } from '@/utils/server/failure'
import { getStoredUserName } from '@/utils/session/current-user'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { openNotificationsWithTarget } from '@/notices/hand-over'
import { lookUp } from '@/notices/look-up'
import { withNotificationKeys } from '@/notices/notification-text'
import { isPlaceless } from '@/notices/subject'
import { firstText } from '@/utils/server/replies'
import { apiRequest } from '@/utils/server/request'
import { storedToken } from '@/utils/session/session-headers'

export interface DeepLinkTarget {
  businessType: string
  businessId: string
  /** The user name that the link is meant for; empty when it is for anybody. */
  targetUser: string
  /** Landing links only: the notification, "NOTIF-…", that the server resolves. */
  notifLandingId?: string
}

export const deepLinkTarget = shallowRef<DeepLinkTarget | null>(null)
/** The launch argument as last received, shown by the developer panel. */
export const deepLinkRawUrl = shallowRef('')

const tag = '[DeepLink]'
const landing = 'notification_landing'
/** The home screen settles before a linked screen opens above it. */
const settleMs = 800

export const isUsable = (target: DeepLinkTarget | null): target is DeepLinkTarget =>
  Boolean(target?.businessId || target?.notifLandingId)

export function parseDeepLink(link: unknown): DeepLinkTarget | null {
  if (typeof link !== 'string' || !link) return null
  try {
    const address = link.startsWith('kalvio://') ? `http://app/${link.slice('kalvio://'.length)}` : link
    const at = address.indexOf('?')
    const place = (at < 0 ? address : address.slice(0, at)).replace(/^.*?:\/\//, '')
    const segments = place.split('/').slice(1).filter(Boolean)
    const query = new Map<string, string>()
    for (const piece of at < 0 ? [] : address.slice(at + 1).split('&')) {
      const equals = piece.indexOf('=')
      if (equals < 0) continue
      query.set(decodeURIComponent(piece.slice(0, equals)), decodeURIComponent(piece.slice(equals + 1)))
    }
    const landed = segments[segments.indexOf('landing') + 1]
    if (segments.includes('landing') && landed?.startsWith('NOTIF-')) {
      return { businessType: landing, businessId: landed, targetUser: '', notifLandingId: landed }
    }
    const businessId = query.get('id') ?? ''
    if (!businessId) return null
    return { businessType: segments.at(-1) ?? '', businessId, targetUser: query.get('target_user') ?? '' }
  } catch (error) {
    writeLog('warn', 'App', `${tag} ❌ URL 解析失败:`, error)
    return null
  }
}

export const resolveNotificationLanding = (id: string) =>
  apiRequest<Record<string, unknown>>(path`/api/v1/notifications/landing/${id}`)

/** Tells home when the link is meant for somebody else; the link then waits for the right account. */
function isForSomebodyElse(targetUser: string): boolean {
  const currentUser = getStoredUserName() ?? ''
  if (!targetUser || !currentUser || targetUser === currentUser) return false
  bus.emit('deeplink-account-mismatch', { targetUser, currentUser })
  return true
}

/** Opens the notification behind a landing link. Resolves with whether the link is done with. */
async function openLanding(target: DeepLinkTarget): Promise<boolean> {
  const id = target.businessId
  // By a newer link, or by the end of the session.
  const isOvertaken = () => deepLinkTarget.value !== target || !storedToken()
  try {
    const reply = await lookUp(resolveNotificationLanding(id))
    if (isOvertaken()) return false
    const found = (reply?.data ?? reply ?? {}) as Record<string, unknown>
    if (isForSomebodyElse(firstText(found, ['target_user']))) return false
    const notification = {
      ...found,
      id: firstText(found, ['id', 'notification_id']) || id,
      business_type: firstText(found, ['business_type']),
      business_id: firstText(found, ['business_id']),
      category: firstText(found, ['category']),
      action_url: firstText(found, ['action_url', 'actionUrl']),
      title: firstText(found, ['title']),
      body: firstText(found, ['body', 'message']),
      hierarchy_group_id: firstText(found, ['hierarchy_group_id', 'group_id']),
    } as Notification
    if (isPlaceless(notification)) toast(translate('notification.linkUnreadable'))
    else openNotificationsWithTarget(withNotificationKeys(notification))
    return true
  } catch (error) {
    const { status, message } = error as { status?: number; message?: string }
    writeLog('error', 'App', `${tag} landing lookup failed:`, status, message)
    // The session is over: the sign-in screen is open, and the link is looked up again after the next sign-in.
    if (status === 401 || kindOf(error) === 'cancelled' || isOvertaken()) return false
    if (status === 404) toast(translate('notification.linkGone'))
    else toast(translate('notification.linkFailed', { reason: message }), { duration: 3000 })
    return true
  }
}

async function openRecord(target: DeepLinkTarget): Promise<boolean> {
  if (isForSomebodyElse(target.targetUser)) return false
  const screen = target.businessType === 'approval' ? 'approval-detail' : 'workorder-detail'
  try {
    await pages.push(screen, { id: target.businessId })
  } catch (error) {
    writeLog('warn', 'App', `${tag} could not open ${screen}:`, error)
  }
  return true
}

export async function handleDeepLink(target: DeepLinkTarget | null): Promise<void> {
  if (!isUsable(target)) {
    writeLog('warn', 'App', `${tag} nothing to open`)
    return
  }
  deepLinkTarget.value = target
  // The user has left meanwhile: the next sign-in opens it.
  if (!storedToken()) return
  const isLanding = target.businessType === landing && target.notifLandingId
  const done = await (isLanding ? openLanding(target) : openRecord(target))
  // A newer link may have come meanwhile: it stays.
  if (!done || deepLinkTarget.value !== target) return
  deepLinkTarget.value = null
  forgetLaunchArgument()
}

/** The one way home, after a start with a valid session and after a sign-in: a pending link opens above it. */
export async function openHome(): Promise<void> {
  await pages.replaceAll('index')
  const target = deepLinkTarget.value
  if (!isUsable(target)) return
  setTimeout(() => {
    // Opened, replaced or put aside since then: nothing is opened twice.
    if (deepLinkTarget.value === target) void handleDeepLink(target)
  }, settleMs)
}
