/*
 * Plays signing in from the typed name to the home screen, with the network request and openHome
 * replaced by mocks. open() joins form, tenants, server settings and sign-in as one screen,
 * beforeEach clears the stored session and lays out the usual answers, and each test alters what
 * it needs. Time is moved by hand, because the lookup of tenants waits until the typing rests. The
 * tests judge by what was sent, what is stored and what the user is told.
 */
import { effectScope, reactive, type EffectScope } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import * as store from '@/platform/storage/store'
import { shownToast } from '@/platform/messages/toast'
import { openHome } from '@/entry/deep-link'
import { initLocale } from '@/utils/i18n'
import { outcomeOf, useServerSettings } from './server-settings'
import { MobileAuth } from '@/utils/mobile-auth'
import { MobileTenant } from '@/utils/mobile-tenant'
import { OfflineStorage } from '@/utils/offline-storage'
import { newForm, useSignIn } from './sign-in'
import { preselect, useTenants } from './tenants'

interface Sent {
  url: string
  headers?: Record<string, string>
  body?: string
}
/**
 * Hoisted because vi.mock is moved above the imports, and its factory needs this function by then.
 */
const request = vi.hoisted(() => vi.fn())
vi.mock('@/platform/network/http', () => ({ request }))
vi.mock('@/entry/deep-link', () => ({ openHome: vi.fn() }))

const east = { tenant_id: 'T-1', tenant_name: 'East', tenant_code: 'e' }
const port = { tenant_id: 'T-2', tenant_name: 'Port', tenant_code: 'p' }
const user = { user_id: 'U-1', username: 'wang', permissions: ['a'] }

/** What the server answers, by the end of the address. */
let answers: Record<string, { status: number; body: unknown }>
/**
 * Compares only the end of the address, so a request is found whichever server it went to.
 */
const sentTo = (end: string): Sent[] =>
  request.mock.calls.map(([sent]) => sent as Sent).filter(({ url }) => url.endsWith(end))

let scope: EffectScope
/**
 * All parts share one reactive form, and saving a server address resets the tenants. Running in
 * the scope lets afterEach stop the watchers, so that no form reacts in a later test.
 */
function open() {
  const form = reactive({ username: '', password: '', rememberMe: false })
  return scope.run(() => {
    const tenants = useTenants(form)
    const settings = useServerSettings(tenants.resetTenantState)
    return { form, tenants, settings, ...useSignIn(form, tenants, settings) }
  })!
}

beforeEach(async () => {
  // The database in memory works with the others.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.mocked(openHome).mockClear()
  answers = {
    'verify-credentials': {
      status: 200,
      body: { accessible_tenants: [east, port], default_tenant_id: 'T-2' },
    },
    login: { status: 200, body: { access_token: 'new', user } },
  }
  // The last part of the address picks the answer: .../auth/login takes answers.login. An address
  // without an entry gets an empty 200.
  request.mockReset().mockImplementation(async ({ url }: Sent) => {
    return answers[url.split('/').at(-1)!] ?? { status: 200, body: {} }
  })
  store.remove('kalvio_token', 'kalvio_user', 'kalvio_permissions')
  store.remove('kalvio_last_tenant_id', 'kalvio_tenant_id')
  shownToast.value = null
  // The expected texts are Chinese, so the language must be stored before initLocale runs.
  store.set('kalvio_language', 'zh-CN')
  await initLocale()
  scope = effectScope()
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

describe('the tenants that the credentials open', () => {
  // The tenant last used wins if the credentials still open it, then the one that the server
  // names, then the first of the list. With neither to be found, East is left.
  it.each([
    ['T-2', 'T-1', port],
    ['gone', 'T-2', east],
    [undefined, 'T-2', port],
    [undefined, 'gone', east],
  ])('last used %s, named by the server %s', (last, named, expected) => {
    expect(preselect([east, port], last, { default_tenant_id: named })).toBe(expected)
  })

  it('are asked for when the typing rests, and never shown for other credentials', async () => {
    const { form, tenants } = open()
    form.username = 'wang'
    form.password = 'secre'
    await vi.advanceTimersByTimeAsync(700)
    // Typing again starts the wait anew: 1400 ms after the first password nothing has been sent,
    // and the 100 ms further down complete the 800 ms of rest.
    form.password = 'secret'
    await vi.advanceTimersByTimeAsync(700)
    expect(request).not.toHaveBeenCalled()
    // Keeps the resolver at hand, so that the answer can be given after the name has changed.
    let reply = (_: unknown) => {}
    request.mockReturnValueOnce(new Promise((resolve) => (reply = resolve)))
    await vi.advanceTimersByTimeAsync(100)
    expect(tenants.verifying.value).toBe(true)
    form.username = 'li'
    // This answer belongs to 'wang', while the form already says 'li'. It must end the waiting
    // without filling the list.
    reply(answers['verify-credentials'])
    await vi.advanceTimersByTimeAsync(1)
    expect([tenants.verifying.value, tenants.tenantList.value]).toEqual([false, []])
    // Now the typing of 'li' has rested too. The held answer was for one request only, so this one
    // gets the usual reply.
    await vi.advanceTimersByTimeAsync(800)
    expect(tenants.tenantList.value).toEqual([east, port])
  })

  it('are asked for again only on demand once the server has refused: some lock the account after a few tries', async () => {
    answers['verify-credentials'] = { status: 401, body: {} }
    const { form, tenants } = open()
    Object.assign(form, { username: 'wang', password: 'wrong' })
    await vi.advanceTimersByTimeAsync(800)
    // The field is left, then the tab.
    tenants.verifyUnasked()
    tenants.debouncedVerify()
    await vi.advanceTimersByTimeAsync(800)
    expect(sentTo('verify-credentials')).toHaveLength(1)
    // This is the demand: a sign-in needs the answer, so the same refused credentials are sent
    // once more.
    await tenants.untilVerified()
    expect(sentTo('verify-credentials')).toHaveLength(2)
    // Another password makes other credentials, so the refusal no longer holds the lookup back.
    form.password = 'right'
    await vi.advanceTimersByTimeAsync(800)
    expect(sentTo('verify-credentials')).toHaveLength(3)
  })
})

describe('signing in', () => {
  const submit = async (screen: ReturnType<typeof open>, username = 'wang') => {
    screen.form.username = username
    screen.form.password = 'secret '
    // Awaited only after the timers have moved, since a step that waits for a timeout would never
    // end otherwise. 600 ms is less than the 800 ms of rest, so the lookup comes from the sign-in
    // and not from the typing.
    const done = screen.handleLogin()
    await vi.advanceTimersByTimeAsync(600)
    await done
  }

  it('checks the name as typed, sends it trimmed to the chosen tenant and goes home', async () => {
    const forget = vi.spyOn(OfflineStorage, 'cleanExpiredCache')
    await submit(open(), ' wang ')
    // One lookup only, with the blanks still around the name. The password keeps its blank in both
    // requests.
    expect(sentTo('verify-credentials').map(({ body }) => JSON.parse(body!))).toEqual([
      { username: ' wang ', password: 'secret ' },
    ])
    const [login] = sentTo('login')
    expect(JSON.parse(login!.body!)).toEqual({ username: 'wang', password: 'secret ' })
    // Nobody chose a tenant here, so the server's default, T-2, is the one signed in to.
    expect(login!.headers).toEqual({ 'Content-Type': 'application/json', 'X-Tenant-ID': 'T-2' })
    expect(store.get('kalvio_token')).toBe('new')
    expect(store.get('kalvio_last_tenant_id')).toBe('T-2')
    expect(openHome).toHaveBeenCalledOnce()
    // What others have read on a shared phone goes in the end.
    await vi.waitFor(() => expect(forget).toHaveBeenCalledOnce())
  })

  it('offers the tenant in which the session ended, and after a sign-out that of the last sign-in', async () => {
    // Opens a new form each time, so the offer rests on what is stored and what the server
    // answers, not on an earlier choice in the form.
    const offered = async () => {
      const { form, tenants } = open()
      Object.assign(form, { username: 'wang', password: 'secret' })
      await tenants.untilVerified()
      return tenants.selectedTenant.value
    }
    await submit(open())
    await MobileTenant.switchTenant('T-1')
    // A 401 to an ordinary request ends the session and removes the token, but the tenant in force
    // stays stored. That is why T-1 is offered next.
    answers.orders = { status: 401, body: {} }
    await expect(MobileAuth.get('/orders')).rejects.toThrow()
    expect(store.get('kalvio_token')).toBeUndefined()
    expect(await offered()).toEqual(east)
    // Without a tenant in force, the one kept at the last sign-in counts, which is T-2.
    MobileTenant.clear()
    expect(await offered()).toEqual(port)
  })

  it('waits for the tenants that are being looked up, and signs nobody in whose name is changed meanwhile', async () => {
    const screen = open()
    // Each lookup stays open until its function is called, so the test decides when the answers
    // arrive.
    const answer: ((reply: unknown) => void)[] = []
    request.mockImplementation(async ({ url }: Sent) =>
      url.endsWith('verify-credentials') ? new Promise((resolve) => answer.push(resolve)) : answers.login,
    )
    Object.assign(screen.form, { username: 'wang', password: 'secret' })
    await vi.advanceTimersByTimeAsync(800)
    void screen.handleLogin()
    // Five seconds without an answer: the sign-in is still waiting and has told the user nothing.
    await vi.advanceTimersByTimeAsync(5000)
    expect([screen.loading.value, shownToast.value]).toEqual([true, null])
    // The waiting sign-in was meant for 'wang', so it ends without a message. The 800 ms that
    // follow also start the lookup for 'li'.
    screen.form.username = 'li'
    await vi.advanceTimersByTimeAsync(800)
    expect([screen.loading.value, shownToast.value]).toEqual([false, null])

    void screen.handleLogin()
    // Answers every open lookup, the outdated one for 'wang' included. Still only 'li' is sent,
    // and home opens once.
    answer.forEach((give) => give(answers['verify-credentials']))
    await vi.advanceTimersByTimeAsync(600)
    expect(sentTo('login').map(({ body }) => JSON.parse(body!).username)).toEqual(['li'])
    expect(openHome).toHaveBeenCalledOnce()
  })

  // In the last row the empty permissions make signIn ask the server about its new token. The 401
  // from 'me' signs out again, which counts as a failed sign-in.
  it.each([
    ['a wrong password', { 'verify-credentials': { status: 401, body: {} } }, '用户名或密码错误'],
    ['words of the server', { login: { status: 423, body: { detail: '账号已锁定' } } }, '账号已锁定'],
    ['a refusal without words', { login: { status: 500, body: '' } }, '登录失败'],
    ['no token', { login: { status: 200, body: { user } } }, '登录失败，请检查网络连接'],
    [
      'a token that the server itself refuses',
      {
        login: { status: 200, body: { access_token: 'new', user: { ...user, permissions: [] } } },
        me: { status: 401, body: {} },
      },
      '登录失败，请检查网络连接',
    ],
  ])('says so once after %s', async (_, replies, text) => {
    Object.assign(answers, replies)
    const screen = open()
    await submit(screen)
    // A problem may be told in a toast or beside the tenants. Exactly one text may be left, so
    // telling it in both places fails as well.
    const told = [shownToast.value?.text, screen.tenants.problem.value?.text]
    expect(told.filter(Boolean)).toEqual([text])
    expect(store.get('kalvio_token')).toBeUndefined()
    expect(openHome).not.toHaveBeenCalled()
  })

  it('says so on a full phone, and leaves nobody signed in', async () => {
    // Every key counts as kept except the user, so setToken succeeds and setUser fails. signIn
    // must then log out rather than leave half a session.
    vi.spyOn(store, 'set').mockImplementation((key) => key !== 'kalvio_user')
    await submit(open())
    expect(shownToast.value?.text).toMatch('手机存储空间已满')
    expect(store.get('kalvio_token')).toBeUndefined()
    expect(openHome).not.toHaveBeenCalled()
  })

  it('remembers the name after the sign-out, as long as it is wanted', async () => {
    const screen = open()
    screen.form.rememberMe = true
    await submit(screen)
    MobileAuth.logout()
    // The name comes back from the store, while the password is empty because it is never kept.
    expect(newForm()).toEqual({ username: 'wang', password: '', rememberMe: true })
    screen.form.rememberMe = false
    // Signing in with the box cleared is what removes the stored name; clearing it alone changes
    // nothing in the store.
    await submit(screen)
    expect(newForm().username).toBe('')
  })

  it('says so when home does not open, and signs out again', async () => {
    // The session itself has begun by now, with its token stored. Only opening home fails, so the
    // token has to be taken back.
    vi.mocked(openHome).mockRejectedValueOnce(new Error('no network'))
    await submit(open())
    expect(shownToast.value?.text).toBe('登录失败，请检查网络连接')
    expect(store.get('kalvio_token')).toBeUndefined()
  })
})

describe('the server address', () => {
  it.each([
    [200, true],
    [403, true],
    [404, false],
    [500, false],
  ])('answers %i', (status, ok) => {
    expect(outcomeOf(status).ok).toBe(ok)
  })

  it('changes after the sign-out: the old token never reaches the new server', async () => {
    store.set('api_base_url', 'http://old:8000')
    store.set('kalvio_token', 'old token')
    store.setAll({ kalvio_last_tenant_id: 'T-1', kalvio_tenant_id: 'T-1' })
    const { settings } = open()
    settings.address.value = 'new.example/path'
    await settings.saveServerAddress()
    // The sign-out went to the old address, which proves that it was sent before the new one came
    // into force.
    expect(sentTo('logout').map(({ url }) => url)).toEqual(['http://old:8000/api/v1/auth/logout'])
    expect(store.get('api_base_url')).toBe('http://new.example')
    const left = ['kalvio_token', 'kalvio_last_tenant_id', 'kalvio_tenant_id'] as const
    expect(left.map((key) => store.get(key))).toEqual([undefined, undefined, undefined])
    // beforeEach doesn't remove this key, so it would carry over into other tests.
    store.remove('api_base_url')
  })
})
