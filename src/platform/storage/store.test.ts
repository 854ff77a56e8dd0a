/*
 * Checks the store of small values against a `localStorage` whose space is set by `room`. The
 * store writes through the replaced `setItem` and so meets the limit, while direct calls on
 * `localStorage` leave the store unaware, as writes of another tab do.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import * as store from './store'

let room: number
const { setItem } = localStorage
vi.spyOn(localStorage, 'setItem').mockImplementation((key, text) => {
  const others = Object.entries({ ...localStorage }).filter(([name]) => name !== key)
  // The old text of the key being written doesn't count, since the new one takes its place.
  const size = others.reduce((sum, [, value]) => sum + String(value).length, text.length)
  if (size > room) throw new DOMException('full', 'QuotaExceededError')
  setItem(key, text)
})

beforeEach(() => {
  localStorage.clear()
  room = Infinity
  vi.spyOn(console, 'error').mockReturnValue()
})

it('gives back the kind that was put in, as a copy', () => {
  const stats = { total: 1, pending: 2, completed: 3 }
  store.set('kalvio_remember', 'true')
  store.set('kalvio_home_refresh_version', 5)
  store.set('user_work_stats', stats)
  stats.total = 9
  expect(store.get('kalvio_remember')).toBe('true')
  expect(store.get('kalvio_home_refresh_version')).toBe(5)
  expect(store.get('user_work_stats')).toEqual({ total: 1, pending: 2, completed: 3 })
  localStorage.setItem('kalvio_token', 'no json')
  expect(store.get('kalvio_token')).toBeUndefined()
})

it('stores what belongs together whole or not at all, and removes on a full device too', () => {
  store.setAll({ kalvio_tenant_id: 'T1', kalvio_tenant_name: 'One' })
  // With their quotes, T1 and One take 4 + 5. T2 fits, at 9 of 20, but the long name needs 4 + 29,
  // so T2 has to be taken back.
  room = 20
  expect(store.setAll({ kalvio_tenant_id: 'T2', kalvio_tenant_name: 'A name that is far too long' })).toBe(
    false,
  )
  expect([store.get('kalvio_tenant_id'), store.get('kalvio_tenant_name')]).toEqual(['T1', 'One'])
  store.remove('kalvio_tenant_id', 'kalvio_tenant_name')
  expect(localStorage).toHaveLength(0)
})

it('tells what another tab wrote, once, also after a sleep', () => {
  vi.useFakeTimers()
  store.set('kalvio_user', '{"id":"1"}')
  const heard = vi.fn()
  const stop = store.onChange('kalvio_user', heard)
  store.set('kalvio_user', '{"id":"2"}')
  const tell = () => {
    dispatchEvent(new Event('storage'))
    vi.runAllTimers()
  }
  tell()
  expect(heard).not.toHaveBeenCalled()
  // This goes past the store's own `write`, so `catchUp` sees a difference and tells it; the event
  // after that finds the text already noted.
  localStorage.removeItem('kalvio_user')
  store.catchUp()
  tell()
  expect(heard.mock.calls).toEqual([['{"id":"2"}']])
  localStorage.setItem('kalvio_user', '"{}"')
  tell()
  expect(heard).toHaveBeenCalledTimes(2)
  stop()
  vi.useRealTimers()
})
