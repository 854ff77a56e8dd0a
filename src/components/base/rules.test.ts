/*
 * Checks three helpers without mounting anything: the search among options, the steps of a number
 * and the telling of a list's end.
 */
import { expect, it, vi } from 'vitest'
import { endWatcher } from './scroll-end'
import { filterOptions } from './select-options'
import { stepped } from './stepper'

it('finds options by what they are searched in, in any case', () => {
  const options = [
    { value: 'C-1', label: 'Harbour' },
    { value: 'C-2', label: '华东制造' },
    { value: 'c-3', label: 'Mill', hint: 'M-3' },
  ]
  const values = (...args: Parameters<typeof filterOptions> extends [unknown, ...infer R] ? R : never) =>
    filterOptions(options, ...args).map(({ value }) => value)
  expect(values('  ')).toHaveLength(3)
  expect(values('HARB ')).toEqual(['C-1'])
  // "c-" stands only in the values, which aren't searched unless `searchIn` names them.
  expect([values('c-'), values('m-3')]).toEqual([[], ['c-3']])
  // All three values match here, and `cap` cuts off the third.
  expect(values('c-', { searchIn: ({ value }) => [value], cap: 2 })).toEqual(['C-1', 'C-2'])
})

it.each([
  [null, 1, {}, 1],
  [null, 1, { start: 2 }, 2],
  [null, -1, {}, 0],
  [0.1, 1, { step: 0.2 }, 0.3],
  [5, 1, { max: 5 }, 5],
  [1, -1, { min: 1 }, 1],
] as const)('steps from %s by %i', (value, direction, rules, result) => {
  // In floating point 0.1 + 0.2 is 0.30000000000000004, so `toBe(0.3)` needs the rounding.
  expect(stepped(value, direction, rules)).toBe(result)
})

it('tells the end of a list once, until it is scrolled or grows', () => {
  const tell = vi.fn()
  const check = endWatcher(() => 60, tell)
  const fits = { scrollTop: 0, clientHeight: 500, scrollHeight: 500 }
  check(fits)
  check(fits)
  expect(tell).toHaveBeenCalledTimes(1)
  check({ ...fits, scrollHeight: 900 })
  // It has grown, but 900 - 500 - 0 leaves 400, more than the distance of 60.
  expect(tell).toHaveBeenCalledTimes(1)
  // 900 - 500 - 340 is exactly 60, which still counts as near.
  check({ ...fits, scrollHeight: 900, scrollTop: 340 })
  expect(tell).toHaveBeenCalledTimes(2)
  // A hidden screen has no height, and so no end.
  check({ scrollTop: 0, clientHeight: 0, scrollHeight: 0 })
  expect(tell).toHaveBeenCalledTimes(2)
})
