/*
 * Checks the batch start and its runner with a mocked API and page change. The caller's orders and
 * the server's current ones are scripted separately, so that a stale list can be told from a fresh
 * one.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import * as api from '@/utils/api'
import { openBatchInspection, runEach } from './batch'

const push = vi.hoisted(() => vi.fn())
vi.mock('@/platform/screens/pages', async (original) => ({ ...(await original<object>()), push }))
vi.mock('@/utils/permissions', () => ({ can: () => true }))
vi.mock('@/utils/api', () => ({ getGroupWorkOrders: vi.fn(), updateWorkOrderStatus: vi.fn() }))

beforeEach(() => void vi.resetAllMocks())

const odd = async (n: number) => {
  if (n % 2 === 0) throw new Error('no')
}

/**
 * Built anew on each call, so no test can pass altered rows to the next.
 */
const orders = () => [
  { work_order_id: '1', status: 'PENDING' },
  { work_order_id: '2', status: 'in-progress' },
  { work_order_id: '3', status: '待处理' },
  { work_order_id: '4', status: 'pending' },
  { work_order_id: '5', status: 'pending' },
]
/** As a colleague has left them meanwhile. */
const now = () => [...orders().slice(0, 4), { work_order_id: '5', status: 'completed' }]
// Order 5 is pending for the caller but completed on the server, so it is never started. The
// refusal of 3 keeps 4 from starting unless all go at once.
it.each([
  [false, ['1', '3']],
  [true, ['1', '3', '4']],
])('opens whatever failed (at once: %s)', async (atOnce, started) => {
  vi.mocked(api.getGroupWorkOrders).mockResolvedValue(now())
  vi.mocked(api.updateWorkOrderStatus).mockImplementation(async (id) => {
    if (id === '3') throw new Error('no')
  })
  await openBatchInspection({ groupId: 'HG', groupName: 'A & B', orders: orders(), atOnce, from: 'home' })
  expect(vi.mocked(api.updateWorkOrderStatus).mock.calls.map(([id]) => id)).toEqual(started)
  // The page still gets all five ids, whatever was started.
  const query = { batch: 'true', groupId: 'HG', groupName: 'A & B', ids: '1,2,3,4,5', from: 'home' }
  expect(push).toHaveBeenCalledWith('inspection', query)
})
it('waits some seconds for a silent server, and no longer', async () => {
  vi.useFakeTimers()
  vi.mocked(push).mockClear()
  vi.mocked(api.getGroupWorkOrders).mockResolvedValue(now())
  // Only the first start hangs; the group's orders are answered, so the wait measured is that of
  // the start.
  vi.mocked(api.updateWorkOrderStatus).mockReturnValueOnce(new Promise(() => {}))
  void openBatchInspection({ groupId: 'HG', orders: orders() })
  await vi.advanceTimersByTimeAsync(7000)
  expect(push).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(push).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
it('tells what was done and what failed', async () => {
  expect(await runEach([1, 2, 3], odd)).toEqual({ done: [1, 3], failed: [2] })
  // Stopping at 2 leaves 3 in neither list, as it was not tried.
  expect(await runEach([1, 2, 3], odd, { stopOnError: true })).toEqual({ done: [1], failed: [2] })
})
