import { expect, test } from 'vitest'
import { fittingZoom } from './view'

const middle = { x: 100, y: 100 }
const room = { x: 300, y: 200 }

test.each([
  ['one place', [middle], 17, 17],
  ['what fits just so', [{ x: 101, y: 100 }], 7, 7],
  ['what is too wide', [{ x: 102, y: 100 }], 7, 6.23],
  ['what is too high', [{ x: 102, y: 102 }], 7, 5.64],
  ['half the world', [{ x: 200, y: 100 }], 17, 5],
])('%s comes into sight', (_, points, closest, expected) =>
  expect(fittingZoom({ zoom: closest, middle, points, room })).toBeCloseTo(expected, 2),
)
