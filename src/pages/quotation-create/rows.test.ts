/*
 * Checks the rows of a quotation with plain data: how stored items, findings and parts become
 * rows, how rows form groups, and what form and body make of them. Most tests build rows with
 * `stored`, pass them through one function and compare a few fields. Only the last one needs
 * texts, since it compares the messages that keep a form from being saved.
 */
import { expect, it } from 'vitest'
import type { ReportFinding } from '@/components/quotation/findings'
import type { SparePartOption } from '@/types'
import { ensureTexts, initLocale } from '@/utils/i18n'
import { emptyForm, formOf, formProblem, quotationBody, totalOf } from './form'
import {
  addRow,
  buildEditableItem,
  groupRows,
  newRows,
  removeRow,
  takePart,
  type QuotationEditorRow,
} from './rows'

/**
 * Rows that share this source fall into one group, unless `more` names another work order.
 */
const source = { source_report_id: 'AR-1', source_work_order_id: 'WO-1', component_equipment_id: 'HOIST' }
const stored = (id: string, more: object = {}) => buildEditableItem({ id, ...source, ...more }, 0)
const part = (id: string, more: object) =>
  ({ spare_part_id: id, name: id, ...more }) as unknown as SparePartOption

it('opens what is stored as it was', () => {
  const row = stored('1', {
    quantity: 0,
    unit_price: '12.50',
    before_photo_urls: [],
    before_images: [{ url: '/a' }],
  })
  // The quantity 0 stays, as only a missing one becomes 1. The price goes through `Number`, so
  // '12.50' comes back as '12.5'. An empty `before_photo_urls` must not hide the photo in
  // `before_images`.
  expect([row.quantity, row.unit_price, row.before]).toEqual(['0', '12.5', ['/a']])
})

it('offers nothing anew that was replaced or cancelled', () => {
  const items = ['draft', 'replaced', 'Cancelled', undefined].map((status) => ({
    status,
    quantity: 1,
    unit_price: 10,
  }))
  // Two of the four count, the draft and the one without a status: 2 × 1 × 10 = 20. The capital in
  // 'Cancelled' makes no difference.
  expect(totalOf(formOf({ items }))).toBe(20)
})

it('takes each finding once', () => {
  const finding = (id: string) =>
    ({ report: 'AR-1', result_id: id, photos: [{ url: `/${id}` }, {}] }) as ReportFinding
  // The second 'a' goes although no row existed before: `newRows` notes a key as soon as it has
  // let it through.
  const first = newRows([], [finding('a'), finding('a'), finding('b')])
  expect(first.map((row) => row.before)).toEqual([['/a'], ['/b']])
  // 'b' has its row already. The other finding has no `result_id`, so its key is put together from
  // report, work order and an empty item.
  expect(
    newRows(first, [finding('b'), { report: 'AR-1', work_order_id: 'WO-1' }]).map((row) => row._sourceKey),
  ).toEqual(['AR-1::WO-1::'])
})

it('keeps the photos of each row, and hands on those of the first when it goes', () => {
  const rows = [
    stored('1', { after_images: ['/1'] }),
    stored('2', { after_images: ['/2', '/1'] }),
    stored('3'),
  ]
  // The group shows '/1' once, though two of its rows have it.
  expect(groupRows(rows).map((group) => group.photos.after)).toEqual([['/1', '/2']])
  const form = { ...emptyForm(), rows }
  // What is sent is the list of the single row, not that of the group, and an empty list is sent
  // as undefined.
  expect(quotationBody(form, []).items.map((item) => item.after_photo_urls)).toEqual([
    ['/1'],
    ['/2', '/1'],
    undefined,
  ])
  // The second row has no heir, so '/2' goes with it.
  expect(removeRow(rows, rows[1]!).map((row) => row.after)).toEqual([['/1'], []])
  // The heir gets the photos of the removed row first, then its own without the double '/1'.
  expect(removeRow(rows, rows[0]!).map((row) => row.after)).toEqual([['/1', '/2'], []])
})

it('puts another part below its group, and one that stands alone at the end', () => {
  const rows = [stored('1', { before_images: ['/1'] }), stored('2', { source_work_order_id: 'WO-2' })]
  const [more, key] = addRow(rows, groupRows(rows)[0])
  // The group ends at index 0, so the new row goes to index 1, before the row of the other work
  // order.
  expect(more.map((row) => row._rowKey)).toEqual([rows[0]!._rowKey, key, rows[1]!._rowKey])
  // Photos and source come from the leader, the part does not.
  expect([more[1]!.before, more[1]!.source_report_id, more[1]!.part_id]).toEqual([['/1'], 'AR-1', null])
  // Without a group the new row gets a key of its own and forms a third group.
  expect(groupRows(addRow(more)[0]).map((group) => group.rows.length)).toEqual([2, 1, 1])
})

it('changes code, specification and price with the part, but no price that somebody typed', () => {
  const row: QuotationEditorRow = stored('1')
  takePart(
    row,
    part('A', { part_no: 'A-1', part_spec: 'M8', current_cost: null, cost_price: 50, unit_price: 60 }),
  )
  // A `current_cost` of null is passed over, and `cost_price` comes before `unit_price`: 50, not
  // 60.
  expect([row.part_code, row.part_spec, row.unit_price]).toEqual(['A-1', 'M8', '50'])
  takePart(row, part('B', { current_cost: 0, cost_price: 70 }))
  // A `current_cost` of 0 is present, so it hides the 70 and leaves the field empty. B names
  // neither code nor specification, and those of A must not stay with it.
  expect([row.part_code, row.part_spec, row.unit_price]).toEqual([null, null, ''])
  row.unit_price = '12'
  takePart(row, part('C', { unit_price: 9 }))
  // '12' is neither 0 nor the price that B brought, so it counts as typed.
  expect(row.unit_price).toBe('12')
})

it.each([
  ['goes with the part when it was its own', 50, '9'],
  ['stays when it was agreed on', 45, '45'],
])('the price of a saved row %s', (_, unit_price, price) => {
  const row = stored('1', { part_id: 'A', unit_price })
  // A stored row has an empty `price_of_part`, so only the former part can tell: its price of 50
  // equals the first row's, but not the 45 of the second.
  takePart(row, part('B', { unit_price: 9 }), part('A', { unit_price: 50 }))
  expect(row.unit_price).toBe(price)
})

it('names what keeps a quotation from being saved, and reckons nothing false', async () => {
  await initLocale()
  await ensureTexts()
  const form = { ...emptyForm(), service_charge: '100' }
  const problems = [formProblem(form)]
  form.period.choice = 'C-1'
  problems.push(formProblem(form))
  form.rows = [stored('1', { unit_price: 12.5, quantity: 2 })]
  problems.push(formProblem(form))
  form.rows[0]!.part_id = 'A'
  // 2 × 12.5 for the row and 100 for the service make 125.
  expect([formProblem(form), totalOf(form)]).toEqual(['', 125])
  form.rows[0]!.quantity = '0'
  problems.push(formProblem(form))
  // '1,200' is not read as a number. The total then has to be NaN, so that no wrong sum is shown.
  Object.assign(form.rows[0]!, { quantity: '2', unit_price: '1,200' })
  problems.push(formProblem(form))
  expect(problems).toEqual([
    'Please select a customer',
    'Please add at least one item',
    'Source report items must select a spare part',
    'Items 1: Quantity must be greater than 0',
    expect.stringContaining('Items 1 · Unit Price'),
  ])
  expect(totalOf(form)).toBeNaN()
})
