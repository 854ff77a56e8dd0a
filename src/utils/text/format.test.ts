/*
 * Pins down what the formatters write for good, missing and unreadable values, and how long a
 * toast stays for its text. Times are expected in local time; tests that depend on the clock set a
 * fake one, which is put back after each test, failed or not.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { shownToast } from '@/platform/messages/toast'
import * as f from './format'
import { buildToastOptions, showSizedToast } from './sized-toast'

afterEach(() => void vi.useRealTimers())

describe('times', () => {
  // The ISO row is built from a local time, so it holds in any zone. 31 February would roll over
  // into March; it is refused as a time and shown as sent.
  it.each([
    ['2026-03-07 09:05:30', 'minute', '2026-03-07 09:05'],
    ['2026-03-07T09:05:30.123456', 'second', '2026-03-07 09:05:30'],
    ['2026-03-07', 'date', '2026-03-07'],
    [new Date(2026, 2, 7, 9, 5).toISOString(), 'monthMinute', '03-07 09:05'],
    ['2026-02-31', 'date', '2026-02-31'],
    ['soon', 'minute', 'soon'],
    ['', 'minute', '-'],
    [null, 'date', '-'],
  ] as const)('writes %j by the %s', (value, form, text) => expect(f.formatTime(value, form)).toBe(text))

  it('counts days by the calendar', () => {
    // Day 10 minus 30 is day -20 of March, which is 8 February.
    vi.useFakeTimers({ now: new Date(2026, 2, 10, 0, 30) })
    expect([f.todayYmd(), f.daysAgoYmd(30)]).toEqual(['2026-03-10', '2026-02-08'])
    expect(f.parseYmd('2026-3-1')).toBeNull()
    expect(f.asWritten('2026-03-07T09:05:30Z', 16)).toBe('2026-03-07 09:05')
  })
})

it('keeps a measured 0 apart from nothing', () => {
  expect([f.money(0), f.money(''), f.money('12.5')]).toEqual(['¥0.00', '-', '¥12.50'])
  expect([f.amount(null), f.amount('x'), f.amount('x', 'asSent')]).toEqual(['0.00', '0.00', 'x'])
  expect([3, 2.5, 2.25, 2.999, -1.5, '', Infinity].map(f.quantity)).toEqual([
    '3',
    '2.5',
    '2.25',
    '3',
    '-1.5',
    '0',
    '0',
  ])
  expect(f.lineAmount({ amount: 0, quantity: 2, unit_price: 3 })).toBe(0)
  // An empty amount is none, so 2 × 3 counts; the 0 above is one and wins.
  expect(f.lineAmount({ amount: '', quantity: '2', unit_price: 3 })).toBe(6)
  expect([f.oneDecimal(0, '%'), f.oneDecimal(undefined, '%')]).toEqual(['0.0%', '-'])
})

// The durations fit 320 ms plus 120 for each narrow letter, a wide one counting as two, and at
// least 2000: 8 wide ones give 320 + 16 × 120 = 2240. Beyond 14 narrow widths the icon gives way,
// except for loading.
it.each([
  ['缓存已清除', 'success', 2000, 'success'],
  ['检查项已经全部', 'error', 2000, 'error'],
  ['检查项已经全部完', 'success', 2240, 'none'],
  ['Password changed successfully', 'success', 3800, 'none'],
  ['é'.repeat(14), 'error', 2000, 'error'],
  ['x'.repeat(60), 'loading', 7520, 'loading'],
  ['😀'.repeat(7), 'success', 2000, 'success'],
] as const)('shows %j long enough', (title, icon, duration, shown) =>
  expect(buildToastOptions({ title, icon })).toMatchObject({ duration, icon: shown }),
)

it('keeps a given duration and says nothing without words', () => {
  expect(buildToastOptions({ title: 'x'.repeat(60), duration: 2200 })?.duration).toBe(2200)
  expect(buildToastOptions({ title: 42 })?.title).toBe('42')
  expect([buildToastOptions(''), buildToastOptions(), buildToastOptions({})]).toEqual([null, null, null])
})

it('leaves with the first tap after a glance, unless it was given its time', () => {
  vi.useFakeTimers()
  const leaves = (duration?: number) => {
    showSizedToast({ title: 'x'.repeat(60), duration })
    // Without a duration the 60 letters would stay 7520 ms, so at 2100 it is the tap that closes
    // the toast.
    vi.advanceTimersByTime(2100)
    document.body.click()
    return shownToast.value === null
  }
  expect([leaves(), leaves(3600)]).toEqual([true, false])
})
