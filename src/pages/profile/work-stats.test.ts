/*
 * Follows the work figures through their sources once the server stops answering: what is on
 * screen, then what was stored for the same user and tenant, then a count of cached orders. The
 * mock is not reset between the tests, so each queues its own replies.
 */
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import * as bus from '@/platform/bus'
import * as store from '@/platform/storage/store'
import { OfflineStorage } from '@/utils/offline-storage'
import { useWorkStats } from './work-stats'

const request = vi.hoisted(() => vi.fn())
vi.mock('@/platform/network/http', () => ({ request }))

it('never shows the figures of one company as those of another', async () => {
  store.setAll({ kalvio_user: '{"user_id":"U-1"}', kalvio_tenant_id: 'T-1' })
  // A total above 0 is enough for `askServer`, so no second request for the orders follows.
  request.mockResolvedValueOnce({ status: 200, body: { stats: { total_assigned: 7 } } })
  const { userStats, loadUserStats } = effectScope().run(useWorkStats)!
  await loadUserStats()
  expect(userStats.value?.total).toBe(7)
  request.mockRejectedValue(new Error('offline'))
  store.set('kalvio_tenant_id', 'T-2')
  // Without this event the 7 would stay, because a failed load leaves figures already on screen
  // alone.
  bus.emit('tenant-changed', { tenantId: 'T-2' })
  await loadUserStats()
  expect(userStats.value).toBeUndefined()
})

it('counts the orders on the phone only where the server has never told', async () => {
  store.setAll({ kalvio_user: '{"user_id":"U-1"}', kalvio_tenant_id: 'T-1' })
  await OfflineStorage.cacheWorkOrders([{ work_order_id: 'WO-1' }])
  request.mockResolvedValueOnce({ status: 200, body: { stats: { total_assigned: 7 } } })
  const shown = effectScope().run(useWorkStats)!
  await shown.loadUserStats()
  request.mockRejectedValue(new Error('offline'))
  // A new instance has nothing on screen and must fall back to storage.
  const openAnew = async () => {
    const { userStats, loadUserStats } = effectScope().run(useWorkStats)!
    await loadUserStats()
    return userStats.value?.total
  }
  expect(await openAnew()).toBe(7)
  store.remove('user_work_stats')
  await shown.loadUserStats()
  // The open instance keeps its 7, while the new one counts the single cached order.
  expect([shown.userStats.value?.total, await openAnew()]).toEqual([7, 1])
  vi.spyOn(OfflineStorage, 'getCachedWorkOrders').mockRejectedValueOnce(new Error('no database'))
  expect(await openAnew()).toBeUndefined()
})
