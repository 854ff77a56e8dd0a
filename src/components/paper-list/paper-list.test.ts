import { expect, it } from 'vitest'
import { readPapers } from './paper-list'

const rows = Array.from({ length: 20 }, (_, id) => ({ id }))

it.each([
  ['a bare list is all there is', rows, 1, [20, 20, false]],
  ['a total tells of further pages', { data: { items: rows, total: 45 } }, 2, [20, 45, true]],
  ['the last page', { items: rows.slice(0, 5), total_count: 45 }, 3, [5, 45, false]],
  ['a list beside its total', { data: rows, count: '21' }, 1, [20, 21, true]],
  ['a total of 0 says nothing', { data: { data: { items: rows } }, total: 0 }, 1, [20, 20, false]],
  ['no list', null, 1, [0, 0, false]],
])('%s', (_, reply, page, expected) => {
  const read = readPapers(reply, page)
  expect([read.rows.length, read.total, read.more]).toEqual(expected)
})
