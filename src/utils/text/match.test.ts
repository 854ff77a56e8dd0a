import { expect, it } from 'vitest'
import { matchContained, matchExact } from './match'

const rows = [{ id: 'EQ-1', name: 'Crane' }, { id: 'EQ-12', name: '' }, { id: null }] as {
  id: string
  name?: string
}[]

it('matches codes exactly in any case', () => {
  expect(matchExact(rows, ' eq-12 ', ['id'])).toEqual([rows[1]])
  expect(matchExact(rows, 'crane', ['id', 'name'])).toEqual([rows[0]])
  expect(matchExact(rows, ' ', ['id', 'name'])).toEqual([])
})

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
