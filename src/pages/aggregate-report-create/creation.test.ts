import { flushPromises } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { expect, test, vi } from 'vitest'
import { usePage } from '@/platform/pages'
import { mountScreen } from '@/platform/test-screen'
import { apiRequest } from '@/utils/api'
import { useCreation } from './creation'

vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), apiRequest: vi.fn() }))

test('a search for another period ticks all that is new, and its failure leaves nothing of the old one', async () => {
  let creation!: ReturnType<typeof useCreation>
  const view = defineComponent(() => {
    creation = useCreation(usePage('aggregate-report-create'))
    return () => h('div')
  })
  mountScreen(view, 'aggregate-report-create')
  await flushPromises()
  const find = (...ids: string[]) =>
    vi.mocked(apiRequest).mockResolvedValueOnce({ items: ids.map((work_order_id) => ({ work_order_id })) })
  const chosen = () => creation.chosen.value.map((bill) => bill.work_order_id).join()

  find('A', 'B')
  await creation.search()
  creation.ticks.toggle(creation.rows.value![1]!)
  creation.period.value.from = '2020-01-01'
  find('A', 'B', 'C')
  await creation.search()
  expect(chosen()).toBe('A,C')

  vi.mocked(apiRequest).mockRejectedValueOnce(new Error('offline'))
  await creation.search()
  expect(chosen()).toBe('A,C')
  creation.period.value.from = '2021-01-01'
  vi.mocked(apiRequest).mockRejectedValueOnce(new Error('offline'))
  await creation.search()
  expect([chosen(), creation.bills.failed.value]).toEqual(['', true])
  find('B', 'C', 'D')
  await creation.search()
  expect(chosen()).toBe('C,D')
})
