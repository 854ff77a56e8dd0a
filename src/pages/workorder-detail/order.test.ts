/*
 * Checks which copy of an order is shown when the server can't be reached. There are two: the one
 * cached for inspections and the last reply kept by this screen. A refusal has to remove what was
 * kept, while a missing network may fall back on it, and the later copy wins.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { getWorkOrder } from '@/utils/api'
import { OfflineStorage } from '@/utils/offline-storage'
import { RequestError } from '@/utils/server/request-error'
import { useOrder } from './order'

vi.mock('@/utils/api', () => ({ getWorkOrder: vi.fn(), getWorkOrderAttachments: vi.fn(async () => []) }))

it.each([403, 404])('shows nothing of an order after a %i, whoever has kept a copy of it', async (status) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Its inspection was open before.
  await OfflineStorage.cacheWorkOrders([{ work_order_id: 'WO-1', title: 'Ropes' }])
  const read = async (answer: Error) => {
    vi.mocked(getWorkOrder).mockRejectedValueOnce(answer)
    // A new scope for each reading, so that nothing but the stored copies carries over from the
    // one before.
    const shown = effectScope().run(() => useOrder('WO-1'))!
    await shown.load.load()
    // The cached copy is dropped without being awaited, so this lets it go before the next
    // reading.
    await flushPromises()
    return shown.order.value?.title
  }
  const noNetwork = new RequestError('no network')
  expect(await read(noNetwork)).toBe('Ropes')
  expect(await read(new RequestError('gone', status))).toBeUndefined()
  // The same missing network showed Ropes at first; after the refusal in between there is no copy
  // left to show.
  expect(await read(noNetwork)).toBeUndefined()
})

it('shows an order without a network as it was read last, not as its inspection was opened before', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await OfflineStorage.cacheWorkOrders([{ work_order_id: 'WO-2', status: 'pending' }])
  const read = async () => {
    const shown = effectScope().run(() => useOrder('WO-2'))!
    await shown.load.load()
    await flushPromises()
    return shown.order.value?.status
  }
  vi.mocked(getWorkOrder).mockResolvedValueOnce({ work_order_id: 'WO-2', status: 'completed' })
  expect(await read()).toBe('completed')
  vi.mocked(getWorkOrder).mockRejectedValue(new RequestError('no network'))
  expect(await read()).toBe('completed')
  // Read twice without a network, as the first failure must not bring the older pending copy
  // forward for the second.
  expect(await read()).toBe('completed')
})
