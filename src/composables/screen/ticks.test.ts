/*
 * Ticks rows of a changing list and checks order, count and the all-ticked flag.
 */
import { expect, it } from 'vitest'
import { ref } from 'vue'
import { useTicks } from './ticks'

it('counts the ticks of the rows that are there', () => {
  const rows = ref(['a', 'b', 'c'])
  const ticks = useTicks(rows, (row) => row)
  expect(ticks.isAll).toBe(false)
  ticks.toggle('c')
  ticks.toggle('a')
  expect(ticks.ids).toEqual(['c', 'a'])
  rows.value = ['a']
  // The tick of c is hidden, not lost: it counts again, in its old place, once the row is back.
  expect([ticks.ids, ticks.count, ticks.isAll]).toEqual([['a'], 1, true])
  rows.value = ['a', 'b', 'c']
  expect(ticks.ids).toEqual(['c', 'a'])
  ticks.all()
  expect(ticks.ids).toEqual(['a', 'b', 'c'])
  ticks.toggle('b')
  expect(ticks.isTicked('b')).toBe(false)
  ticks.none()
  rows.value = []
  expect([ticks.count, ticks.isAll]).toEqual([0, false])
})
