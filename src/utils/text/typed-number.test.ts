/*
 * Checks typedNumber against samples of typed text.
 */
import { expect, it } from 'vitest'
import { typedNumber } from './typed-number'

it('reads what was typed, and makes no other number of what it can’t read', () => {
  const texts = [
    ' 12.50 ',
    '1,5',
    '0,125',
    '.5',
    '5.',
    '5,',
    '0',
    '１２．５',
    '12。5',
    '1,200',
    '1,200.50',
    '-5',
    '1.2.3',
    '5 kg',
    '1e3',
    '.',
  ]
  // Results pair with `texts` by position: nine numbers, then NaN from '1,200' on; toEqual takes
  // NaN as equal to NaN.
  expect(texts.map((text) => typedNumber(text))).toEqual([
    12.5,
    1.5,
    0.125,
    0.5,
    5,
    5,
    0,
    12.5,
    12.5,
    ...Array.from({ length: 7 }, () => NaN),
  ])
  expect(typedNumber(' ')).toBe(0)
})
