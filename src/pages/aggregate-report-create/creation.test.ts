import { flushPromises } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { expect, test, vi } from 'vitest'
import { usePage } from '@/platform/pages'
import { mountScreen } from '@/platform/test-screen'
import { apiRequest, getAggregateReport } from '@/utils/api'
import { findCreated, useCreation } from './creation'

vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(),
  getAggregateReport: vi.fn(),
}))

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

test('a report that arrived is known again, though the server writes its days with a time', async () => {
  const sent = { title: 'May', customer_id: 'C-1', period_start: '2026-05-01', period_end: '2026-05-31' }
  const row = { ...sent, report_id: 'R-1', period_start: '2026-05-01T00:00:00' }
  vi.mocked(apiRequest).mockResolvedValueOnce({ items: [row] })
  vi.mocked(getAggregateReport).mockResolvedValueOnce({ items: [{ source_work_order_id: 'W-1' }] })
  const body = { ...sent, report_type: 'monthly', source_work_order_ids: ['W-1'] }
  expect(await findCreated(body)).toBe(true)
})
