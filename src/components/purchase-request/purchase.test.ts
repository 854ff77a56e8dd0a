import { expect, it } from 'vitest'
import { readReceipts, receivedOf } from './purchase'

it('reads receipts in every form, and a progress without a list as none', () => {
  const [receipt, line] = [{ id: 'R' }, { ordered_qty: 1 }]
  expect(readReceipts({ items: [receipt], progress: { items: [line] } })).toEqual({
    receipts: [receipt],
    progress: [line],
  })
  for (const reply of [[receipt], { data: [receipt], progress: {} }, { history: [receipt], progress: null }])
    expect(readReceipts(reply)).toEqual({ receipts: [receipt], progress: [] })
  expect(readReceipts(null)).toEqual({ receipts: [], progress: [] })
})

it.each([
  [{ ordered_qty: 5, received_qty: 2, remaining_qty: 5 }, 2],
  [{ ordered_qty: 5, received_qty: null }, 0],
  [{ ordered_qty: 5, remaining_qty: 1 }, 4],
  [{ ordered_qty: 5, remaining_qty: 7 }, 0],
])('of %o has arrived %d', (line, arrived) => expect(receivedOf(line)).toBe(arrived))
