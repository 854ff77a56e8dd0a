/*
 * Checks which line of a count a scanned label leads to, and how a difference is judged. Of the
 * two tables over the same four lines, the first expects a single line, the second a search word
 * and the reason why no line was picked.
 */
import { describe, expect, test } from 'vitest'
import { differenceOf, findScannedItem, resultOf, type PartLine } from './line'

const line = (id: string, part_no: string, place: string, fields: Partial<PartLine> = {}): PartLine => ({
  id,
  spare_part_id: `SP-${id}`,
  part_no,
  location_name: place,
  ...fields,
})

describe('a scan means', () => {
  // P-100 is the whole number of two lines and also part of P-1007, just as A-1 is part of A-10.
  const lines = [
    line('1', 'P-100', 'A-1'),
    line('2', 'P-100', 'A-10'),
    line('3', 'P-1007', 'B-2', { part_name: '轴承' }),
    line('4', 'Q-5', 'B-2'),
  ]
  test.each([
    ['the part in its bin', 'p-100', 'A-1', '1'],
    ['the only part that has the code in its number', '007', '', '3'],
    ['the only line of the part, also in another bin', 'Q-5', 'A-1', '4'],
    ['a part by its name', '轴承', '', '3'],
  ])('%s', (_, partCode, locationCode, id) => {
    expect(findScannedItem(lines, { partCode, locationCode })).toEqual({ line: lines[Number(id) - 1] })
  })

  test.each([
    ['P-100', '', 'several', 'P-100'],
    ['P-100', 'C-9', 'several', 'P-100'],
    ['X', '', 'none', 'X'],
    ['', 'b-2', 'place', 'b-2'],
    ['', 'C-9', 'none', 'C-9'],
  ])('the list for part "%s" in place "%s": %s', (partCode, locationCode, found, keyword) => {
    expect(findScannedItem(lines, { partCode, locationCode })).toEqual({ found, keyword })
  })
})

test('a count is judged without the traces of binary fractions', () => {
  // 0.1 + 0.2 is slightly more than 0.3, so without rounding the first pair would be a deficit.
  expect([differenceOf(0.3, 0.1 + 0.2), differenceOf(2, 3.5)].map(resultOf)).toEqual(['matched', 'deficit'])
})
