/*
 * Checks requests, transfers, endpoints and the session from their public calls down to the
 * platform's network module, which is mocked. A case sets the answer, makes the call, and then
 * looks at what was sent, what the caller got and what is left in the store. Token, user and the
 * fake clock are set anew before each case, since signing out and the heartbeat change them. The
 * screens are mocked only as far as needed to see that the sign-in screen is opened.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { PlatformError } from '@/types'
import * as http from '@/platform/network/http'
import { showNotice, shownNotice } from '@/platform/messages/notice'
import * as pages from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import * as api from '../api'
import { MobileAuth } from '../mobile-auth'

// Vitest lifts these mocks above the imports, so the modules under test get them from their first
// load.
vi.mock('@/platform/network/http', () => ({ request: vi.fn(), upload: vi.fn(), download: vi.fn() }))
// The other exports stay real. The top screen is 'index', so a sign-out starts from a screen other
// than the sign-in one.
vi.mock('@/platform/screens/pages', async (original) => ({
  ...(await original<object>()),
  top: vi.fn(() => 'index'),
  replaceAll: vi.fn(async () => {}),
}))

const request = vi.mocked(http.request)
/**
 * `as never` lets this short answer pass for the type of any reply.
 */
const answer = (status: number, body: unknown = null) => ({ status, body, headers: {} }) as never
/**
 * Gives the options of the latest request only, and throws when none was sent.
 */
const sent = () => request.mock.lastCall![0]

// Clearing forgets the calls but not the answers set earlier, so a case that needs a certain
// answer sets its own. With no tenant stored, the default one is expected in the headers.
beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  store.remove('kalvio_tenant_id')
  store.set('kalvio_token', 'secret')
  store.set('kalvio_user', '{"user_id":"U1"}')
})

// Frees the way to the sign-in screen that the case took.
afterEach(() => void vi.runOnlyPendingTimers())

describe('apiRequest', () => {
  it('sends the session, whatever the caller says', async () => {
    request.mockResolvedValue(answer(200, { ok: 1 }))
    // Lower case on purpose: the forged name must lose to `Authorization` although it is written
    // differently.
    const header = { 'X-Tenant-ID': 'other', authorization: 'forged' }
    expect(await api.apiRequest('/a', { method: 'POST', data: { b: 1 }, header })).toEqual({ ok: 1 })
    expect(sent()).toMatchObject({ url: api.buildApiUrl('/a'), method: 'POST', body: '{"b":1}' })
    // Compares the headers as a whole, so a forged one left beside the real one would fail.
    expect(sent().headers).toEqual({
      'Content-Type': 'application/json',
      Authorization: 'Bearer secret',
      'X-Tenant-ID': 'TENANT-DEFAULT',
    })
  })

  it('tells another host nothing, and signs nobody out for it', async () => {
    // For a host other than the own server the 401 goes to the caller with its own message; the
    // session isn't touched.
    request.mockResolvedValue(answer(401, { message: 'who?' }))
    await expect(api.apiRequest('https://other.example/a')).rejects.toMatchObject({
      status: 401,
      message: 'who?',
    })
    // Neither token nor tenant may be among them.
    expect(sent().headers).toEqual({ 'Content-Type': 'application/json' })
    expect(store.get('kalvio_token')).toBe('secret')
  })

  // An object in `detail` yields its `message`. In a list, each entry is led by the last text of
  // its `loc`, here 'title', while a bare text stands alone. An empty list or a plain text body
  // has no words to offer, so the status is named instead.
  it.each([
    [500, { detail: 'inventory.insufficient' }, 'inventory.insufficient'],
    [409, { detail: { message: 'in use', references: [] } }, 'in use'],
    [422, { detail: [{ loc: ['body', 'title'], msg: 'too long' }, 'no day'] }, 'title: too long\nno day'],
    [422, { detail: [] }, 'HTTP 422'],
    [502, 'Bad gateway', 'HTTP 502'],
  ])('rejects %i with the words of the server', async (status, body, message) => {
    request.mockResolvedValue(answer(status, body))
    await expect(api.apiRequest('/a')).rejects.toMatchObject({ status, message, detail: body })
  })

  it('rejects without a status when no reply came', async () => {
    // The failure's own message becomes that of the rejection, and the failure itself stays
    // reachable as `detail`, where `kindOf` looks for it.
    const failure = new PlatformError('network', 'offline')
    request.mockRejectedValue(failure)
    await expect(api.apiRequest('/a')).rejects.toMatchObject({
      message: 'offline',
      status: undefined,
      detail: failure,
    })
  })

  it('opens the sign-in screen once for a burst of 401s', async () => {
    request.mockResolvedValue(answer(401))
    // All three are under way before the first is answered. A token that is already gone leads to
    // `end` as well, so signing out must bear being asked for again without opening a second
    // screen.
    await Promise.allSettled([1, 2, 3].map(() => api.apiRequest('/a')))
    expect(store.get('kalvio_token')).toBeUndefined()
    expect(pages.replaceAll).toHaveBeenCalledExactlyOnceWith('login')
  })

  it('leaves nothing of a notice above the sign-in screen, nor for the next user', async () => {
    showNotice({ title: 'for U1', detail: '', tag: '', action: '', type: 'success' }, () => {})
    // The notice on the screen and the stored target both belong to U1; a session that ends must
    // take both along.
    store.set('kalvio_pending_notification_target', { id: 'N1', ts: 1 })
    request.mockResolvedValue(answer(401))
    await expect(api.apiRequest('/a')).rejects.toMatchObject({ status: 401 })
    expect([shownNotice.value, store.get('kalvio_pending_notification_target')]).toEqual([null, undefined])
  })

  it('keeps the session that began after the refused request', async () => {
    // Changes the token while the request is under way. It went out with 'secret' and finds
    // 'newer' on its return, so the 401 speaks of an old session and must not end the new one.
    request.mockImplementation(async () => {
      store.set('kalvio_token', 'newer')
      return answer(401)
    })
    await expect(api.apiRequest('/a')).rejects.toMatchObject({ status: 401 })
    // Puts the old token back so that the second way starts from the same state. Otherwise it
    // would go out with 'newer', find 'newer' again and rightly sign out.
    store.set('kalvio_token', 'secret')
    await expect(MobileAuth.get('/a')).rejects.toMatchObject({ status: 401 })
    expect(store.get('kalvio_token')).toBe('newer')
    expect(pages.replaceAll).not.toHaveBeenCalled()
  })

  it('never logs token or body', async () => {
    // The spy also keeps the output quiet. Both the stored token and the password in the body are
    // searched for in everything it received.
    const lines = vi.spyOn(console, 'log').mockReturnValue()
    request.mockResolvedValue(answer(200))
    await api.apiRequest('/a', { method: 'POST', data: { password: 'hunter2' } })
    expect(JSON.stringify(lines.mock.calls)).not.toMatch(/secret|hunter2/)
  })
})

describe('transfers', () => {
  const url = 'http://localhost:8000/x.pdf'

  // The middle column prepares the first attempt's failure, the last is the number of attempts
  // expected.
  it.each([
    ['a passing status', () => vi.mocked(http.download).mockResolvedValueOnce({ status: 503, file: '' }), 2],
    [
      'a lost network',
      () => vi.mocked(http.download).mockRejectedValueOnce(new PlatformError('network', 'off')),
      2,
    ],
  ])('tries a download again after %s', async (_, fail, calls) => {
    fail()
    // Answers set for one call are used up first, so the second attempt is the one that gets this.
    vi.mocked(http.download).mockResolvedValue({ status: 200, file: 'local://1/x.pdf' })
    expect(await api.downloadWithRetry(url)).toBe('local://1/x.pdf')
    expect(http.download).toHaveBeenCalledTimes(calls)
  })

  // The three calls add up within the case: one for the 404, which isn't tried again, and two for
  // the 503.
  it('gives up on a refusal at once, and on a passing failure after the second', async () => {
    vi.mocked(http.download).mockResolvedValue({ status: 404, file: '' })
    await expect(api.downloadWithRetry(url)).rejects.toMatchObject({ status: 404 })
    expect(http.download).toHaveBeenCalledTimes(1)
    vi.mocked(http.download).mockResolvedValue({ status: 503, file: '' })
    await expect(api.downloadWithRetry(url)).rejects.toMatchObject({ status: 503 })
    expect(http.download).toHaveBeenCalledTimes(3)
  })

  // The address may come within JSON or as the bare text of the reply.
  it.each([
    ['{"data":{"file_url":"/f/1.png"}}', '/f/1.png'],
    ['/f/2.png', '/f/2.png'],
  ])('reads the address of an uploaded image from %s', async (text, address) => {
    vi.mocked(http.upload).mockResolvedValue({ status: 201, text })
    expect(await api.uploadImage('local://1/a.png')).toBe(address)
  })

  it('says why a file is refused', async () => {
    // The body is read as JSON here too, so that the words in `detail` reach the user in place of
    // a bare status.
    vi.mocked(http.upload).mockResolvedValue({ status: 413, text: '{"detail":"图片过大"}' })
    await expect(api.uploadImage('local://1/a.png')).rejects.toMatchObject({
      message: '图片过大',
      status: 413,
    })
  })

  it('takes no half reply for the address of an image', async () => {
    // Cut off in the middle of the JSON. It has neither a line break nor a `<`, so taken as plain
    // text it would pass for an address; it has to be rejected before that.
    vi.mocked(http.upload).mockResolvedValue({ status: 201, text: '{"data":{"file_url":"/f/1.pn' })
    await expect(api.uploadImage('local://1/a.png')).rejects.toThrow()
  })
})

describe('endpoints', () => {
  // Name, call and the address expected. The calls are wrapped in functions so that they run
  // inside the case, after the answer is set. An empty place asks another endpoint than a given
  // one, and a slash within an id is encoded.
  const cases: [string, () => Promise<unknown>, string][] = [
    ['groups without parameters', () => api.getHierarchyGroups(), '/api/v1/work-orders/hierarchy-groups'],
    ['an empty search', () => api.getWorkOrders({ search: '' }), '/api/v1/work-orders?search='],
    [
      'a place',
      () => api.getEquipments({ location_id: 'L/1', page: 1 }),
      '/api/v1/locations/L%2F1/equipments?page=1',
    ],
    ['no place', () => api.getEquipments({ location_id: '' }), '/api/v1/equipment'],
    ['assignees', () => api.getAssigneeOptions(), '/api/v1/work-orders/assignee-options?include_all=false'],
    [
      'inactive types',
      () => api.getEquipmentTypes({ is_active: false }),
      '/api/v1/equipment-types?is_active=false',
    ],
    [
      'notifications',
      () => api.getNotifications(),
      '/api/v1/notifications?page=1&page_size=20&exclude_category=dispatch',
    ],
    [
      'all notifications',
      () => api.getNotifications({ category: 'all', excludeCategory: '' }),
      '/api/v1/notifications?page=1&page_size=20',
    ],
    ['unread of all', () => api.getUnreadNotificationCount(''), '/api/v1/notifications/unread-count'],
  ]
  it.each(cases)('asks for %s', async (_, call, path) => {
    // The body is null, so every endpoint here must also get through an empty reply.
    request.mockResolvedValue(answer(200))
    await call()
    expect(sent().url).toBe(api.buildApiUrl(path))
  })

  // Receipts may stand in `items`, `data` or `history`. Progress without a list, or null, must
  // come out as an empty list, hence the counts 1, 0 and 0.
  it.each([
    [{ items: [{ id: 'R' }], progress: { items: [{ ordered_qty: 1 }] } }, 1],
    [{ data: [{ id: 'R' }], progress: {} }, 0],
    [{ history: [{ id: 'R' }], progress: null }, 0],
  ])('finds the receipts and their progress in %j', async (reply, lines) => {
    request.mockResolvedValue(answer(200, reply))
    const { receipts, progress } = await api.getPurchaseRequestReceipts('PR-1')
    expect([receipts, progress.length]).toEqual([[{ id: 'R' }], lines])
  })

  // The third value is the time limit in milliseconds, which only the start of work has.
  // 'constructor' shows that names every object inherits aren't taken for known words.
  it.each([
    // Somebody stands in front of the machine and wants to begin.
    ['IN_PROGRESS', 'in-progress', 8000],
    ['已完成', 'completed'],
    ['', 'pending'],
    ['RATED', 'RATED'],
    ['constructor', 'constructor'],
  ])('sends the status %j as %j', async (status, canonical, timeout = undefined) => {
    request.mockResolvedValue(answer(200))
    await api.updateWorkOrderStatus('WO-1', status)
    expect(sent()).toMatchObject({
      url: api.buildApiUrl(`/api/v1/work-orders/WO-1/status?status=${canonical}`),
      body: JSON.stringify({ status: canonical }),
      timeout,
    })
  })

  it('rejects, and sends nothing, without an id', async () => {
    // Both must reject and not throw at once: a throw while the argument is evaluated would end
    // the case before `rejects` sees a promise.
    await expect(api.getWorkOrder('')).rejects.toThrow()
    await expect(api.submitOcrCorrection('', 'x')).rejects.toThrow('logId不能为空')
    expect(request).not.toHaveBeenCalled()
  })
})

describe('session', () => {
  it('checks rights', () => {
    store.set('kalvio_permissions', '["b"]')
    // Taken off its object, so it has to work without `this`. Nothing asked for is granted; of a
    // list one right is enough, unless the second argument demands all of them.
    const has = MobileAuth.hasPermission
    expect([has(''), has(), has('b'), has('a'), has(['a', 'b']), has(['a', 'b'], true)]).toEqual([
      true,
      true,
      true,
      false,
      true,
      false,
    ])
    // With an empty list "one of them" can't be met, while "all of them" holds. A value that is
    // neither text nor list is denied.
    expect([has([]), has([], true), has(7 as never)]).toEqual([false, true, false])
  })

  it('takes over what the server says of the user', async () => {
    // U2 replaces the stored U1, and the rights in the same reply are stored too.
    request.mockResolvedValue(answer(200, { user_id: 'U2', permissions: ['x'] }))
    expect(await MobileAuth.validateToken()).toBe(true)
    expect(MobileAuth.getUser()).toMatchObject({ user_id: 'U2' })
    expect(MobileAuth.getPermissions()).toEqual(['x'])
    store.remove('kalvio_token')
    expect(await MobileAuth.validateToken()).toBe(false)
    // Still one: without a token the answer is false and no request goes out.
    expect(request).toHaveBeenCalledTimes(1)
  })

  it('signs out completely on a 401 of its own', async () => {
    request.mockResolvedValue(answer(401))
    // The parameter joins the query that is already there with `&`, and its value is encoded as
    // %26.
    await expect(MobileAuth.get('/a?b=1', { c: '&' })).rejects.toMatchObject({ status: 401 })
    // The exact list matters: the logout gets the same 401 and must not set off another sign-out.
    expect(request.mock.calls.map(([options]) => options.url)).toEqual([
      api.buildApiUrl('/a?b=1&c=%26'),
      api.buildApiUrl('/api/v1/auth/logout'),
    ])
    expect(MobileAuth.getUser()).toBeNull()
    expect(pages.replaceAll).toHaveBeenCalledWith('login')
  })

  it('beats after 3 s and then every 2 minutes, and changes nothing by it', async () => {
    request.mockResolvedValue(answer(401))
    MobileAuth.startSessionHeartbeat()
    // A second start must not add a second timer, or two requests would be counted after 3 s.
    MobileAuth.startSessionHeartbeat()
    await vi.advanceTimersByTimeAsync(3000)
    expect(request).toHaveBeenCalledTimes(1)
    await vi.advanceTimersByTimeAsync(120_000)
    expect(request).toHaveBeenCalledTimes(2)
    // The beats were answered with 401, yet the token is still there.
    expect(MobileAuth.getToken()).toBe('secret')
    MobileAuth.logout()
    await vi.advanceTimersByTimeAsync(240_000)
    // The third is the logout's own request. A heartbeat still running would have added two more
    // in these four minutes.
    expect(request).toHaveBeenCalledTimes(3)
  })
})
