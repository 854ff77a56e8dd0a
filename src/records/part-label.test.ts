/*
 * Compares the whole result of readPartLabel, so a row also pins the fields that stay ''.
 */
import { expect, test } from 'vitest'
import { readPartLabel } from './part-label'

// In the second row the blank before the colon keeps `loc : a` from matching a key, so the place
// stays ''.
test.each([
  ['SPARE:SP-9|PART:P-100|LOC:A-01|BATCH:B24', 'P-100', 'A-01', 'B24'],
  ['spare:sp-9 , loc : a', 'sp-9', '', ''],
  ['{"spare_part_code":"P-7","bin_code":"B-2","batch_no":"L7"}', 'P-7', 'B-2', 'L7'],
  ['{"bin_code":"B-2"}', '', 'B-2', ''],
  ['P-100', 'P-100', '', ''],
  // What stands behind a key is a whole code.
  ['CODE:ED-50/6', 'ED-50/6', '', ''],
  // No key fits.
  ['P-1:B:C', 'P-1', '', 'B:C'],
  ['P-1|B24', 'P-1', '', 'B24'],
  // A place has a code of its own.
  ['BIN_CODE:7', '', '7', ''],
  ['LOCATION_CODE:7;SKU:P-1', 'P-1', '7', ''],
  ['WAREHOUSE_CODE:W1|CODE:P-1', 'P-1', 'W1', ''],
])('%s names part "%s" in place "%s" of batch "%s"', (text, partCode, locationCode, batch) => {
  expect(readPartLabel(text)).toEqual({ partCode, locationCode, batch })
})

test('is read as the server reads it before anything else', () => {
  // X is no key, so the text splits into code X and batch L1; an empty known batch leaves L1
  // standing.
  const label = (known: object) => readPartLabel('X:L1', { code: '', batch: '', ...known })
  expect([label({ code: '6308' }), label({ code: '6308', batch: 'B24' })]).toMatchObject([
    { partCode: '6308', batch: 'L1' },
    { partCode: '6308', batch: 'B24' },
  ])
})
