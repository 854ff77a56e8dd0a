/*
 * Checks the plain functions behind purchase requests and their receipts: which lines are offered
 * for receiving, which line a label's code finds, what keeps a form from being sent, and what goes
 * out. No page or server takes part; each test hands in small objects and compares what comes
 * back. The two receiving fixtures are shared and only read, while the form tests build their own
 * lines, because they change them. Expected messages are compared as Chinese text, so the language
 * has to be ready first.
 */
import { beforeAll, expect, it } from 'vitest'
import * as store from '@/platform/storage/store'
import { ensureTexts, initLocale } from '@/utils/i18n'
import { emptyForm, emptyLine, formProblem, requestBody, takeDefaults, takePart } from './form'
import { itemCount, receivedPercent } from './list'
import { findLine, receiptLines, receiptProblem } from './receipt'

// The order matters: the language is stored before the locale starts, and the texts are awaited,
// or the comparisons with Chinese messages would fail.
beforeAll(async () => {
  store.set('kalvio_language', 'zh-CN')
  await initLocale()
  await ensureTexts()
})

/**
 * Both lines hold "B2" somewhere: the first in its name and part number, the second as its whole
 * part id. A search that took the first partial hit would tick the wrong line.
 */
const ordered = [
  { id: 'L-1', spare_part_id: 'SP-EQ10', spare_part_name: 'Seal for B2', part_no: '10-B2', unit_price: 5 },
  {
    id: 'L-2',
    spare_part_id: 'B2',
    spare_part_name: 'Bearing',
    part_no: '6205',
    quantity: 3,
    unit_price: 68,
  },
]
/**
 * L-1 has come in completely and L-2 still lacks 2 of 3. Neither entry has a part number or a
 * price, so those can only come from the ordered lines.
 */
const progress = [
  { request_item_id: 'L-1', spare_part_id: 'SP-EQ10', ordered_qty: 2, remaining_qty: 0 },
  {
    request_item_id: 'L-2',
    spare_part_id: 'B2',
    spare_part_name: 'Bearing',
    ordered_qty: 3,
    remaining_qty: 2,
  },
]

// With progress, L-1 drops out (0 remaining) and L-2 is prefilled with '2', the remaining quantity
// as text. Without progress both lines stay, but at '0', so nothing is booked unless somebody
// types it.
it('offers what is still to come, and all lines when nothing is', () => {
  expect(receiptLines(progress, ordered)).toMatchObject([
    { part_no: '6205', ordered_qty: 3, remaining_qty: 2, received_qty: '2', unit_price: '68' },
  ])
  expect(receiptLines([], ordered).map((line) => [line.request_item_id, line.received_qty])).toEqual([
    ['L-1', '0'],
    ['L-2', '0'],
  ])
})

// A whole code beats a partial one: "b2" is the Bearing's id, whatever its case or width. Parts of
// a code count too ("05" in 6205, "10" in 10-B2), then the name. An empty code finds nothing,
// though every text contains it.
it.each([
  ['b2', 'Bearing'],
  ['Ｂ２', 'Bearing'],
  ['05', 'Bearing'],
  ['10', 'Seal for B2'],
  ['seal', 'Seal for B2'],
  ['', undefined],
  ['nix', undefined],
])('a label with the code "%s" ticks %s', (code, name) => {
  expect(findLine(receiptLines([], ordered), code)?.spare_part_name).toBe(name)
})

it('names what keeps goods from being booked', () => {
  const [line] = receiptLines(progress, ordered)
  const problem = (change: object, place = 'S') =>
    receiptProblem({ lines: [{ ...line!, ...change }], store: place })
  // The store is asked for first, then a quantity above zero. With 2 remaining, '3' is too many;
  // with 0 remaining the same '3' passes, since a line without anything left to come sets no
  // limit.
  expect([
    problem({}, ''),
    problem({ received_qty: '0' }),
    problem({ received_qty: '3' }),
    problem({ received_qty: '3', remaining_qty: 0 }),
  ]).toEqual(['请选择入库仓库', '请填写至少一项数量', '数量超过未到货量: Bearing', ''])
  expect(problem({ received_qty: '1,200' })).toContain('Bearing · 本次数量')
  expect(problem({ unit_price: '-1' })).toContain('Bearing · 单价')
})

it('sends the lines that have a part, and a title made of them', () => {
  const form = emptyForm()
  expect(formProblem(form)).toBe('请至少选择一个备件')
  form.items = [
    { ...emptyLine(), spare_part_id: 'P-1', spare_part_name: 'Rope', quantity: '1', unit_price: '' },
    emptyLine(),
    { ...emptyLine(), spare_part_id: 'P-2', spare_part_name: 'Hook', quantity: '2.5', unit_price: '85' },
  ]
  // A title of blanks counts as none, so the body gets one made of the part names.
  form.title = '  '
  expect(formProblem(form)).toBe('')
  // The middle line has no part and is left out without a complaint; the empty price of the first
  // is sent as 0.
  expect(requestBody(form)).toMatchObject({
    title: '补货 - Rope、Hook',
    department_id: undefined,
    items: [
      { spare_part_id: 'P-1', quantity: 1, unit_price: 0 },
      { spare_part_id: 'P-2', quantity: 2.5, unit_price: 85 },
    ],
  })
  form.items[2]!.unit_price = '1,200'
  expect(formProblem(form)).toContain('Hook · 单价')
  // Hook's price is still unreadable here, yet Rope is named: the problem of the earlier line is
  // told first. An emptied quantity counts like 0 once the line has a part.
  for (const crossedOut of ['0', '']) {
    form.items[0]!.quantity = crossedOut
    expect(formProblem(form)).toBe('Rope：数量必须大于0')
  }
})

// A line without a part is dropped silently only while nothing would be lost with it. A price of
// '0' or an emptied quantity is no loss; a real price, even an unreadable one, another quantity or
// a name is. Such a line is called by its name, or else by its position counted from 1.
it.each([
  ['an untouched line', {}, ''],
  ['one as the server sends it', { unit_price: '0' }, ''],
  ['an emptied quantity', { quantity: '' }, ''],
  ['a price', { unit_price: '1234' }, '备件明细 #2：请选择备件'],
  ['a price that nobody can read', { unit_price: '1,200' }, '备件明细 #2：请选择备件'],
  ['a quantity', { quantity: '7' }, '备件明细 #2：请选择备件'],
  ['a name', { spare_part_name: 'Hook' }, 'Hook：请选择备件'],
])('asks for the part of a line that would be missing: %s', (_, entered, problem) => {
  const rope = { ...emptyLine(), spare_part_id: 'P-1', spare_part_name: 'Rope' }
  expect(formProblem({ ...emptyForm(), items: [rope, { ...emptyLine(), ...entered }] })).toBe(problem)
})

// Defaults fill only what nobody has typed. '1.0' stays although it equals the initial 1, because
// the text has changed. A price of 9 goes with the part it belonged to, but stays when the same
// part is chosen again.
it.each([
  ['a fresh line', {}, {}, ['20', '32']],
  ['a typed quantity', { quantity: '5' }, {}, ['5', '32']],
  ['a price typed meanwhile', {}, { unit_price: '30' }, ['20', '30']],
  ['a quantity typed meanwhile', {}, { quantity: '1.0' }, ['1.0', '32']],
  ['another part in place of one with a price', { spare_part_id: 'P-0', unit_price: '9' }, {}, ['20', '32']],
  ['the same part again', { spare_part_id: 'P-1', unit_price: '9' }, {}, ['20', '9']],
  ['a part that was changed meanwhile', {}, { spare_part_id: 'P-2' }, ['1', '']],
])('what is usual for a part fills in %s', (_, start, typed, [quantity, unit_price]) => {
  const line = { ...emptyLine(), ...start }
  const isChanged = takePart(line, { value: 'P-1', label: 'Rope' })
  // Copied after the part is taken and before the typing: the difference between this copy and the
  // line is what tells `takeDefaults` what was typed meanwhile.
  const before = { ...line }
  Object.assign(line, typed)
  takeDefaults(line, before, isChanged, { suggested_quantity: 20, suggested_unit_price: 32 })
  expect(line).toMatchObject({ quantity, unit_price })
})

// An `item_count` of 0 gives way to `items_count`, which may come as text. 3 of 8 is 37.5 and is
// rounded to 38; 9 of 8 stops at 100, and a missing total gives 0 instead of a division by
// nothing.
it('counts what a row of the list tells', () => {
  const row = { request_id: 'R', item_count: 0, items_count: '3', received_quantity: 3, total_quantity: 8 }
  expect([itemCount(row), itemCount({ request_id: 'R' }), receivedPercent(row)]).toEqual([3, 0, 38])
  expect(receivedPercent({ request_id: 'R', received_quantity: 9, total_quantity: 8 })).toBe(100)
  expect(receivedPercent({ request_id: 'R', received_quantity: 9 })).toBe(0)
})
