/*
 * Tests when a listed server record counts as a write whose answer was never seen: values, person
 * and time must fit, and equal sent writes claim their records first. The cases share one write
 * and vary the record, the sent writes or the clock.
 */
import { expect, it } from 'vitest'
import { noteServerTime } from '@/platform/network/server-clock'
import type { SentWrite } from '@/types'
import { hasArrived } from './arrival'

const at = (seconds: number) => Date.UTC(2026, 0, 5, 8, 0, seconds)
/**
 * `ahead: 0` keeps the slack at 5 seconds, so records from 07:59:55 to 08:00:15 fit.
 */
const write = {
  url: '/m',
  body: JSON.stringify({ part_id: 'P', quantity: 2, notes: '' }),
  fields: ['part_id', 'quantity', 'notes'],
  attempt: { from: at(0), to: at(10), ahead: 0 },
}
/**
 * Equal despite its form: '2.00' compares as a number, null as empty text.
 */
const record = { part_id: 'P', quantity: '2.00', notes: null, created_at: '2026-01-05T08:00:05Z' }
/**
 * Its span ends at 08:00:06, before that of `write`, so it claims the 08:00:05 record.
 */
const earlier: SentWrite = { ...write, id: '1', attempt: { from: at(-20), to: at(1), ahead: 0 } }
const user = { user_id: 'U-1', username: 'li', display_name: 'Li Wei' }

it.each([
  ['as it was written', record, true],
  ['without a field that lists leave out', { ...record, notes: undefined }, true],
  ['without the field that tells what it is', { ...record, part_id: undefined }, false],
  ['another quantity', { ...record, quantity: 3 }, false],
  ['by the user, in words', { ...record, user_name: 'Li Wei' }, true],
  ['by a colleague', { ...record, created_by: 'U-2' }, false],
  ['of a minute before', { ...record, created_at: '2026-01-05T07:59:00Z' }, false],
  ['in UTC without saying so', { ...record, created_at: '2026-01-05 08:00:05' }, true],
])('finds a write in the list: %s', (_, listed, isFound) => {
  expect(hasArrived(write, [listed], { user })).toBe(isFound)
})

it('leaves the records of other writes to them', () => {
  const late = { ...record, created_at: '2026-01-05T08:00:09Z' }
  expect(hasArrived(write, [record], { user, sent: [earlier] })).toBe(false)
  expect(hasArrived(write, [record, late], { user, sent: [earlier] })).toBe(true)
  const another = { ...earlier, url: '/other order' }
  expect(hasArrived(write, [record], { user, sent: [another] })).toBe(true)
})

it('goes by the clock of the server as soon as that is known', () => {
  // Without `ahead`, the slack is two minutes: too little for ten, until the server's clock is
  // noted.
  const attempt = { from: Date.now() + 600_000, to: Date.now() + 610_000 }
  const listed = [{ ...record, created_at: new Date().toISOString() }]
  expect(hasArrived({ ...write, attempt }, listed, { user })).toBe(false)
  noteServerTime(new Date(Date.now() - 600_000).toUTCString())
  expect(hasArrived({ ...write, attempt }, listed, { user })).toBe(true)
})
