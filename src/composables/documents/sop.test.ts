/*
 * Checks what the document viewer shows when the server's matching succeeds, fails or is refused,
 * and when the viewer is closed early. The steps of the second test depend on their order, because
 * each reading finds the copy that the ones before it left or removed.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import * as store from '@/platform/storage/store'
import * as api from '@/utils/api'
import { useSop } from './sop'

vi.mock('@/utils/permissions', () => ({ can: () => true }))
vi.mock('@/utils/api', () => ({ matchSopLinks: vi.fn(), getWorkOrder: vi.fn(), getHierarchyGroups: vi.fn() }))

beforeEach(() => {
  vi.resetAllMocks()
  store.set('kalvio_token', 'token')
})
/**
 * Without a status it stands for a failure that is no answer of the server's; with 403 it is a
 * refusal.
 */
const refusal = (status?: number) => Object.assign(new Error('no'), { status })

it('shows a block for each order, marked where the documents failed, and nothing after closing', async () => {
  vi.mocked(api.matchSopLinks).mockImplementation(async (query) => {
    if ((query as { equipment_id?: string }).equipment_id === 'E2') throw refusal()
    return { items: [{ link_id: 'L' }] }
  })
  const { viewer, openGroup, close } = useSop()
  const orders = ['E1', 'E2'].map((id) => ({ work_order_id: `WO-${id}`, equipment_id: id }))
  await openGroup(orders, 'HG')
  // The failure of E2 marks only its own block, and E1 keeps its one document.
  expect(viewer.value.batchGroups.map(({ items, failed }) => failed || items.length)).toEqual([1, true])
  const late = openGroup(orders, 'HG')
  // Closing while the reading is under way makes its result outdated, so it must not open the
  // viewer again.
  close()
  await late
  expect(viewer.value.visible).toBe(false)
})

it('keeps read documents for the cellar, but not for who may no longer see them', async () => {
  const order = { work_order_id: 'WO-9', equipment_id: 'E9', type: 'repair' }
  const { viewer, openOrder } = useSop()
  const shown = async () => {
    await openOrder(order)
    return [viewer.value.items.length, Boolean(viewer.value.older)]
  }
  vi.mocked(api.matchSopLinks).mockResolvedValue({ items: [{ link_id: 'L' }] })
  expect(await shown()).toEqual([1, false])
  vi.mocked(api.matchSopLinks).mockRejectedValue(refusal())
  expect(await shown()).toEqual([1, true])
  vi.mocked(api.matchSopLinks).mockRejectedValue(refusal(403))
  expect(await shown()).toEqual([0, false])
  // The same failure showed the kept copy before, but the 403 in between removed it, so now there
  // is nothing to fall back on.
  vi.mocked(api.matchSopLinks).mockRejectedValue(refusal())
  expect(await shown()).toEqual([0, false])
})
