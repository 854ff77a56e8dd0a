import { flushPromises } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { expect, test, vi } from 'vitest'
import { usePage } from '@/platform/screens/pages'
import { mountScreen } from '@/platform/test-screen'
import { toast } from '@/platform/messages/toast'
import { apiRequest } from '@/utils/api'
import { useCreation } from './creation'

vi.mock('@/platform/messages/toast')
vi.mock('@/utils/server/request', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(),
}))

async function open() {
  let creation!: ReturnType<typeof useCreation>
  const view = defineComponent(() => {
    creation = useCreation(usePage('aggregate-report-create'))
    return () => h('div')
  })
  mountScreen(view, 'aggregate-report-create')
  await flushPromises()
  return creation
}
const find = (...ids: string[]) =>
  vi.mocked(apiRequest).mockResolvedValueOnce({ items: ids.map((work_order_id) => ({ work_order_id })) })

test('a search for another period ticks all that is new, and its failure leaves nothing of the old one', async () => {
  const creation = await open()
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

test('a report for no customer is known again when its answer got lost', async () => {
  const creation = await open()
  find('A')
  await creation.search()
  creation.form.title = 'May'
  const { from: period_start, to: period_end } = creation.period.value
  const made = { report_id: 'AR-1', title: 'May', customer_id: '', period_start, period_end }
  vi.mocked(apiRequest)
    .mockRejectedValueOnce(new Error('no answer'))
    .mockResolvedValueOnce({ items: [made] })
    .mockResolvedValueOnce({ data: { items: [{ source_work_order_id: 'A' }] } })
  await creation.submit()
  expect(toast).toHaveBeenLastCalledWith(expect.anything(), { icon: 'success' })
})
