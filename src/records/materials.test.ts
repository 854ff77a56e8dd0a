/*
 * Checks how differing records of booked parts come into one shape, and how saved and waiting
 * bookings join them.
 */
import { expect, it } from 'vitest'
import { mergeMaterials, readMaterials, waitingMaterial } from './materials'

// The 0 of the second record is present and so beats the 3 of its line, while 'many' is no number
// and becomes 0. The last has no id, so one is joined from code, empty batch, time and quantity.
it.each([
  [{ material_id: 7, spare_part_id: 'P-1', lot_no: 'B', quantity: '2' }, ['7', 'P-1', '', '', 2, 'B']],
  [
    { id: 1, quantity: 0, items: [{ partId: 'P-2', qty: 3, code: 'C', name: 'Belt' }] },
    ['1', 'P-2', 'C', 'Belt', 0, ''],
  ],
  [
    { id: 2, part: { part_id: 'P-3', code: 'D', name: 'Shoe' }, qty: 'many' },
    ['2', 'P-3', 'D', 'Shoe', 0, ''],
  ],
  [{ part_code: 'X', created: '2026-03-01' }, ['X--2026-03-01-0', '', 'X', '', 0, '']],
])('reads a booked part wherever its record holds it: %j', (record, read) => {
  // The null has to drop out before it is read as a record.
  const [found] = readMaterials([record, null])
  const { id, part_id, part_code, part_name, quantity, batch_no } = found!
  expect([id, part_id, part_code, part_name, quantity, batch_no]).toEqual(read)
})

it('adds what was saved once', () => {
  const merged = mergeMaterials(
    readMaterials([{ id: '7' }]),
    readMaterials([{ id: '7' }, { id: '8' }, { id: '8' }]),
  )
  expect(merged.map(({ id }) => id)).toEqual(['7', '8'])
})

it('shows a booking that waits, also when its body is lost', () => {
  const entry = { id: 'req', timestamp: 1, metadata: { type: 'material', workOrderId: 'W' } as const }
  expect(waitingMaterial(entry, {})).toMatchObject({
    id: 'offline_req',
    quantity: 0,
    created_at: '1970-01-01T00:00:00.001Z',
    offline: true,
  })
})
