/*
 * Sorts small lists with inPlanOrder and compares the joined ids, so each expected string spells
 * the whole order.
 */
import { expect, it } from 'vitest'
import type { WorkOrder } from '@/types'
import { inPlanOrder } from './plan-order'

const order = (work_order_id: string, more: Partial<WorkOrder> = {}) => ({ work_order_id, ...more })

// In the first row null reads as 0, '2' as 2 and no field at all as Infinity, which gives a, b, c.
it.each<[string, WorkOrder[], string]>([
  [
    'the plan, an empty place first',
    [order('c'), order('b', { seq: '2' }), order('a', { sort_order: null })],
    'abc',
  ],
  ['a place that is no number', [order('b', { sequence: 'x', seq: 3 }), order('a', { sequence: 1 })], 'ab'],
  ['names by their numbers', [order('b', { equipment_name: 'EQ-10' }), order('a', { title: 'eq-2 ' })], 'ab'],
  ['no name first, then the id', [order('c', { title: 'A' }), order('b'), order('a')], 'abc'],
])('sorts by %s', (_, orders, sorted) => {
  expect(
    inPlanOrder(orders)
      .map(({ work_order_id }) => work_order_id)
      .join(''),
  ).toBe(sorted)
})
