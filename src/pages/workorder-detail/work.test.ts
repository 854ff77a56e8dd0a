import { afterEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { shownToast } from '@/platform/messages/toast'
import * as pages from '@/platform/screens/pages'
import { findGroup } from '@/records/orders'
import { translate } from '@/utils/i18n'
import { useOrder } from './order'
import { useWork } from './work'

const apiRequest = vi.hoisted(() => vi.fn())
vi.mock('@/utils/api', () => ({ apiRequest, getWorkOrder: () => new Promise(() => {}) }))
vi.mock('@/records/orders', async (load) => ({ ...(await load<object>()), findGroup: vi.fn() }))
afterEach(() => vi.useRealTimers())

it('opens the inspection of one order when the server is silent about its group, but above no other screen', async () => {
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
  expect(push.mock.calls).toEqual([['inspection', { workOrderId: 'WO-1' }]])

  void work.inspect()
  pages.stack.value = [pages.newScreen('workorder-detail')]
  await vi.advanceTimersByTimeAsync(8000)
  expect(push).toHaveBeenCalledOnce()
  scope.stop()
})

it.each([null, 'completed'] as const)(
  "doesn't take a colleague's close for its own, though both say %s and nothing else",
  async (close_reason) => {
    const scope = effectScope()
    const { shown, work } = scope.run(() => {
      const order = useOrder('WO-1')
      return { shown: order, work: useWork(order, () => {}) }
    })!
    shown.load.set({ work_order_id: 'WO-1', status: 'in-progress' })
    work.openClose()
    work.entry.value.reason = close_reason
    shown.load.set({ work_order_id: 'WO-1', status: 'completed', close_reason })
    await vi.waitFor(() => expect(work.isClosing.value).toBe(false))
    expect(shownToast.value?.text).toBe(translate('workorderDetail.msg.closedByOther'))
    expect(apiRequest).not.toHaveBeenCalled()
    scope.stop()
  },
)
