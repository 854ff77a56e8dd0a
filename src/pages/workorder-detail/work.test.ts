import { afterEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import * as pages from '@/platform/screens/pages'
import { findGroup } from '@/records/orders'
import { useOrder } from './order'
import { useWork } from './work'

vi.mock('@/records/orders', async (load) => ({ ...(await load<object>()), findGroup: vi.fn() }))
afterEach(() => vi.useRealTimers())

it('opens the inspection of one order when the server is silent about its group', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.mocked(findGroup).mockReturnValue(new Promise(() => {}))
  const push = vi.spyOn(pages, 'push').mockResolvedValue(undefined as never)
  const scope = effectScope()
  const work = scope.run(() => {
    const shown = useOrder('WO-1')
    shown.load.set({ work_order_id: 'WO-1', hierarchy_group_id: 'HG-1' })
    return useWork(shown, () => {})
  })!
  void work.inspect()
  await vi.advanceTimersByTimeAsync(8000)
  expect(push).toHaveBeenCalledWith('inspection', { workOrderId: 'WO-1' })
  scope.stop()
})
