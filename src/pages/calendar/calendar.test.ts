/*
 * Checks the calendar from its date helpers up to the mounted screen. The plain functions for
 * days, counts and times get fixed values. The order tests answer `fetch` page by page and follow
 * which days count as known while pages arrive, fail or run out. The screen test turns the clock
 * past midnight while the calendar is covered.
 */
import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import * as store from '@/platform/storage/store'
import { mountScreen } from '@/platform/test-screen'
import { ensureTexts } from '@/utils/i18n'
import { ymd } from '@/utils/text/format'
import { adjustedTimes, roundedTime } from './adjusting'
import Calendar from './calendar.vue'
import { monthsInSight, writtenDate } from './days'
import { countByDay, dateOf, useOrders } from './orders'
import { clockOf, shiftColour, shiftsByDay, shiftTimes } from './shifts'

beforeAll(() => ensureTexts())
// Each test stubs its own `fetch`, and none may reach the next one.
afterEach(() => vi.unstubAllGlobals())

// Dashes need two digits for month and day, so "2024-3-5" has no date, while dots and slashes also
// take one. The late UTC time stays on the 5th in every zone.
it('puts a record on the day that is written in it', () => {
  const dates = ['2024-03-05T23:30:00Z', '2024.3.5', '2024/3/5 09:00', '2024-3-5', 'soon', '', null]
  expect(dates.map(writtenDate)).toEqual(['2024-03-05', '2024-03-05', '2024-03-05', '', '', '', ''])
  // An unreadable plan date doesn't end the search: the next field with a date decides.
  expect(dateOf({ work_order_id: '1', plan_date: 'soon', created_at: '2024-03-05' })).toBe('2024-03-05')
})

// On the 5th, two single orders and group G make 3. G counts again on the 6th, where another of
// its orders lies.
it('counts a group once on each of its days', () => {
  const order = (work_order_id: string, plan_date: string, hierarchy_group_id?: string) => ({
    work_order_id,
    plan_date,
    hierarchy_group_id,
  })
  const days = countByDay([
    order('1', '2024-03-05'),
    order('2', '2024-03-05'),
    order('3', '2024-03-05', 'G'),
    order('4', '2024-03-05', 'G'),
    order('5', '2024-03-06', 'G'),
  ])
  expect([...days]).toEqual([
    ['2024-03-05', 3],
    ['2024-03-06', 1],
  ])
})

it('shows orders also when they come as a bare list', async () => {
  // Without this right load() only clears the list and asks for nothing.
  store.set('kalvio_permissions', '["mobile:workorder:view"]')
  vi.stubGlobal('fetch', async () => Response.json([{ work_order_id: '1', plan_date: '2024-03-05' }]))
  // Holds the computed values that would otherwise belong to a component, until stop() ends them.
  const scope = effectScope()
  const orders = scope.run(() => useOrders(() => '2024-03-01'))!
  await orders.load()
  expect(orders.countOn('2024-03-05')).toBe(1)
  scope.stop()
})

it('knows all work of the days in sight, also in a large company, and tells where it knows none', async () => {
  store.set('kalvio_permissions', '["mobile:workorder:view"]')
  const day = (ago: number) => new Date(Date.UTC(2024, 5, 30 - ago)).toISOString().slice(0, 10)
  // Ten a day, and one that has waited for a year.
  let all = Array.from({ length: 3000 }, (_, at) => ({
    work_order_id: `${at}`,
    status: 'completed',
    created_at: day(Math.floor(at / 10)),
    plan_date: day(Math.floor(at / 10)),
  }))
  // Planned for the newest day but made long before, so the newest pages don't reach it: only the
  // reading by status finds it.
  all.push({ work_order_id: 'old', status: 'pending', created_at: '2023-06-01', plan_date: day(0) })
  let asked: string[] = []
  let isOffline = false
  let goOn = () => {}
  // Holds back every page after the first until goOn() is called. Once resolved, it delays no
  // later load.
  const further = new Promise<void>((resolve) => (goOn = resolve))
  vi.stubGlobal('fetch', async (address: string) => {
    const { search, searchParams } = new URL(address, 'http://server')
    asked.push(search)
    const [page, status] = [Number(searchParams.get('page')), searchParams.get('status')]
    if (isOffline && page > 1) throw new TypeError('offline')
    if (page > 1) await further
    const found = all.filter((order) => !status || order.status === status)
    return Response.json({ items: found.slice((page - 1) * 200, page * 200) })
  })
  // Read anew by each load(), so changing it is like turning to another month.
  let first = day(30)
  const scope = effectScope()
  const orders = scope.run(() => useOrders(() => first))!
  const counts = (...days: number[]) => days.map((ago) => orders.countOn(day(ago)))
  const states = (...days: number[]) =>
    days.map((ago) => {
      const { known, isTooOld, failed } = orders.stateOn(day(ago))
      return known ? 'known' : failed ? 'failed' : isTooOld ? 'too old' : 'loading'
    })

  // Nobody waits for the last page to see today.
  const opening = orders.load()
  // The first page ends 19 days back. Day 0 is known because it has orders, day 30 isn't reached
  // yet.
  await vi.waitFor(() => expect(states(0, 30)).toEqual(['known', 'loading']))
  goOn()
  await opening
  expect(counts(0, 30)).toEqual([11, 10])
  // Day 30 needs orders made up to 31 days before it, back to day 61. Pages end at days 19, 39, 59
  // and 79, so four are read, and one each for the two open states.
  expect(asked).toHaveLength(6)

  first = day(120)
  isOffline = true
  const loading = orders.load()
  // Checked without waiting: what was read before stays visible while the new load runs.
  expect(states(0, 120)).toEqual(['known', 'loading'])
  await loading
  expect(states(0, 120)).toEqual(['known', 'failed'])
  isOffline = false
  await orders.load()
  expect(counts(0, 120)).toEqual([11, 10])

  first = day(250)
  await orders.load()
  // Ten pages of 200 end at day 199. That is 79 days before day 120 but still after day 250, which
  // therefore stays unknown.
  expect(states(0, 120, 250)).toEqual(['known', 'known', 'too old'])

  // A small company's app asks once.
  all = all.slice(0, 199)
  asked = []
  await orders.load()
  // 199 orders don't fill a page, so nothing is missing: no reading by status follows, and even a
  // day without orders is known.
  expect([asked, ...states(0, 250)]).toEqual([['?page=1&page_size=200'], 'known', 'known'])
  scope.stop()
})

it('knows tomorrow also of a company with 80 orders a day, and where it shows one of eighty', async () => {
  store.set('kalvio_permissions', '["mobile:workorder:view"]')
  // Counted from the real today, because useOrders takes today as the day from which open orders
  // are complete.
  const day = (ago: number) => ymd(new Date(Date.now() - ago * 86_400_000))
  const all = Array.from({ length: 3200 }, (_, at) => {
    const created_at = day(Math.floor(at / 80))
    // One order of each day is pending. These 40 fit on one page and are therefore read whole.
    return { work_order_id: `${at}`, status: at % 80 ? 'completed' : 'pending', created_at }
  })
  vi.stubGlobal('fetch', async (address: string) => {
    const { searchParams } = new URL(address, 'http://server')
    const [page, status] = [Number(searchParams.get('page')), searchParams.get('status')]
    const found = all.filter((order) => !status || order.status === status)
    return Response.json({ items: found.slice((page - 1) * 200, page * 200) })
  })
  const scope = effectScope()
  const orders = scope.run(() => useOrders(() => day(30)))!
  await orders.load()
  const stateOn = (ago: number) => {
    const { known, isTooOld } = orders.stateOn(day(ago))
    return [orders.countOn(day(ago)), known, isTooOld]
  }
  // Ten pages reach back 24 days only. Tomorrow is known because the open orders were read whole,
  // day 30 shows just its pending order and says that some may be missing, and day 50 has nothing
  // to show.
  expect([-1, 0, 30, 50].map(stateOn)).toEqual([
    [0, true, false],
    [80, true, false],
    [1, true, true],
    [0, false, true],
  ])
  scope.stop()
})

it('moves on to the new day and month with whoever had today chosen, and with nobody else', async () => {
  vi.stubGlobal('fetch', async () => Response.json([]))
  // Only Date is faked, so real timers still run while the screen is mounted and updated.
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const [chosen, after] of [
    ['2025-12-31', '2026-01-01'],
    ['2025-12-30', '2025-12-30'],
  ]) {
    // The evening of December 31: the first pair has today chosen, the second the day before.
    vi.setSystemTime(new Date(2025, 11, 31, 22))
    const { wrapper, cover, uncover, close } = mountScreen(Calendar, 'calendar')
    await wrapper.get(`[aria-label^="${chosen}"]`).trigger('click')
    cover()
    vi.setSystemTime(new Date(2026, 0, 1, 7))
    uncover()
    await nextTick()
    const labelOf = (mark: string) => wrapper.get(`.weeks [${mark}]`).attributes('aria-label')
    // The mark for today moves in both cases, the chosen day only in the first.
    expect([labelOf('aria-current=date'), labelOf('aria-pressed=true')]).toEqual(['2026-01-01', after])
    expect(wrapper.get('.months h2').text()).toBe(after === chosen ? '2025年12月' : '2026年1月')
    close()
  }
  vi.useRealTimers()
})

it('knows the months whose shifts are in sight', () => {
  // The shown month leads, then come those of the grid's first and last day, then the chosen one:
  // the order isn't by date.
  expect(monthsInSight(new Date(2026, 0, 1), '2026-04-02')).toEqual([
    '2026-01',
    '2025-12',
    '2026-02',
    '2026-04',
  ])
})

it('shows a night once that two months tell of', () => {
  const night = { schedule_id: 'N', schedule_date: '2026-03-31', start_datetime: '2026-03-31T22:00:00' }
  const early = { schedule_date: '2026-03-31', start_datetime: '2026-03-31T08:00:00' }
  // The two rows with the id N become one, the row without an id stays, and the earlier start
  // comes first although it was listed later.
  expect([...shiftsByDay([night, early, { ...night }])]).toEqual([['2026-03-31', [early, night]]])
})

it('shows times as written, and those with a zone in the own one', () => {
  // Worked out in the zone of the machine, so the test holds wherever it runs.
  const here = new Date('2026-03-05T08:00:00+08:00')
  const own = `${String(here.getHours()).padStart(2, '0')}:${String(here.getMinutes()).padStart(2, '0')}`
  expect(['2026-03-05 07:58:00', '2026-03-05T08:00:00+08:00', '', 'soon'].map(clockOf)).toEqual([
    '07:58',
    own,
    '--:--',
    '--:--',
  ])
  // An end without a start tells nothing, a start without an end stands alone.
  expect(shiftTimes({ end_datetime: '2026-03-05T08:00:00' })).toBe('-')
  expect(shiftTimes({ start_datetime: '2026-03-05T08:00:00' })).toBe('08:00')
  expect(shiftTimes({ start_datetime: '2026-03-31T22:00', end_datetime: '2026-04-01T06:00' })).toBe(
    '22:00 - 次日 06:00',
  )
  expect(shiftColour({ status: 'LEAVE', template_color: 'teal' })).toBe('teal')
})

it('adjusts in steps of five minutes, over midnight and the end of the year', () => {
  expect(['07:58', '07:03', '23:59', '--:--'].map((time) => roundedTime(time))).toEqual([
    '07:55',
    '07:05',
    '23:55',
    '08:00',
  ])
  // Without times of its own the shift leaves the nights to the clock: 06:00 is before 22:00, so
  // it ends on the next day, here in the next year.
  const shift = { schedule_date: '2025-12-31' }
  expect(adjustedTimes(shift, { start: '22:00', end: '06:00' })).toEqual({
    start_datetime: '2025-12-31T22:00:00',
    end_datetime: '2026-01-01T06:00:00',
  })
  expect(adjustedTimes(shift, { start: '08:00', end: '08:00' })?.end_datetime).toBe('2026-01-01T08:00:00')
  // From Friday to Monday, it doesn't end on Saturday.
  const weekend = { start_datetime: '2026-03-06T18:00:00', end_datetime: '2026-03-09T08:00:00' }
  // By the clock alone, 07:00 after 18:00 would be one night. The three nights of the shift are
  // kept instead.
  expect(adjustedTimes(weekend, { start: '18:00', end: '07:00' })?.end_datetime).toBe('2026-03-09T07:00:00')
  expect(adjustedTimes({}, { start: '08:00', end: '16:00' })).toBeNull()
})
