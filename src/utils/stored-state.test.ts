/*
 * Runs the helpers that keep state on the device: tenants, permissions, expiring lists and
 * one-shot markers. The tests write through the helpers, the store or localStorage itself, and
 * check what a reader gets back. They share one store, so each starts from a cleared tenant and
 * the user U1.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { computed } from 'vue'
import * as bus from '@/platform/bus'
import * as store from '@/platform/storage/store'
import { expiringList } from './session/expiring-list'
import { putOnce, takeOnce } from './navigation/markers'
import { MobileAuth } from './mobile-auth'
import { MobileTenant } from './mobile-tenant'
import { can } from './permissions'

beforeEach(() => {
  MobileTenant.clear()
  store.set('kalvio_user', '{"user_id":"U1"}')
})

it('offers the tenants of the sign-in, else the current one', async () => {
  const fallback = { tenant_id: 'TENANT-DEFAULT', tenant_name: '默认账套', is_default_fallback: true }
  expect(await MobileTenant.loadTenantList()).toMatchObject([fallback])
  store.set('kalvio_accessible_tenants', 'no json')
  expect(await MobileTenant.loadTenantList(true)).toMatchObject([fallback])
  const list = [{ tenant_id: 'T1', tenant_name: 'One', tenant_code: '1' }]
  MobileTenant.saveTenantList(list)
  expect(await MobileTenant.loadTenantList()).toEqual(list)
})

it('switches the tenant only when the device keeps it', async () => {
  const heard = vi.fn()
  const stop = bus.on('tenant-changed', heard)
  // Only the first write is refused; the second switch below goes through the real function.
  vi.spyOn(store, 'setAll').mockReturnValueOnce(false)
  expect(await MobileTenant.switchTenant('T1')).toBe(false)
  expect(heard).not.toHaveBeenCalled()
  expect(await MobileTenant.switchTenant('T1', '')).toBe(true)
  expect(heard).toHaveBeenCalledWith({ tenantId: 'T1', tenantName: '默认账套', tenantCode: 'default' })
  stop()
})

it('lets views follow when a right is given or taken', () => {
  // A computed value is cached, so it can change here only if `can` reads something reactive.
  const isShown = computed(() => can('quotation:view'))
  const shown = [['quotation:view'], []].map((rights) => {
    MobileAuth.setPermissions(rights)
    return isShown.value
  })
  expect(shown).toEqual([true, false])
  // By another tab.
  localStorage.setItem('kalvio_permissions', JSON.stringify('["quotation:view"]'))
  // The line above went past the store, which has to take the value over before views can follow.
  store.catchUp()
  expect(isShown.value).toBe(true)
})

it('forgets short-lived notes in time, and keeps them apart by user', () => {
  vi.useFakeTimers({ now: 1000 })
  const ids = expiringList('kalvio_dismissed_notification_ids', { ttl: 100, cap: 2 })
  const add = (id: string) => ids.add({ id }, (other) => other.id === id)
  ;['a', 'b', 'a', 'c'].forEach(add)
  // The second a replaces the first, and c then pushes b out of the two places; the newest stands
  // first.
  expect(ids.read().map(({ id }) => id)).toEqual(['c', 'a'])
  store.set('kalvio_user', '{"id":"U2"}')
  expect(ids.read()).toEqual([])
  store.set('kalvio_user', '{"user_id":"U1"}')
  // Added at 1000 with 100 to live: at exactly 1100 the notes are gone, and the key of U1 with
  // them.
  vi.setSystemTime(1100)
  expect(ids.read()).toEqual([])
  expect(store.get('kalvio_dismissed_notification_ids:U1')).toBeUndefined()
  vi.useRealTimers()
})

it('reads a one-shot value once, and leaves what it refuses', () => {
  putOnce('workorders_view_mode', 'list')
  // What the check refuses must stay, or the first take below would find nothing.
  expect(takeOnce('workorders_view_mode', (mode) => mode === 'hierarchy')).toBeUndefined()
  expect([takeOnce('workorders_view_mode'), takeOnce('workorders_view_mode')]).toEqual(['list', undefined])
})
