/*
 * Runs the order list against a fake server of four orders, two of them in a group, that answers
 * with one order per page. `find` builds the list for a set of filters, loads the first page, asks
 * for a second, and returns the shown ids with the number of server calls. The call count tells
 * whether the list fell back to the orders of groups.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, reactive } from 'vue'
import type { WorkOrder } from '@/types'
import { getWorkOrders } from '@/utils/api'
import type { TaskFilters } from './filters'
import { useOrderList } from './lists'

vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), getWorkOrders: vi.fn() }))

const orders: WorkOrder[] = [
  { work_order_id: 'WO-1', title: '20t' },
  { work_order_id: 'WO-2', title: '２０ｔ' },
  { work_order_id: 'WO-3', title: '吊钩', hierarchy_group_id: 'HG' },
  { work_order_id: 'WO-4', title: '吊钩', hierarchy_group_id: 'HG' },
]
beforeEach(() => {
  vi.mocked(getWorkOrders)
    .mockReset()
    .mockImplementation(async ({ page = 1, search, include_hierarchy_children } = {}) => {
      const found = orders.filter(
        (order) =>
          (!search || order.title === search) &&
          (include_hierarchy_children === 'true' || !order.hierarchy_group_id),
      )
      // Page 1 is `slice(0, 1)`, page 2 `slice(1, 2)`; the requested page size is ignored, so two
      // matches already need two pages.
      return { rows: found.slice(page - 1, page), more: page < found.length }
    })
})

async function find(search: string, children: TaskFilters['children'] = 'false') {
  const filters = reactive<TaskFilters>({ search, status: 'all', type: 'all', children })
  const { list, shown } = effectScope().run(() => useOrderList(filters))!
  await list.load()
  await list.more()
  return [shown.value.map((order) => order.work_order_id), vi.mocked(getWorkOrders).mock.calls.length]
}

it('finds a word in both widths', async () => {
  expect(await find('２０ｔ')).toEqual([['WO-2', 'WO-1'], 2])
})

it('finds orders of a group when nothing else fits, on all pages', async () => {
  // The first call finds nothing, the second repeats page 1 with the groups' orders, the third
  // fetches page 2 the same way.
  expect(await find('吊钩')).toEqual([['WO-3', 'WO-4'], 3])
  vi.mocked(getWorkOrders).mockClear()
  expect(await find('吊钩', 'true')).toEqual([['WO-3', 'WO-4'], 2])
  vi.mocked(getWorkOrders).mockClear()
  expect(await find('')).toEqual([['WO-1', 'WO-2'], 2])
})
