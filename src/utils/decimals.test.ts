/*
 * Checks rounding, and the money texts, on amounts that binary fractions miss.
 */
import { expect, test } from 'vitest'
import { rounded } from './decimals'
import { money } from './text/format'

test.each([
  [4.1 - 1.4, 2.7],
  [0.1 + 0.2, 0.3],
  [1_000_000.1 - 1_000_000, 0.1],
  [2.7 - 4.1 + 1.4, 0],
  [4_006_381_333_931, 4_006_381_333_931],
])('takes what a computer adds out of %d', (reckoned, quantity) => expect(rounded(reckoned)).toBe(quantity))

// 1.005 * 100 is 100.49999999999999, which Math.round alone would take down to 100.
test.each([
  [0.5 * 12.35, '¥6.18'],
  [1.005, '¥1.01'],
  [3 * 0.615 + 8_000_000, '¥8000001.85'],
  [6.1749, '¥6.17'],
  [NaN, '-'],
])('writes %d as %s', (amount, text) => expect(money(amount)).toBe(text))
