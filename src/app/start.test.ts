/*
 * Runs startApp against a mocked lifecycle, network and page stack, while the code for session,
 * links, tenant and rights is the real one. The mocks share `device`: the app leaves its listeners
 * there for the tests to call, and replaceAll writes the top screen to it. The clock is faked, so
 * a test must advance it past the app's delays before it looks.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as bus from '@/platform/bus'
import * as http from '@/platform/network/http'
import * as pages from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import { deepLinkTarget, openHome } from '@/entry/deep-link'
import { resumeSession } from '@/entry/session-start'
import { MobileTenant } from '@/utils/mobile-tenant'
import { can } from '@/utils/permissions'
import { startApp } from './start'

const device = vi.hoisted(() => ({ launchedWith: '', open: (_link: string) => {}, show() {}, top: 'login' }))

vi.mock('@/platform/screens/lifecycle', () => ({
  // Makes startApp call show() itself, so a later device.show() is a return to the foreground.
  inForeground: () => true,
  // launch() notes this argument before show() reads it again, so takeNewLink finds it unchanged
  // and does not take it twice.
  launchArgument: () => device.launchedWith,
  forgetLaunchArgument: () => {},
  onLaunchArgument: (listener: (link: string) => void) => (device.open = listener),
  onShow: (listener: () => void) => (device.show = listener),
  onHide: () => {},
}))
vi.mock('@/platform/network/http', () => ({ request: vi.fn() }))
vi.mock('@/platform/network/socket', () => ({ socket: () => ({ send() {}, close() {} }) }))
vi.mock('@/platform/screens/pages', async (original) => ({
  ...(await original<object>()),
  top: () => device.top,
  replaceAll: vi.fn(async (name: string) => void (device.top = name)),
  push: vi.fn(async () => {}),
}))

const opened = () => vi.mocked(pages.push).mock.calls.map(([name, query]) => [name, query])
const link = (id: string) => `kalvio://approval?id=${id}`

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  device.top = 'login'
  device.launchedWith = link('AP-1')
  vi.mocked(http.request).mockResolvedValue({ status: 200, headers: {}, body: { user_id: 'U-1' } })
  store.set('kalvio_token', 'T')
  store.set('kalvio_user', JSON.stringify({ user_id: 'U-1' }))
})

test('a session that is still good leads home once, and a link opens there', async () => {
  startApp()
  // The sign-in screen asks as well, and a link that comes meanwhile takes the place of the first.
  void resumeSession()
  // Replaces AP-1 as the target while home has not opened yet; that is why AP-1 is missing from
  // the list below.
  device.open(link('AP-2'))
  await vi.advanceTimersByTimeAsync(700)
  expect(pages.replaceAll).toHaveBeenCalledExactlyOnceWith('index')
  expect(opened()).toEqual([])
  await vi.advanceTimersByTimeAsync(100)
  device.open(link('AP-3'))
  // Equals lastLaunchArgs by now and is dropped: two arrivals, one opened screen.
  device.open(link('AP-3'))
  await vi.advanceTimersByTimeAsync(5000)
  expect(opened()).toEqual([
    ['approval-detail', { id: 'AP-2' }],
    ['approval-detail', { id: 'AP-3' }],
  ])
})

/**
 * Any status, even 503, is a reply that resolves; a missing network rejects, and silence never
 * settles, so the app must stop waiting by itself.
 */
const answer = (status: number) => async () => ({ status, headers: {}, body: {} })
const silence = () => new Promise<never>(() => {})
const noNetwork = () => Promise.reject(new Error('no network'))

test.each([
  ['no network', noNetwork],
  ['a server that is down', answer(503)],
  ['no reply', silence],
])('with %s the stored user goes on, and is checked when the network is back', async (_, ask) => {
  vi.mocked(http.request).mockImplementation(ask)
  startApp()
  await vi.advanceTimersByTimeAsync(3000)
  expect(pages.replaceAll).toHaveBeenCalledExactlyOnceWith('index')
  expect(store.get('kalvio_token')).toBe('T')
  if (ask === silence) return

  vi.mocked(http.request).mockImplementation(answer(401))
  // Reaches the listener given to system.onNetwork, which checks the session again; this time the
  // 401 counts, and the token goes.
  dispatchEvent(new Event('online'))
  await vi.advanceTimersByTimeAsync(100)
  expect(pages.replaceAll).toHaveBeenLastCalledWith('login')
  expect(store.get('kalvio_token')).toBeUndefined()
})

test.each([401, 403])('a %i ends the session with its notices, and a link waits', async (status) => {
  // U-1 is still the stored user, so startApp leaves this notice alone; it is the refusal that
  // removes it.
  store.set('kalvio_workorders_notice', { title: 'for U-1' })
  vi.mocked(http.request).mockImplementation(answer(status))
  startApp()
  await vi.advanceTimersByTimeAsync(5000)
  expect([store.get('kalvio_token'), store.get('kalvio_workorders_notice')]).toEqual([undefined, undefined])
  // The sign-in screen is on top already, so nothing has to be opened; the link stays in
  // deepLinkTarget until home opens after a new sign-in.
  expect(pages.replaceAll).not.toHaveBeenCalled()
  expect(deepLinkTarget.value?.businessId).toBe('AP-1')

  store.set('kalvio_token', 'T2')
  await openHome()
  await vi.advanceTimersByTimeAsync(800)
  expect(opened()).toEqual([['approval-detail', { id: 'AP-1' }]])
})

test.each([401, 403])('a late %i leads from home to the sign-in screen', async (status) => {
  store.set('kalvio_token', `stored before the ${status}`)
  // Only the question about the user is slow. At 3000 ms home stands with the stored user; the
  // refusal comes at 4000 ms, and at 5000 ms the sign-in screen is back.
  vi.mocked(http.request).mockImplementation(async ({ url }) => {
    if (!url.endsWith('/me')) return answer(200)()
    await new Promise((resolve) => setTimeout(resolve, 4000))
    return answer(status)()
  })
  startApp()
  await vi.advanceTimersByTimeAsync(3000)
  expect(device.top).toBe('index')
  await vi.advanceTimersByTimeAsync(2000)
  expect(device.top).toBe('login')
})

test('a session that ends while home opens leaves nobody waiting at the sign-in screen', async () => {
  // The first replaceAll, the one to home, loses the token instead of changing the top screen. The
  // override holds for one call, so the way back to the sign-in screen runs as usual.
  vi.mocked(pages.replaceAll).mockImplementationOnce(async () => store.remove('kalvio_token'))
  // The screen that opens again asks the same, and shows its form only when the answer is no.
  const isHome = resumeSession()
  await vi.advanceTimersByTimeAsync(100)
  expect(pages.replaceAll).toHaveBeenLastCalledWith('login')
  expect(await isHome).toBe(false)
})

test('rights are read again for another tenant and after ten minutes; who refuses them ends nothing', async () => {
  let permissions = ['quotation:view']
  const me = vi.fn(async () => ({
    status: 200,
    headers: {},
    body: { user_id: 'U-1', permissions } as object,
  }))
  vi.mocked(http.request).mockImplementation(({ url }) => (url.endsWith('/me') ? me() : answer(200)()))
  // The apps of the tests above hear of it, too.
  bus.off('tenant-switched')
  startApp()
  await vi.advanceTimersByTimeAsync(1000)
  const restarted = vi.fn()
  const stop = bus.on('ws-auth-changed', restarted)
  // Gives the answers time to arrive, then returns the right as it stands and how often the user
  // was asked for so far.
  const mayNow = async () => {
    await vi.advanceTimersByTimeAsync(100)
    return [can('quotation:view'), me.mock.calls.length]
  }
  permissions = []
  device.show()
  // The server would already refuse the right, but the last answer is too fresh to ask again:
  // still one request.
  expect(await mayNow()).toEqual([true, 1])
  // Moves only the date by ten minutes and fires no timers, so it is show() that asks.
  vi.setSystemTime(Date.now() + 600_000)
  device.show()
  expect(await mayNow()).toEqual([false, 2])
  permissions = ['quotation:view']
  await MobileTenant.switchTenant('T-2')
  expect(await mayNow()).toEqual([true, 3])
  // The fourth question is refused: the rights of the third answer stay, and so do home and the
  // token.
  me.mockImplementation(answer(403))
  await MobileTenant.switchTenant('T-3')
  expect(await mayNow()).toEqual([true, 4])
  // It would take what came meanwhile for known.
  expect(restarted).not.toHaveBeenCalled()
  expect([device.top, store.get('kalvio_token')]).toEqual(['index', 'T'])
  stop()
})
