import { expect, it } from 'vitest'
import { matchContained, matchExact } from './match'

const rows = [{ id: 'EQ-1', name: 'Crane' }, { id: 'EQ-12', name: '' }, { id: null }] as {
  id: string
  name?: string
}[]

it('matches codes exactly in any case, or as a part of the text', () => {
  expect(matchExact(rows, ' eq-12 ', ['id'])).toEqual([rows[1]])
  expect(matchExact(rows, 'crane', ['id', 'name'])).toEqual([rows[0]])
  expect(matchExact(rows, ' ', ['id', 'name'])).toEqual([])
  expect(matchContained(rows, 'see EQ-12', 'id')).toEqual([rows[0], rows[1]])
  expect(matchContained(rows, 'eq-12', 'id')).toEqual([])
})
