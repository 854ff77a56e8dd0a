/*
 * Mounts the header against a stubbed count of unread notifications and drives it through bus
 * events, clicks and faked timers. The count, the choice of a tenant and the refresh button are
 * tried in turn. Store and bus outlive a test, so each begins by resetting them, and has to call
 * `open` before it touches `header`.
 */
import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { effectScope } from 'vue'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import { useUnsaved } from '@/composables/asking/unsaved'
import * as bus from '@/platform/bus'
import * as store from '@/platform/storage/store'
import { ensureTexts, initLocale } from '@/utils/i18n'
import PageHeader from './PageHeader.vue'

/**
 * Vitest lifts `vi.mock` above the imports; a plain const would not be initialised yet when the
 * factory reads it.
 */
const getUnreadNotificationCount = vi.hoisted(() => vi.fn())
vi.mock('@/utils/api', () => ({ getUnreadNotificationCount }))

const east = { tenant_id: 'T-1', tenant_name: 'East', tenant_code: 'e' }
const port = { tenant_id: 'T-2', tenant_name: 'Port', tenant_code: 'p' }
let header: VueWrapper

beforeAll(async () => {
  store.set('kalvio_language', 'zh-CN')
  await initLocale()
  await ensureTexts()
})
beforeEach(() => {
  // Nobody is signed in, and nothing was counted.
  store.remove('kalvio_token')
  // Has to be told between removing the old token and setting the new one, or the header's count
  // would not see a signed-out moment.
  bus.emit('ws-auth-changed')
  store.set('kalvio_token', 'token')
  store.set('kalvio_tenant_id', 'T-1')
  store.set('kalvio_accessible_tenants', JSON.stringify([east, port]))
  store.remove('kalvio_tenant_refresh_version')
  // The reset also drops one-time answers that an earlier test left unused.
  getUnreadNotificationCount.mockReset().mockResolvedValue({ count: 99 })
})
afterEach(() => {
  header.unmount()
  vi.useRealTimers()
})

const open = () => {
  header = mount(PageHeader, { props: { showRefresh: true }, attachTo: document.body })
  return flushPromises()
}
const badge = () => header.find('.bell .badge').text()

it('counts what is unread, asking again every half a minute', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  await open()
  // The header is drawn first.
  await vi.waitFor(() => expect(badge()).toBe('99'))
  // A negative number is added as news: 99 and one more make 100, shown as 99+. Others, like the 5
  // below, replace the count.
  bus.emit('notification-count-changed', -1)
  await flushPromises()
  expect(badge()).toBe('99+')

  let answer = (_: unknown) => {}
  // Holds the next answer back, so that the 5 arrives while the request is still out. The late 98
  // is older news and must not overwrite it.
  getUnreadNotificationCount.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  vi.advanceTimersByTime(30_000)
  bus.emit('notification-count-changed', 5)
  answer({ count: 98 })
  await flushPromises()
  expect(badge()).toBe('5')

  // Some servers write an empty text for none.
  getUnreadNotificationCount.mockResolvedValueOnce({ count: '' })
  vi.advanceTimersByTime(30_000)
  await flushPromises()
  // The empty text has to count as 0: joined as text, two more would give 11 instead of 2.
  for (let more = 0; more < 2; more += 1) bus.emit('notification-count-changed', -1)
  await flushPromises()
  expect(badge()).toBe('2')

  // Forgets the earlier calls, so that the last expectation sees only what happens after signing
  // out.
  getUnreadNotificationCount.mockClear()
  store.remove('kalvio_token')
  bus.emit('ws-auth-changed')
  await flushPromises()
  expect(header.find('.bell .badge').exists()).toBe(false)
  expect(getUnreadNotificationCount).not.toHaveBeenCalled()
})

it('leads to another tenant, and stays in the current one', async () => {
  await open()
  const choose = async (name: string) => {
    await header.find('.tenant').trigger('click')
    await flushPromises()
    const rows = [...document.querySelectorAll<HTMLButtonElement>('.tenants button')]
    rows.find((row) => row.textContent?.includes(name))!.click()
    await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
  }
  await choose('East')
  expect(header.emitted('tenant-changed')).toBeUndefined()
  expect(store.get('kalvio_tenant_refresh_version')).toBeUndefined()
  // A form that is half filled in waits below.
  const form = effectScope()
  form.run(() => useUnsaved(() => true))
  // Not awaited yet: the question has to be answered while the choice is still under way. False
  // keeps the user in T-1.
  const choosing = choose('Port')
  await vi.waitFor(() => expect(openQuestion.value).not.toBeNull())
  void openQuestion.value!.answer(false)
  await choosing
  expect(store.get('kalvio_tenant_id')).toBe('T-1')
  // Ends the scope and with it the unsaved form, so the same choice now goes through unasked.
  form.stop()
  await choose('Port')
  expect(header.emitted('tenant-changed')).toEqual([[port]])
  expect(store.get('kalvio_tenant_id')).toBe('T-2')
  expect(store.get('kalvio_tenant_refresh_version')).toBeTypeOf('number')
  expect(header.find('.tenant').text()).toBe('Port')
})

it('refreshes once for two quick taps', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await open()
  const tap = () => header.find('.refresh').trigger('click')
  await tap()
  vi.advanceTimersByTime(300)
  await tap()
  // Taps fall at 0, 300 and 900 ms: the second is swallowed, the third counts again.
  vi.advanceTimersByTime(600)
  await tap()
  expect(header.emitted('refresh')).toHaveLength(2)
})
