/*
 * Checks the 42 days of a calendar page, the marks for today and the chosen day, and the titles
 * and weekday labels above it. The clock stands at 15 March 2026, which is what unreadable dates
 * fall back to.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { addMonths, buildMonthGrid, monthOf, monthTitle, splitWeekLabels } from './month-grid'

// Five minutes past local midnight: in zones east of UTC a day taken from UTC would be the 14th.
beforeEach(() => {
  vi.useFakeTimers()
  vi.setSystemTime(new Date(2026, 2, 15, 0, 5))
})
afterEach(() => vi.useRealTimers())

// 1 March 2026 is a Sunday: from Sunday the lead is 0, from Monday (0 - 1 + 7) % 7 = 6 days, back
// to 23 February.
it.each([
  // A month that begins on the first day of the week has no lead.
  ['2026-03', 0, '2026-03-01', '2026-04-11'],
  ['2026-03', 1, '2026-02-23', '2026-04-05'],
  ['2026-06', 1, '2026-06-01', '2026-07-12'],
  ['2027-01', 0, '2026-12-27', '2027-02-06'],
] as const)('draws six weeks of %s from weekday %i', (month, weekStart, first, last) => {
  const cells = buildMonthGrid(monthOf(`${month}-10`), '', weekStart)
  expect([cells.length, cells[0]!.date, cells.at(-1)!.date]).toEqual([42, first, last])
  // Days counted as 24 hours each could come twice or be skipped where clocks change.
  expect(new Set(cells.map(({ date }) => date)).size).toBe(42)
})

it.each([
  ['2026-03-31T00:00', '2026-03-31'],
  ['', '2026-03-15'],
  ['soon', '2026-03-15'],
])('marks the chosen day of "%s", else today', (selected, marked) => {
  const cells = buildMonthGrid(monthOf(selected), selected, 1)
  expect(cells.filter((cell) => cell.isSelected).map(({ date }) => date)).toEqual([marked])
  expect(cells.find((cell) => cell.isToday)!.date).toBe('2026-03-15')
})

it('names months and weekdays in each language', () => {
  // Month index 12 rolls over into January of the next year.
  const next = addMonths(monthOf('2026-12-31'), 1)
  expect(monthTitle(next, '年', '月')).toBe('2027年01月')
  expect(monthTitle(next, '', '')).toBe('2027-01')
  expect(splitWeekLabels('日一二三四五六')).toEqual(['日', '一', '二', '三', '四', '五', '六'])
  // 14 letters are cut into pieces of 2.
  expect(splitWeekLabels('SuMoTuWeThFrSa')[6]).toBe('Sa')
  expect(splitWeekLabels('Mon,Tue,Wed,Thu,Fri,Sat,Sun')[6]).toBe('Sun')
})
