/*
 * Feeds a few hand-made lines to the two grouping functions and compares the rows they make. The
 * lines are chosen for their gaps: missing names, a missing equipment, a count that is no number.
 */
import { expect, it } from 'vitest'
import { groupFindings, groupInspections } from './report'

it('puts inspections together by group, then by equipment, each under its name', () => {
  const line = (id: string, more: object) => ({ source_work_order_id: id, pass_count: 2, ...more })
  // Z is the root of the group, so WO-3 gives it the name Crane although the Hoist of WO-1 comes
  // first.
  const group = { hierarchy_group_id: 'HG-1', hierarchy_root_equipment_id: 'Z' }
  const rows = groupInspections([
    line('WO-1', { ...group, equipment_id: 'X', equipment_name: 'Hoist', inspection_date: '2026-03-09' }),
    line('WO-2', { equipment_id: 'Y', equipment_name: 'Lift', inspection_date: '2026-03-04T23:00:00Z' }),
    line('WO-3', { ...group, equipment_id: 'Z', equipment_name: 'Crane', inspection_date: '2026-03-02' }),
    line('WO-4', { equipment_id: 'Y', inspection_date: '2026-03-04', pass_count: 'many' }),
    line('WO-9', { source_bill_code: 'DJ-9' }),
    line('WO-9', {}),
  ])
  const ids = ({ orders }: (typeof rows)[number]) => orders.map((order) => order.work_order_id).join()
  // The time of WO-2 is cut off, which leaves one day for the Lift, and "many" counts as 0. The
  // two lines of WO-9 have no equipment and stay apart in spite of their common order.
  expect(rows.map((row) => [row.name, row.group, ids(row), row.days, row.pass])).toEqual([
    ['Crane', 'HG-1', 'WO-1,WO-3', '2026-03-02 ~ 2026-03-09', 4],
    ['Lift', '', 'WO-2,WO-4', '2026-03-04', 2],
    ['DJ-9', '', 'WO-9', '', 2],
    ['WO-9', '', 'WO-9', '', 2],
  ])
  // The report counts finished inspections, also when nobody can ask how their group stands.
  expect(rows[0]!.orders[0]).toMatchObject({ equipment_name: 'Hoist', status: 'completed' })
})

it('puts findings together by the equipment as a whole', () => {
  const groups = groupFindings([
    { equipment_group_id: 'G', equipment_group_name: 'Crane', component_equipment_name: 'Hoist' },
    { equipment_name: 'Lift', component_equipment_name: 'Lift' },
    { equipment_group_id: 'G', component_equipment_name: 'Cabinet' },
    {},
  ])
  // The Cabinet joins the Crane by the id alone. A part named like the whole is left empty, and a
  // finding that names nothing goes under "-".
  expect(groups.map(({ name, findings }) => [name, ...findings.map((one) => one.part)])).toEqual([
    ['Crane', 'Hoist', 'Cabinet'],
    ['Lift', ''],
    ['-', ''],
  ])
})
