/*
 * Checks how far the map moves away until its points fit, and which markers keep their names where
 * two would overlap.
 */
import { expect, test } from 'vitest'
import { withRoom } from './crowd'
import { fittingZoom } from './view'

const middle = { x: 100, y: 100 }
const room = { x: 300, y: 200 }

// Two pixels beside the middle need 4 of 300: log2(300 / 4) is 6.23. Two above it need 4 of 200,
// thus 5.64. The last row would give 0.58 and is held at 5.
test.each([
  ['one place', [middle], 17, 17],
  ['what fits just so', [{ x: 101, y: 100 }], 7, 7],
  ['what is too wide', [{ x: 102, y: 100 }], 7, 6.23],
  ['what is too high', [{ x: 102, y: 102 }], 7, 5.64],
  ['half the world', [{ x: 200, y: 100 }], 17, 5],
])('%s comes into sight', (_, points, closest, expected) =>
  expect(fittingZoom({ zoom: closest, middle, points, room })).toBeCloseTo(expected, 2),
)

test('names that would lie on other markers are left out, but never that of the chosen one', () => {
  const at = (x: number, y: number) => ({ x, y, width: 100, height: 66, pin: { width: 28, height: 28 } })
  const [alone, beside, above] = [at(500, 500), at(60, 100), at(60, 55)]
  expect(withRoom([at(0, 100), alone, beside])).toEqual([true, true, false])
  expect(withRoom([at(0, 100), { ...beside, isInFront: true }])).toEqual([false, true])
  expect(withRoom([beside, above])).toEqual([false, true])
})
