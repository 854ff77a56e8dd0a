/*
 * Drives useCreation inside a small mounted component, with requests and messages replaced by
 * stubs, and checks what is found, ticked, saved and told. Answers are queued, or a standing one
 * is set, ahead of the search or save that uses them, so their order is the order in which
 * requests are answered. Searches run through findBills down to the stub, which puts the splitting
 * of a period to the test as well. The last two tests play a creation whose answer gets lost: one
 * finds the report at once, the other at the next step.
 */
import { flushPromises } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { beforeAll, expect, test, vi } from 'vitest'
import { usePage } from '@/platform/screens/pages'
import { mountScreen } from '@/platform/test-screen'
import { toast } from '@/platform/messages/toast'
import type { AggregateReport } from '@/types'
import { apiRequest } from '@/utils/api'
import { setLocale } from '@/utils/i18n'
import { RequestError } from '@/utils/server/request-error'
import { useCreation } from './creation'

vi.mock('@/platform/messages/toast')
vi.mock('@/utils/server/request', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(),
}))

beforeAll(() => setLocale('en'))

/**
 * The composable has to run in a component's setup, which is where creation gets its value.
 * Flushing lets begin() finish before a test queues its first answer.
 */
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
/**
 * One answer for one request. That is enough for a whole search, since so few orders stay under
 * the limit and no half is asked for.
 */
const find = (...ids: string[]) =>
  vi.mocked(apiRequest).mockResolvedValueOnce({ items: ids.map((work_order_id) => ({ work_order_id })) })

test('another period takes away what was found, and its search ticks all that is new', async () => {
  const creation = await open()
  const chosen = () =>
    creation.rows.value
      ?.filter(creation.ticks.isTicked)
      .map((row) => row.title)
      .join() ?? ''

  find('A', 'B')
  await creation.search()
  // Unticks B, whose key W:B goes into left. It stays there when the period changes, so of A, B
  // and C the next search ticks A and C.
  creation.ticks.toggle(creation.rows.value![1]!)
  creation.form.value.period.from = '2020-01-01'
  // Nobody has asked yet what lies in it.
  expect(creation.rows.value).toBeUndefined()
  find('A', 'B', 'C')
  await creation.search()
  expect(chosen()).toBe('A,C')

  // While the period stays the same, a failed search leaves the rows that were there. After the
  // change of period below there is nothing to fall back on, and the choice is empty.
  vi.mocked(apiRequest).mockRejectedValueOnce(new Error('offline'))
  await creation.search()
  expect(chosen()).toBe('A,C')
  creation.form.value.period.from = '2021-01-01'
  vi.mocked(apiRequest).mockRejectedValueOnce(new Error('offline'))
  await creation.search()
  expect([chosen(), creation.bills.failed.value]).toEqual(['', true])
  find('B', 'C', 'D')
  await creation.search()
  expect(chosen()).toBe('C,D')
})

test.each([
  ['a month', '2024-03-01', '2024-03-31'],
  ['all time', '', ''],
])('more inspections than the server names at once are all found in %s', async (_, from, to) => {
  // 1300 orders over 31 days make 41 or 42 a day, well below the limit of 500. The 600 on
  // 2024-02-11 exceed it on a day that can't be halved.
  const days = Array.from({ length: 1300 }, (_one, at) => `2024-03-${String((at % 31) + 1).padStart(2, '0')}`)
  days.push(...Array<string>(600).fill('2024-02-11'))
  vi.mocked(apiRequest).mockImplementation(async (path) => {
    const asked = new URLSearchParams(path.split('?')[1])
    // The ends are compared as text: '' comes before any date, and '9' after those that begin with
    // a 2.
    const [first, last] = [asked.get('date_from') ?? '', asked.get('date_to') ?? '9']
    const items = days.map((completed_at, at) => ({ work_order_id: `${at}`, completed_at }))
    return {
      items: items
        .filter((one) => one.completed_at >= first && one.completed_at <= last)
        .slice(0, Number(asked.get('limit'))),
    }
  })
  const creation = await open()
  Object.assign(creation.form.value.period, { from, to, choice: 'C' })
  // All time yields the 1300 and, of the other 600, the 500 that one reply holds: 1800.
  await creation.search()
  // Of a single day, nobody can ask for more.
  expect([creation.ticks.count, creation.fullDay.value]).toEqual(from ? [1300, ''] : [1800, '2024-02-11'])

  // One part of it fails.
  vi.mocked(apiRequest).mockImplementationOnce(vi.mocked(apiRequest).getMockImplementation()!)
  // The first request gets its full 500, which calls for the halves, and then one half fails. That
  // rejects the whole search, so no list with a gap in it is shown.
  vi.mocked(apiRequest).mockRejectedValueOnce(new Error('offline'))
  creation.form.value.period.choice = 'D'
  await creation.search()
  expect([creation.rows.value, creation.bills.failed.value]).toEqual([undefined, true])
})

test('a report for no customer is known again when its answer got lost', async () => {
  const creation = await open()
  find('A')
  await creation.search()
  creation.form.value.title = 'May'
  const { from: period_start, to: period_end } = creation.form.value.period
  // No customer goes out as null and comes back as '', and the two have to count as the same. The
  // answers below are used in turn: a list without the report, the failed creation, a list with
  // it, and the report with its lines.
  const made = { report_id: 'AR-1', title: 'May', customer_id: '', period_start, period_end }
  vi.mocked(apiRequest)
    .mockResolvedValueOnce({ items: [] })
    .mockRejectedValueOnce(new Error('no answer'))
    .mockResolvedValueOnce({ items: [made] })
    .mockResolvedValueOnce({ data: { ...made, items: [{ source_work_order_id: 'A' }] } })
  await creation.save()
  expect(toast).toHaveBeenLastCalledWith(expect.anything(), { icon: 'success' })
})

test('a report that was made although its answer got lost is told with the title that it has', async () => {
  const reports: AggregateReport[] = []
  const titles = () => reports.map(({ title }) => title)
  vi.mocked(apiRequest).mockImplementation(async (path, { data } = {}) => {
    const body = data as Record<string, string & string[]> | undefined
    const taken = reports.flatMap(({ items = [] }) => items.map((one) => one.source_work_order_id))
    if (path.includes('search'))
      return { items: [{ work_order_id: 'A', already_referenced: taken.includes('A') }] }
    if (!body)
      return { data: reports.find((one) => path.endsWith(one.report_id!)) ?? { items: [...reports] } }
    if (taken.length) throw new RequestError('taken', 409)
    const items = body.source_work_order_ids!.map((source_work_order_id) => ({ source_work_order_id }))
    reports.push({ report_id: 'AR-1', title: body.title, items })
    // Nobody can look for it either.
    vi.mocked(apiRequest).mockRejectedValueOnce(new RequestError('lost'))
    throw new RequestError('lost')
  })
  for (const end of ['save', 'search'] as const) {
    // Emptied in place, because the stub and titles() hold on to this very array.
    reports.length = 0
    const creation = await open()
    await creation.search()
    creation.form.value.title = 'May'
    await creation.save()
    creation.form.value.title = 'June'
    await creation[end]()
    // search() doesn't wait for endArrived(), so the message may come after it has returned.
    await vi.waitFor(() =>
      expect(toast).toHaveBeenLastCalledWith(expect.stringContaining('May'), { duration: 5000 }),
    )
    expect([titles(), creation.isOpen.value]).toEqual([['May'], false])
  }
})
