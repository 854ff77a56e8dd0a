/*
 * Catches the listeners that followOtherTabs hands to the store, by key, and calls them as if
 * another tab had written. The outcome is read from a replaced replaceAll and from the bus, so no
 * screen really opens.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import * as bus from '@/platform/bus'
import * as pages from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import { followOtherTabs } from './other-tabs'

vi.mock('@/platform/screens/pages', async (original) => ({
  ...(await original<object>()),
  replaceAll: vi.fn(async () => {}),
}))

type Listener = (before?: unknown) => void
const listeners: Record<string, Listener> = {}

beforeEach(() => {
  vi.spyOn(store, 'onChange').mockImplementation((key, listener) => {
    listeners[key] = listener as Listener
    return () => {}
  })
  followOtherTabs()
})

it.each([
  ['another user', '{"id":"2"}', '{"id":"1"}', ['index']],
  ['signed out', '', '{"id":"1"}', ['login']],
  ['the same user, read again', '{"id":"1","name":"Li"}', '{"id":"1"}', undefined],
])('%s', (_case, now, before, opened) => {
  // The new value is stored first: the listener gets only the old one and compares it with the
  // user who is stored now. Without a call, calls[0] is undefined, as the last case expects.
  store.set('kalvio_user', now)
  vi.mocked(pages.replaceAll).mockClear()
  listeners.kalvio_user!(before)
  expect(vi.mocked(pages.replaceAll).mock.calls[0]).toEqual(opened)
})

it('takes over another tenant, but not the one that is only being chosen at a sign-in', () => {
  const switched = vi.fn()
  bus.on('tenant-switched', switched)
  store.set('kalvio_user', '')
  listeners.kalvio_tenant_id!()
  expect(switched).not.toHaveBeenCalled()
  store.set('kalvio_user', '{"id":"1"}')
  listeners.kalvio_tenant_id!()
  expect(switched).toHaveBeenCalledOnce()
})
