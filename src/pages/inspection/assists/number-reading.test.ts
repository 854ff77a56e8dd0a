/*
 * Pins down in tables how replies of many shapes become one text, how a spoken number is found,
 * and how a recording's format is named.
 */
import { expect, it } from 'vitest'
import { audioFormat, extractOCRText, extractSpokenText, firstNumber } from './number-reading'

// A direct value or text is kept whole, unit included. Only pieces such as '表' and '-3.25 MPa' are
// joined and searched for a number.
it.each([
  [{ recognized_value: 0 }, 'meter_reading', '0'],
  [{ recognized_value: 12.5 }, 'meter_reading', '12.5'],
  [{ recognized_text: '读数 -3.25 MPa' }, 'meter_reading', '读数 -3.25 MPa'],
  [{ words_result: [{ words: '表' }, { words: '-3.25 MPa' }] }, 'meter_reading', '-3.25'],
  [{ words_result: [{ words: 'A' }, { words: 'B' }] }, 'text_general', 'A B'],
  [{ words: ['A', { text: 'B' }] }, 'text_general', 'A B'],
  [{ result: 7 }, 'text_general', '7'],
  [null, 'meter_reading', ''],
] as const)('a picture: %j as %s is %j', (reply, type, text) => {
  expect(extractOCRText(reply, type)).toBe(text)
})

// Covers a reply that is itself a JSON string, and one without any text.
it.each([
  [{ data: { text: '温度 23.5 度' } }, '温度 23.5 度'],
  ['{"transcript":"好"}', '好'],
  [{ result: ['漏', '油'] }, '漏油'],
  [{ text: { content: '好' } }, '好'],
  [{}, ''],
])('a recording: %j says %j', (reply, text) => {
  expect(extractSpokenText(reply)).toBe(text)
})

// A comma counts only before groups of three digits: '1,250.5' gives '1250.5', but '3,5' stops at
// '3'.
it.each([
  ['零下 -3.5 度', '-3.5'],
  ['负3.5度', '-3.5'],
  ['零下12度', '-12'],
  ['Minus 4', '-4'],
  ['压力 1,250.5', '1250.5'],
  ['3,5', '3'],
  ['大约23.5', '23.5'],
  ['没有', ''],
])('finds the number that was said in %j', (text, value) => {
  expect(firstNumber(text)).toBe(value)
})

it('names the format of a recording', () => {
  expect(['local://1/a.AAC', 'a.mp3', 'a.wav', 'a'].map(audioFormat)).toEqual(['m4a', 'mp3', 'wav', 'wav'])
})
