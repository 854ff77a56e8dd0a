/*
 * Feeds changed lists to the grouping together with the groups made before, and compares the id
 * and size of each group that results.
 */
import { expect, test } from 'vitest'
import { inGroups, type RowGroup } from './row-groups'

const numbers = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => from + index)
/**
 * Without earlier groups, 25 rows give the ids 1, 2 and 3 with 10, 10 and 5 rows.
 */
const first = inGroups(numbers(1, 25), String)
const shape = (groups: RowGroup<number>[]) => groups.map(({ id, rows }) => [id, rows.length])

test.each<[string, number[], number[][]]>([
  [
    'a further page fills the last group first',
    numbers(1, 40),
    [
      [1, 10],
      [2, 10],
      [3, 10],
      [4, 10],
    ],
  ],
  [
    'a new row on top moves no other',
    numbers(0, 25),
    [
      [4, 1],
      [1, 10],
      [2, 10],
      [3, 5],
    ],
  ],
  [
    'a row that goes moves no other',
    numbers(2, 25),
    [
      [1, 9],
      [2, 10],
      [3, 5],
    ],
  ],
  [
    'rows turned round stay together',
    numbers(1, 25).toReversed(),
    [
      [3, 5],
      [2, 10],
      [1, 10],
    ],
  ],
  [
    'another list starts afresh',
    numbers(51, 65),
    [
      [4, 10],
      [5, 5],
    ],
  ],
])('%s', (_, rows, expected) => {
  // A row 0 on top is unknown and opens group 4; row 1 then returns to group 1 instead of filling
  // group 4.
  const groups = inGroups(rows, String, first)
  expect(groups.flatMap((group) => group.rows)).toEqual(rows)
  expect(groups.map(({ start }) => rows[start])).toEqual(groups.map((group) => group.rows[0]))
  expect(shape(groups)).toEqual(expected)
})
