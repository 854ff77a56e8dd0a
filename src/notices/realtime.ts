/**
 * The two roads by which new notifications reach a signed-in user: a websocket that stays open in the background,
 * and a poll of the newest ones while the app is in the foreground.
 */
import * as bus from '@/platform/bus'
import { inForeground } from '@/platform/screens/lifecycle'
import { socket, type Socket } from '@/platform/network/socket'
import type { Off } from '@/types'
import { getNotifications } from '@/utils/api'
import { isNotificationDismissed } from './approval-echo'
import { getStoredUserId, getStoredUserName } from '@/utils/session/current-user'
import { resolveRequestTenantId } from '@/utils/session/owner'
import { writeLog } from '@/utils/log'
import { withNotificationKeys } from './notification-text'
import { tidied } from '@/utils/server/tidy-reply'
import { isRecord } from '@/utils/server/replies'
import { defaultServerAddress, getServerBaseUrl } from '@/utils/session/server-address'
import { tellChanged } from '@/utils/changes'
import { handleRealtimeNotification } from './delivery'
import { forgetNotificationSignatures, isSignatureSeen, rememberNotificationSignature } from './signatures'
import { changedBy, type Notice } from './subject'

/**
 * Fixed, because `buildSocketUrl` takes only the host name from the server address and drops
 * whatever port stands there.
 */
const socketPort = 8765
/**
 * Counted since a socket last opened. Ten attempts wait 5, 10, 15, 20, 25 and then five times 30
 * seconds, so 225 seconds of waiting in all.
 */
const maxReconnects = 10
const pollMs = 15_000
const pollSize = 10

let notificationSocket: Socket | null = null
/**
 * While this is set, neither a waiting timer nor `startRealtime` opens a socket. A direct call of
 * `connectNotificationSocket` clears it.
 */
let socketStoppedByUser = false
let reconnectAttempts = 0
let reconnectTimer: ReturnType<typeof setTimeout> | undefined
let pollTimer: ReturnType<typeof setInterval> | undefined
/** The poll under way; a stop, another user or another tenant leaves it behind, and its reply is dropped. */
let currentPoll: symbol | null = null
/**
 * False until a poll has been answered. That first answer is only remembered, so that old
 * notifications aren't reported as new.
 */
let pollPrimed = false

const log = (...parts: unknown[]) => writeLog('log', 'App', '[GlobalWS]', ...parts)
const warn = (...parts: unknown[]) => writeLog('warn', 'App', '[GlobalWS]', ...parts)

interface ServerUrl {
  protocol: string
  hostname: string
  port: string
  host: string
}

/**
 * Splits an address into its parts, with the scheme in lower case and a missing port as ''. Null
 * when there is no scheme or no host name, so that the caller can fall back to another address.
 */
export function parseServerUrl(address: string): ServerUrl | null {
  const parts = /^([a-z][a-z\d+.-]*):\/\/([^/?#\s]+)/i.exec(address.trim())
  if (!parts) return null
  const [, protocol = '', host = ''] = parts
  // The bracketed form is tried first, since an IPv6 host has colons of its own. Then the last
  // colon parts name and port: 'plant:8080' gives 'plant' and '8080'. A host without a colon is
  // its own name.
  const named = /^(\[[^\]]*\])(?::(.*))?/.exec(host) ?? /^(.*):([^:]*)$/.exec(host) ?? [host, host, '']
  const [, hostname = '', port = ''] = named
  return hostname ? { protocol: protocol.toLowerCase(), hostname, port, host } : null
}

/**
 * An https server gets wss, any other ws. The tenant travels in the query, so a change of tenant
 * needs a new socket.
 */
export function buildSocketUrl(): string {
  const server = parseServerUrl(getServerBaseUrl()) ?? parseServerUrl(defaultServerAddress)
  const scheme = server?.protocol === 'https' ? 'wss' : 'ws'
  return `${scheme}://${server?.hostname ?? ''}:${socketPort}?tenant_id=${encodeURIComponent(resolveRequestTenantId())}`
}

/**
 * Only the first filled word counts, in any case of letters: a type 'ping' with an event
 * 'notification' announces nothing.
 */
const announces = (...words: unknown[]) =>
  ['notification', 'new_notification', 'notification_created'].includes(
    String(words.find(Boolean) ?? '').toLowerCase(),
  )

/** The notification that a socket message carries, or null for any other message. */
export function notificationIn(message: unknown): unknown {
  // Text that isn't JSON throws here; `takeMessage` catches it.
  const sent: unknown = tidied(typeof message === 'string' ? JSON.parse(message) : message)
  if (!isRecord(sent)) return null
  if (announces(sent.type, sent.event, sent.action)) {
    // Without an inner object the envelope itself is taken for the notification.
    return sent.data ?? sent.notification ?? sent.payload ?? sent
  }
  const { data } = sent
  // The same announcement, wrapped once more in `data`.
  if (isRecord(data) && announces(data.type, data.event)) {
    return data.data ?? data.notification ?? data.payload ?? data
  }
  // A bare notification has no announcing word; one filled field of these is enough to know it by.
  const speaks = ['title', 'body', 'business_type', 'category', 'action_url'].some((field) => sent[field])
  return speaks ? sent : null
}

/** Whether the socket is open, or opening. */
export const hasSocket = (): boolean => notificationSocket !== null

/**
 * Does nothing while a socket is there, even one still opening, so there is never a second beside
 * it.
 */
export function connectNotificationSocket(): void {
  if (notificationSocket) return
  socketStoppedByUser = false
  // A connection made by hand overtakes the waiting attempt, which would otherwise stay in the way
  // of the next `scheduleSocketReconnect`.
  clearTimeout(reconnectTimer)
  reconnectTimer = undefined
  const url = buildSocketUrl()
  log('连接:', url)
  bus.emit('ws-status-changed', false)
  // The events of a socket that was stopped or replaced are no longer of interest.
  const whileCurrent =
    <A extends unknown[]>(act: (...args: A) => void) =>
    (...args: A) => {
      // `own` is read when the event comes, not when the handler is made, so it holds the socket
      // by then.
      if (notificationSocket === own) act(...args)
    }
  // Serves both close and error. The slot is emptied first, so a close that follows an error no
  // longer counts as current and doesn't schedule or announce a second time.
  const ended = whileCurrent(() => {
    notificationSocket = null
    bus.emit('ws-status-changed', false)
    scheduleSocketReconnect()
  })
  let own: Socket | null = null
  try {
    own = socket(url, {
      open: whileCurrent(() => {
        reconnectAttempts = 0
        bus.emit('ws-status-changed', true)
        subscribe()
      }),
      message: whileCurrent(takeMessage),
      close: ended,
      error: whileCurrent(() => {
        warn('连接错误')
        ended()
      }),
    })
    notificationSocket = own
  } catch (error) {
    writeLog('error', 'App', '[GlobalWS] 连接失败:', error)
  }
}

/**
 * Sent at every opening, reconnections included. Without a stored user nothing is sent.
 */
function subscribe(): void {
  const userId = getStoredUserId()
  if (!userId) return
  const request = {
    action: 'subscribe_notifications',
    user_id: userId,
    username: getStoredUserName(),
    tenant_id: resolveRequestTenantId(),
  }
  notificationSocket?.send(JSON.stringify(request))
}

/** Also of what isn't shown: the user has done it in another tab, or more has come at a time. */
const tellScreens = (told: unknown[]) =>
  tellChanged(...new Set(told.flatMap((one) => changedBy(one as Notice))))

/**
 * A message that can't be read costs only itself: the error is logged and the socket stays open.
 */
function takeMessage(message: unknown): void {
  try {
    const notification = notificationIn(message)
    if (!notification) return
    tellScreens([notification])
    handleRealtimeNotification(withNotificationKeys(notification), 'ws')
  } catch (error) {
    warn('解析消息失败:', error)
  }
}

/**
 * At most one timer waits at a time. The wait grows by 5 seconds with each attempt: the second
 * waits 10, the sixth and all later ones 30.
 */
export function scheduleSocketReconnect(): void {
  if (socketStoppedByUser || reconnectAttempts >= maxReconnects || reconnectTimer) return
  reconnectAttempts += 1
  const delay = Math.min(5000 * reconnectAttempts, 30_000)
  log(`${delay / 1000}s 后重连 (${reconnectAttempts}/${maxReconnects})`)
  reconnectTimer = setTimeout(() => {
    // Emptied even if no connection follows, since a leftover timer would block every later
    // attempt.
    reconnectTimer = undefined
    if (!notificationSocket && !socketStoppedByUser) connectNotificationSocket()
  }, delay)
}

/**
 * Stops the poll too, not just the socket.
 */
export function stopNotificationSocket(): void {
  socketStoppedByUser = true
  stopNotificationPoll()
  clearTimeout(reconnectTimer)
  reconnectTimer = undefined
  // The slot is emptied before `close()`, so that the close event finds its socket no longer
  // current and starts no reconnection.
  const stopped = notificationSocket
  notificationSocket = null
  stopped?.close()
  bus.emit('ws-status-changed', false)
}

/** Another user or tenant, or a new session: both roads start afresh. What is there already is no news. */
export function restartRealtime(): void {
  stopNotificationSocket()
  // The stop has just set this; left so, `startRealtime` would start the poll alone.
  socketStoppedByUser = false
  pollPrimed = false
  forgetNotificationSignatures()
  startRealtime()
}

/** Opens what isn't running, for a signed-in user. */
export function startRealtime(): void {
  if (!getStoredUserId()) return
  if (!socketStoppedByUser) connectNotificationSocket()
  startNotificationPoll()
}

/**
 * May be called repeatedly: a running timer is kept. The first poll goes out at once instead of
 * after 15 seconds.
 */
export function startNotificationPoll(): void {
  if (!getStoredUserId() || pollTimer || !inForeground()) return
  pollTimer = setInterval(() => void pollNotifications(false), pollMs)
  void pollNotifications(!pollPrimed)
}

export function stopNotificationPoll(): void {
  clearInterval(pollTimer)
  pollTimer = undefined
  // Disowns the poll under way, which also lets the next one start without waiting for its reply.
  currentPoll = null
}

export async function pollNotifications(prime: boolean): Promise<void> {
  if (!getStoredUserId() || currentPoll) return
  // Every symbol is unique, so a poll left behind can't be mistaken for a later one.
  const poll = Symbol('poll')
  currentPoll = poll
  try {
    const reply = await getNotifications({ page: 1, page_size: pollSize, excludeCategory: '' })
    if (currentPoll !== poll) return
    const entries = (reply?.items ?? []).map(withNotificationKeys)
    // Must come before the remembering below, after which every entry would count as seen.
    const fresh = entries.filter(
      (entry) => isRecord(entry) && !isSignatureSeen(entry) && !isNotificationDismissed(entry.id),
    )
    for (const entry of entries) rememberNotificationSignature(entry)
    // Read before `pollPrimed` is set, or the first reply would be reported after all.
    const report = pollPrimed && !prime
    pollPrimed = true
    if (!report || !fresh.length) return
    tellScreens(fresh)
    // Stops at the first entry that the delivery accepts. The others are remembered already, so
    // later polls don't bring them again while their signatures are kept.
    fresh.some((entry) => handleRealtimeNotification(entry, 'poll'))
  } catch (error) {
    warn('轮询通知失败:', error)
  } finally {
    // By now a newer poll may own the slot, and its mark has to stay.
    if (currentPoll === poll) currentPoll = null
  }
}

/** The steering by other screens, and by changes of user and tenant. */
export function listenToRealtimeEvents(): Off {
  const ends = [
    bus.on('ws-auth-changed', restartRealtime),
    bus.on('tenant-switched', restartRealtime),
    bus.on('ws-toggle', () => {
      // A socket that is still opening counts as on. While only a reconnection waits, the toggle
      // connects at once.
      if (notificationSocket) {
        stopNotificationSocket()
        return
      }
      connectNotificationSocket()
      startNotificationPoll()
    }),
    bus.on('ws-status-query', () => bus.emit('ws-status-changed', hasSocket())),
  ]
  return () => ends.forEach((end) => end())
}
