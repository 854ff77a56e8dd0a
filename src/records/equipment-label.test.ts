/*
 * Pins down which search words a scanned text yields, and in what order, and where
 * percent-decoding stops.
 */
import { expect, test } from 'vitest'
import { decodeScanned, scanKeywords } from './equipment-label'

test.each([
  ['EQ-1', ['EQ-1']],
  [
    'https://a.example/equipment/EQ-0001?src=qr',
    ['https://a.example/equipment/EQ-0001?src=qr', 'EQ-0001', 'EQ-0001?src=qr'],
  ],
  ['x?ID=EQ%2D2', ['x?ID=EQ%2D2', 'x?ID=EQ-2', 'EQ-2']],
  ['  ', []],
])('%s is looked for as %o', (text, words) => expect(scanKeywords(text)).toEqual(words))

test('is decoded twice at most, and not beyond a broken escape', () => {
  // Each pass strips one layer: '%2525252541' becomes '%25252541', then '%252541'.
  expect(['%25E5%258F%25B7', '100%', '%2525252541'].map(decodeScanned)).toEqual(['号', '100%', '%252541'])
})
