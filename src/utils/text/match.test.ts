/*
 * Checks how codes and typed words are found in rows and texts, first as written and then with
 * letters of their usual width.
 */
import { expect, it } from 'vitest'
import { anyHolds, matchContained, matchExact, spellings } from './match'

const rows = [{ id: 'EQ-1', name: 'Crane' }, { id: 'EQ-12', name: '' }, { id: null }] as {
  id: string
  name?: string
}[]

it('matches codes exactly in any case', () => {
  expect(matchExact(rows, ' eq-12 ', ['id'])).toEqual([rows[1]])
  expect(matchExact(rows, 'crane', ['id', 'name'])).toEqual([rows[0]])
  // The empty name of EQ-12 must not equal a blank code, though both are '' after trimming.
  expect(matchExact(rows, ' ', ['id', 'name'])).toEqual([])
})

it('looks past the width of letters, but takes the code that is written so before others', () => {
  const wide = [{ id: 'QD-1' }, { id: 'ＱＤ－１' }]
  expect([anyHolds(['吊车（20t）'], '(20T)'), anyHolds(['クレーン'], 'ｸﾚｰﾝ')]).toEqual([true, true])
  expect([matchExact(wide, 'ｑｄ－１', ['id']), matchContained(wide, '设备ＱＤ－１', 'id')]).toEqual([
    [wide[1]],
    wide[1],
  ])
  // The code mixes both widths and equals neither row as written, so the plain forms decide and
  // both rows match.
  expect([matchExact(wide, 'QD－1', ['id']), matchContained(wide.slice(0, 1), '设备ＱＤ－１', 'id')]).toEqual(
    [wide, wide[0]],
  )
  expect(spellings('ＱＤ', '7')).toEqual(['ＱＤ', '7', 'QD'])
})

// A letter, digit or hyphen beside a code makes it part of a longer one; 设备 and 号 don't. In
// "EQ-13, EQ-1" the first hit fails on the 3 and the search goes on.
it.each([
  ['see EQ-12', 'EQ-12'],
  ['EQ-1/EQ-12', 'EQ-12'],
  ['设备EQ-1号', 'EQ-1'],
  ['EQ-13, EQ-1', 'EQ-1'],
  ['EQ-1-MOTOR', undefined],
  ['XEQ-1', undefined],
  ['eq-12', undefined],
])('finds in "%s" the longest code that stands there whole: %s', (text, id) => {
  expect(matchContained(rows, text, 'id')?.id).toBe(id)
})
