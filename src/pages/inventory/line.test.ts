/*
 * Checks the judgements on one line of an equipment count: which line a scanned label means, which
 * tags tell its differences, and what a finding sends and shows. All lines are built by one helper
 * that uses the equipment's code as the line's id too.
 */
import { describe, expect, test } from 'vitest'
import { findingOf, lineOnLabel, resultTags, type EquipmentLine } from './line'

const line = (equipment_id: string, fields: Partial<EquipmentLine> = {}): EquipmentLine => ({
  id: equipment_id,
  equipment_id,
  ...fields,
})

describe('a label means', () => {
  // The codes contain one another: EQ1 stands in EQ12 and in EQ1-MOTOR-01. A plain search for EQ1
  // would take the wrong piece, and a label for EQ1-BRAKE-01 must find none of them.
  const lines = ['EQ1', 'EQ12', 'EQ1-MOTOR-01', '吊 1'].map((id) => line(id))
  test.each([
    ['EQ12', 'EQ12'],
    ['EQ1-MOTOR-01', 'EQ1-MOTOR-01'],
    ['https://a.example/equipment/EQ1?from=EQ12', 'EQ1'],
    ['%E5%90%8A%201', '吊 1'],
    ['设备EQ12 (EQ1)', 'EQ12'],
    // Components and pieces that aren't counted here.
    ['EQ1-BRAKE-01', undefined],
    ['EQ10', undefined],
    ['eq1', undefined],
  ])('%s: %s', (text, id) => expect(lineOnLabel(lines, text)?.id).toBe(id))
})

// In the second row 运行 and running are the same state, so the recorded mismatch leaves no tag. In
// the third the place differs although the result says matched, so both are shown.
test.each([
  [{}, ['pending']],
  [{ result: 'status_mismatch', expected_status: '运行', actual_status: 'running' }, []],
  [
    { result: 'matched', expected_location_id: 'A', actual_location_id: 'B' },
    ['matched', 'location_mismatch'],
  ],
  [
    { result: 'location_mismatch', actual_location_id: 'B', expected_status: 'IDLE', actual_status: '故障' },
    ['location_mismatch', 'status_mismatch'],
  ],
])('%o shows %o', (fields, words) => {
  const names: Record<string, string> = {
    pending: 'neutral',
    matched: 'success',
    location_mismatch: 'warning',
    status_mismatch: 'warning',
  }
  expect(resultTags(line('EQ1', fields)).map(({ tone }) => tone)).toEqual(words.map((word) => names[word]))
})

test('a finding is judged on the phone until the server has done it', () => {
  const crane = line('EQ1', { expected_location_id: 'A', expected_status: 'RUNNING' })
  const found = (place: string, status: string) => findingOf(crane, { place, status, remark: '' }, 'Hall')
  // 运行 is sent as it was chosen, yet reads as the same state as RUNNING, so the finding matches.
  // The empty remark goes out as null.
  expect(found('A', '运行')).toEqual([
    { actual_location_id: 'A', actual_status: '运行', remark: null },
    { actual_location_name: 'Hall', result: 'matched' },
  ])
  // Place and state both differ here. The place is judged first and gives the one result.
  expect(found('B', '故障')[1].result).toBe('location_mismatch')
  expect(found('', '运行')).toMatchObject([{ actual_location_id: null }, { result: 'location_mismatch' }])
  expect(found('A', '故障')[1].result).toBe('status_mismatch')
})
