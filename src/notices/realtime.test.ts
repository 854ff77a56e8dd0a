/*
 * Drives the live notices from end to end with a fake socket, a fake list of notifications and
 * fake time. A message pushed through a socket, or an item returned by the poll, runs through the
 * delivery code and ends as a notice over the screen, as one drawn by the screen itself, in
 * storage, or nowhere. The tests steer this by who is signed in, which screen is on top and
 * whether the app is in the foreground. Listeners are attached before each test and removed after
 * it, because the modules are loaded once and keep their state.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { storeApprovalNoticeSuppression } from '@/composables/approvals/own-actions'
import * as bus from '@/platform/bus'
import type { SocketListeners } from '@/platform/network/socket'
import type { Page } from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'

/**
 * One entry for each connection opened, oldest first. It carries the listeners, so a test plays
 * the server by calling open, message, error or close on it.
 */
const sockets: (SocketListeners & { url: string; sent: string[]; isClosed: boolean })[] = []
const getNotifications = vi.fn()
const heard: string[] = []
/**
 * Records the titles laid over the screen. order uses the id as title, so the tests can compare
 * ids.
 */
const showNotice = vi.fn(({ title }: { title: string }) => void heard.push(title))
const top = vi.fn(() => 'index')
let inForeground = true

vi.mock('@/platform/network/socket', () => ({
  socket(url: string, listeners: SocketListeners) {
    const opened = { ...listeners, url, sent: [] as string[], isClosed: false }
    sockets.push(opened)
    // Closing from the client's side only sets the mark. A test that wants the close reported back
    // calls the listener on the entry in sockets itself.
    return { send: (text: string) => opened.sent.push(text), close: () => (opened.isClosed = true) }
  },
}))
// The wrapper looks up getNotifications only when it is called. The factory is lifted above the
// constants, so handing over the function directly could reach it before it exists.
vi.mock('@/utils/api', () => ({ getNotifications: (params: unknown) => getNotifications(params) }))
vi.mock('@/platform/messages/notice', () => ({
  showNotice: (notice: { title: string }) => showNotice(notice),
  closeNotice: vi.fn(),
}))
vi.mock('@/platform/screens/lifecycle', () => ({ inForeground: () => inForeground }))
vi.mock('@/platform/screens/pages', async (original) => ({ ...(await original<object>()), top: () => top() }))

/**
 * Loaded dynamically so that the constants used by the mocks are set before these modules run.
 */
const realtime = await import('./realtime')
const { replayStoredNoticeOnShow } = await import('./delivery')
const { useTopNotice } = await import('./banner')
const { useRealtimeSwitch } = await import('./realtime-switch')

const order = (id: string) => ({ id, business_type: 'work_order_assigned', title: id })
/**
 * Stays the answer to each later poll until reply is called again or a test sets another; without
 * ids the list is empty.
 */
const reply = (...ids: string[]) => getNotifications.mockResolvedValue({ items: ids.map(order) })
/**
 * The async form also lets pending promises settle, so tick(0) is enough to finish a poll that has
 * just begun.
 */
const tick = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const signIn = (id = 'U-1') => store.set('kalvio_user', JSON.stringify({ user_id: id, username: 'wang' }))

/**
 * Lives outside the tests and grows by 86,400,000 ms, one day, before each of them, so the clock
 * never goes back between two tests.
 */
let day = Date.now()
beforeEach(() => {
  // What has just happened in another test is long ago.
  vi.useFakeTimers({ now: (day += 86_400_000) })
  sockets.length = 0
  heard.length = 0
  inForeground = true
  top.mockReturnValue('index')
  reply()
  showNotice.mockClear()
  signIn()
  store.remove('kalvio_workorders_notice', 'kalvio_shown_notices')
  store.set('api_base_url', 'https://works.example:8443')
  store.set('kalvio_tenant_id', 'T&1')
  // Needed before each test, since the cleanup below takes these listeners off the bus again.
  realtime.listenToRealtimeEvents()
})
afterEach(() => {
  realtime.stopNotificationSocket()
  for (const event of ['ws-auth-changed', 'ws-toggle', 'ws-status-query', 'tenant-switched'] as const)
    bus.off(event)
  vi.useRealTimers()
})

// The scheme is put in lower case, an IPv6 address keeps its brackets, and a missing port is an
// empty string. Without a scheme there is no result.
test.each([
  [
    'https://a.example:9000/x',
    { protocol: 'https', hostname: 'a.example', port: '9000', host: 'a.example:9000' },
  ],
  ['HTTP://[::1]:8000', { protocol: 'http', hostname: '[::1]', port: '8000', host: '[::1]:8000' }],
  ['http://host', { protocol: 'http', hostname: 'host', port: '', host: 'host' }],
  ['host:8000', null],
])('the parts of %s', (address, parts) => expect(realtime.parseServerUrl(address)).toEqual(parts))

// A notification may come plain, wrapped twice, or as bare JSON text. A confirmation is none, and
// neither is "3", which is valid JSON but no object.
test.each([
  [{ type: 'NEW_NOTIFICATION', data: { id: 'a' } }, { id: 'a' }],
  [{ event: 'push', data: { type: 'notification', payload: { id: 'b' } } }, { id: 'b' }],
  ['{"title":"c"}', { title: 'c' }],
  [{ action: 'subscribed' }, null],
  ['3', null],
])('the notification in %o', (message, notification) =>
  expect(realtime.notificationIn(message)).toEqual(notification),
)

describe('the socket', () => {
  test('subscribes the user on the secure port of the server', () => {
    bus.emit('ws-auth-changed')
    // The host comes from the stored address, but its port 8443 does not carry over. The "&" of
    // the tenant must be escaped, or it would begin another parameter.
    expect(sockets[0]?.url).toBe('wss://works.example:8765?tenant_id=T%261')
    sockets[0]?.open()
    expect(JSON.parse(sockets[0]!.sent[0]!)).toEqual({
      action: 'subscribe_notifications',
      user_id: 'U-1',
      username: 'wang',
      tenant_id: 'T&1',
    })
  })

  test('tries again ever more rarely, ten times', async () => {
    bus.emit('ws-auth-changed')
    const waits: number[] = []
    // Two rounds more than the ten attempts allowed, to show that nothing follows the last one.
    for (let tries = 0; tries < 12; tries += 1) {
      const before = sockets.length
      // One failure is reported as an error and as a close. Together they must cost a single
      // attempt, otherwise the waits would grow twice as fast.
      sockets.at(-1)?.error(new Error('refused'))
      sockets.at(-1)?.close()
      let waited = 0
      while (sockets.length === before && waited < 60) {
        await tick(1000)
        waited += 1
      }
      if (sockets.length > before) waits.push(waited)
    }
    // Seconds before each new socket: five more each time, up to 30, and then level until the
    // tenth attempt.
    expect(waits).toEqual([5, 10, 15, 20, 25, 30, 30, 30, 30, 30])
  })

  test('stays closed when the user closed it, until they open it', () => {
    bus.emit('ws-auth-changed')
    bus.emit('ws-toggle')
    expect(sockets[0]?.isClosed).toBe(true)
    // Even the late report of the close, followed by a fresh start, must not open a second socket;
    // only the next toggle does.
    sockets[0]?.close()
    realtime.startRealtime()
    expect(sockets).toHaveLength(1)
    bus.emit('ws-toggle')
    expect(sockets).toHaveLength(2)
  })

  test('goes on opening for who taps "connect" once more', () => {
    const scope = effectScope()
    const { toggleWs } = scope.run(() => useRealtimeSwitch({ onShow() {} }))!
    toggleWs()
    // The socket exists but isn't open yet, so this tap sends no toggle, which would close it.
    // After open, the same tap does disconnect.
    toggleWs()
    expect(sockets.map(({ isClosed }) => isClosed)).toEqual([false])
    sockets[0]?.open()
    toggleWs()
    expect(sockets[0]?.isClosed).toBe(true)
    scope.stop()
  })
})

describe('the poll', () => {
  // N-1 is there at the first poll and only noted. The next one finds N-4 and N-3 new and shows
  // just the first; the last brings the same list and must add nothing.
  test('takes note first, then reports the first of what is new', async () => {
    reply('N-1')
    bus.emit('ws-auth-changed')
    await tick(0)
    reply('N-4', 'N-3', 'N-1')
    await tick(15_000)
    await tick(15_000)
    expect(heard).toEqual(['N-4'])
  })

  test('passes over what was read on another device, shown by another tab or done by its user', async () => {
    bus.emit('ws-auth-changed')
    await tick(0)
    // As another tab leaves it.
    store.set('kalvio_shown_notices', ['N-5', 'N-4'])
    storeApprovalNoticeSuppression({ recordId: 'R-1', action: 'approve' })
    // From the top, N-6 is read, N-5 and N-4 were shown by another tab, and N-3 is the user's own
    // approval. N-2 is the first one left, and N-1 behind it is not shown.
    const items: object[] = ['N-6', 'N-5', 'N-4', 'N-3', 'N-2', 'N-1'].map(order)
    items[0] = { ...items[0], is_read: true }
    items[3] = { id: 'N-3', title: 'N-3', business_type: 'approval_approved', record_id: 'R-1' }
    getNotifications.mockResolvedValue({ items })
    await tick(15_000)
    expect(heard).toEqual(['N-2'])
  })

  test('rests in the background', async () => {
    // Calls from earlier tests are still recorded, because the setup changes only the answer.
    getNotifications.mockClear()
    inForeground = false
    bus.emit('ws-auth-changed')
    await tick(15_000)
    expect(getNotifications).not.toHaveBeenCalled()
  })

  test('does not report what another tenant already held, nor an answer for somebody who left', async () => {
    bus.emit('ws-auth-changed')
    await tick(0)
    // The first list after the switch is only noted, as after signing in. OTHER-1 therefore stays
    // silent, and OTHER-2 is the first to be heard.
    reply('OTHER-1')
    store.set('kalvio_tenant_id', 'T-2')
    bus.emit('tenant-switched', { tenantId: 'T-2' })
    expect(sockets.at(-1)?.url).toContain('tenant_id=T-2')
    await tick(0)
    reply('OTHER-2', 'OTHER-1')
    await tick(15_000)
    let answer: (value: unknown) => void = () => {}
    // Holds the poll open while the user changes. Its answer arrives after the new sign-in and
    // must be dropped.
    getNotifications.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
    await tick(15_000)
    signIn('U-2')
    bus.emit('ws-auth-changed')
    answer({ items: [order('OLD-USER')] })
    await tick(0)
    expect(heard).toEqual(['OTHER-2'])
  })
})

describe('a delivered notice', () => {
  const push = (id: string) => sockets[0]?.message(JSON.stringify({ type: 'notification', data: order(id) }))
  beforeEach(() => bus.emit('ws-auth-changed'))

  test('is laid over a screen that draws none', () => {
    push('N-1')
    expect(showNotice).toHaveBeenCalledOnce()
    expect(store.get('kalvio_workorders_notice')).toBeUndefined()
    expect(heard).toEqual(['N-1'])
  })

  // Nothing is shown to the user who acted, but records-changed still names the approvals and R-1,
  // so that open screens can load them again.
  test('about an own approval only tells the screens, which may not know of it', () => {
    const changed = vi.fn()
    bus.on('records-changed', changed)
    storeApprovalNoticeSuppression({ recordId: 'R-1', action: 'approve' })
    const data = { id: 'N-1', business_type: 'approval_approved', record_id: 'R-1' }
    sockets[0]?.message(JSON.stringify({ type: 'notification', data }))
    bus.off('records-changed', changed)
    expect(changed).toHaveBeenCalledWith(expect.arrayContaining(['approvals', 'R-1']))
    expect([heard.length, showNotice.mock.calls.length]).toEqual([0, 0])
  })

  test('waits in the background and is shown shortly after the return', async () => {
    inForeground = false
    push('N-1')
    expect([heard.length, showNotice.mock.calls.length]).toEqual([0, 0])
    inForeground = true
    replayStoredNoticeOnShow()
    // The replay waits a little after the return; 900 ms is long enough for it to have happened.
    await tick(900)
    expect(showNotice).toHaveBeenCalledOnce()
  })

  test('is not shown again when a tab in the background got it later', async () => {
    push('N-1')
    inForeground = false
    // The same id arrives again while hidden. Having been shown once, it must not come back on
    // return.
    push('N-1')
    inForeground = true
    replayStoredNoticeOnShow()
    await tick(900)
    expect(showNotice).toHaveBeenCalledOnce()
  })

  test('is left to a screen on top that draws it itself, and not taken by a covered one', async () => {
    const scope = effectScope()
    let isUncovered = true
    const banner = (isTop: () => boolean) => {
      // Just enough of a page for the banner: isTop decides whether it may take the notice, and
      // the show and hide hooks do nothing.
      const page = { isTop, onShow() {}, onHide() {} } as unknown as Page
      return scope.run(() => useTopNotice(page, { open() {} }))!.notice
    }
    const [below, above] = [banner(() => false), banner(() => isUncovered)]
    push('N-1')
    await tick(900)
    expect([below.value, above.value?.title]).toEqual([null, 'N-1'])
    expect(showNotice).not.toHaveBeenCalled()

    // Now neither banner is on top, so N-2 is laid over the screen, while the covered banner keeps
    // the N-1 it had already taken.
    isUncovered = false
    replayStoredNoticeOnShow()
    push('N-2')
    await tick(900)
    expect(showNotice).toHaveBeenCalledOnce()
    expect([below.value, above.value?.title]).toEqual([null, 'N-1'])
    scope.stop()
  })

  // A user is stored, but the login screen is still on top. The notice is kept in storage rather
  // than shown there.
  test('waits for home while the stored session is being checked', () => {
    top.mockReturnValue('login')
    push('N-1')
    expect(showNotice).not.toHaveBeenCalled()
    expect(store.get('kalvio_workorders_notice')).toMatchObject({ id: 'N-1' })
  })

  // Without a user it is neither shown nor stored, so whoever signs in next doesn't find it.
  test('is dropped when nobody is signed in', () => {
    store.remove('kalvio_user')
    push('N-1')
    expect([heard, store.get('kalvio_workorders_notice')]).toEqual([[], undefined])
  })
})
