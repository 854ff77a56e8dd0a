/*
 * Checks how server records become picker entries, how trees turn into lists and equal names are
 * told apart, and which words a failure gets. Trees come in two shapes, nested children or flat
 * rows that name their parent. The lists made from them put parents first, which the later steps
 * on names and descendants rely on.
 */
import { expect, it } from 'vitest'
import { PlatformError } from '@/types'
import { failureText, kindOf } from '../server/failure'
import { groupInOrder } from './group-in-order'
import * as o from './options'
import { RequestError } from '../server/request-error'

it('builds options from the first fields that hold something', () => {
  // The empty value is passed over for customer_id, and the null name leaves the value as the
  // label.
  const record = { value: '', customer_id: 'C1', name: null }
  expect(o.buildOption(record, ['value', 'customer_id'], ['name'])).toEqual({
    value: 'C1',
    label: 'C1',
    raw: record,
  })
  // An id of 0 is a value; a record without an id is dropped.
  expect(o.buildOptions([{ id: 0, name: 'zero' }, { name: 'no id' }], ['id'], ['name'])).toMatchObject([
    { value: '0', label: 'zero' },
  ])
})

it('tells options of one name apart', () => {
  const places = o.flattenTree(
    [
      {
        id: 'N',
        name: '北厂',
        children: [{ id: 'N1', name: '1号车间', children: [{ id: 'N1A', name: 'A' }] }],
      },
      {
        id: 'S',
        name: '南厂',
        children: [{ id: 'S1', name: '1号车间', children: [{ id: 'S1A', name: 'A' }] }],
      },
    ],
    { id: ['id'], name: ['name'], children: 'children' },
  )
  // Only names that occur twice get a mark. The workshops are marked before each A below them, so
  // A takes over the longer name of its parent.
  expect([...o.distinctNames(places).values()]).toEqual([
    '北厂',
    '1号车间 · 北厂',
    'A · 1号车间 · 北厂',
    '南厂',
    '1号车间 · 南厂',
    'A · 1号车间 · 南厂',
  ])
  const people = (...departments: string[]) =>
    departments.map((department_name, at) => ({
      value: `U-${at}`,
      label: '张伟',
      raw: { department_name, username: at ? `zw${at}` : '' },
    }))
  const called = (...departments: string[]) => [...o.distinctNames(people(...departments)).values()]
  expect(called('机修部', '电气部')).toEqual(['张伟 · 机修部', '张伟 · 电气部'])
  // A shared department can't tell the two apart, so both take their code; the first has an empty
  // user name and falls back to its value.
  expect(called('机修部', '机修部')).toEqual(['张伟 · U-0', '张伟 · zw1'])
})

it('lists categories below each other and finds their template', () => {
  const tree = [
    {
      category_id: 'a',
      name: 'Cranes',
      structure_template_id: 'T1',
      children: [
        { id: 'b', label: 'Bridge', parent_id: 'a', children: [{ id: 'c', name: 'Hoist', parent_id: 'b' }] },
        { name: 'no id', children: [{ id: 'lost' }] },
      ],
    },
  ]
  const options = o.flattenCategoryOptions(tree)
  // The node without an id takes its child "lost" down with it.
  expect(options.map(({ label }) => label)).toEqual(['Cranes', '  Bridge', '    Hoist'])
  expect([...o.withDescendants(options, 'b')]).toEqual(['b', 'c'])
  // Neither c nor b carries a template, so the search climbs from c over b to a and finds T1.
  expect([o.findStructureTemplateId('c', options), o.findStructureTemplateId('x', options)]).toEqual([
    'T1',
    '',
  ])
})

it('orders a flat list by its parents, without loops', () => {
  const fields = { id: ['id'], name: ['name'], parentId: ['parent'] }
  const rows = [
    { id: '2', parent: '1' },
    { id: '1' },
    { id: '3', parent: 'gone' },
    { id: '4', parent: '5' },
    { id: '5', parent: '4' },
  ]
  // Each text is value and level: "21" is row 2 at level 1, moved behind its parent. Rows 4 and 5
  // are each other's parent, so the walk from the top never reaches them.
  expect(o.flattenTree(rows, fields).map(({ value, level }) => value + level)).toEqual(['10', '21', '30'])
})

// Only the last pair goes, and only at the end of the text, with blanks behind it.
it.each([
  ['吊钩（主） ', '吊钩'],
  ['Hoist (5 t) (old)', 'Hoist (5 t)'],
  ['(a) Hoist', '(a) Hoist'],
  [null, ''],
])('cuts the last parentheses off %j', (text, cut) => expect(o.stripTrailingParenthetical(text)).toBe(cut))

it('groups rows in the order of their first one', () => {
  const rows = ['b1', 'a1', 'b2!']
  const groups = groupInOrder(
    rows,
    (row) => row[0]!,
    (row) => row.endsWith('!'),
  )
  // b2! leads its group though b1 came first; no row of a is accepted, so its first one leads.
  expect(groups).toEqual([
    { key: 'b', leader: 'b2!', rows: ['b1', 'b2!'] },
    { key: 'a', leader: 'a1', rows: ['a1'] },
  ])
})

it('finds the words for a failure', () => {
  const short = new RequestError('x', 422, { detail: 'inventory.insufficient' })
  const contains = [['insufficient', 'too few']] as const
  const fallback = 'failed'
  expect(failureText(short, fallback, { contains, server: false })).toBe('too few')
  // A text given for the status goes before `contains`, even an empty one.
  expect(failureText(short, fallback, { status: { 422: '' }, contains, server: false })).toBe('')
  expect(failureText(short, fallback)).toBe('x')
  // The message only repeats the status here, and the fallback is shown instead.
  expect(failureText(new RequestError('HTTP 502', 502), fallback)).toBe('failed')
  expect(kindOf(new RequestError('x', undefined, new PlatformError('timeout', 'late')))).toBe('timeout')
})
