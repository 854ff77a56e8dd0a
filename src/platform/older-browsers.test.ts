/*
 * Calls each replacement and the list's own method with the same arguments, expects equal results,
 * and at the end an unchanged list.
 */
import { expect, it } from 'vitest'
import { ofArrays } from './older-browsers'

it('gives older browsers what newer ones do', () => {
  const list = [3, 10, 2, 10, 1]
  const isTen = (value: unknown) => value === 10
  const isNone = () => false
  // One argument list for each call. Index 9 lies past the end; `toSorted` without a comparison
  // sorts as text: 1, 10, 10, 2, 3.
  const tries = {
    at: [[1], [-1], [9]],
    findLast: [[isTen], [isNone]],
    findLastIndex: [[isTen], [isNone]],
    toReversed: [[]],
    toSorted: [[], [(one: number, other: number) => one - other]],
    toSpliced: [
      [1, 0, 7],
      [1, 2],
      [9, 0, 7],
    ],
  }
  for (const [name, all] of Object.entries(tries) as [keyof typeof ofArrays, never[]][]) {
    for (const one of all) {
      expect((ofArrays[name] as Function).apply(list, one)).toEqual((list[name] as Function).apply(list, one))
    }
  }
  expect(list).toEqual([3, 10, 2, 10, 1])
})
