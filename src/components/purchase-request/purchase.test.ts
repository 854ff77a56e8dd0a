/*
 * Checks that a told quantity wins, null counts as 0, and 5 ordered with 7 remaining never goes
 * negative.
 */
import { expect, it } from 'vitest'
import { receivedOf } from './purchase'

it.each([
  [{ ordered_qty: 5, received_qty: 2, remaining_qty: 5 }, 2],
  [{ ordered_qty: 5, received_qty: null }, 0],
  [{ ordered_qty: 5, remaining_qty: 1 }, 4],
  [{ ordered_qty: 5, remaining_qty: 7 }, 0],
])('of %o has arrived %d', (line, arrived) => expect(receivedOf(line)).toBe(arrived))
