/*
 * Pins down how addresses are written and how lists, records, totals and upload addresses are
 * found in replies of many shapes. Most cases are tables that pair an input with what must come
 * out. Nothing is mocked or set up: each case hands a value straight to the function and compares
 * the result.
 */
import { describe, expect, it } from 'vitest'
import { path, query } from './address'
import { firstOf, readList, readPage, readRecord, readTotal, uploadedAddress } from './replies'

describe('addresses', () => {
  it('encodes ids and refuses those that lead elsewhere', () => {
    expect(path`/api/v1/a/${'WO-1'}/b/${'a/b c?'}`).toBe('/api/v1/a/WO-1/b/a%2Fb%20c%3F')
    // Percent-encoding leaves dots alone, so '..' would survive it and `/a/..` would resolve to
    // another address. Hence the refusal.
    for (const id of ['', '.', '..', null, undefined]) expect(() => path`/a/${id}`).toThrow('no id')
  })

  it('writes queries in order and drops what is absent', () => {
    // Null and undefined drop out in both modes, false stays, and a list becomes one value joined
    // by a comma, encoded as %2C.
    const pairs = { page: 2, search: null, type: '', status: ['a', 'b'], all: false, x: undefined }
    expect(query(pairs)).toBe('?page=2&status=a%2Cb&all=false')
    expect(query(pairs, { keepEmpty: true })).toBe('?page=2&type=&status=a%2Cb&all=false')
    expect(query({ search: null })).toBe('')
  })
})

describe('replies', () => {
  // A member that isn't a list is passed over, as `items: 'x'` is; an empty list is still a list
  // and ends the search.
  it.each([
    [[1], [1]],
    [{ items: 'x', data: [2] }, [2]],
    [{ items: [], data: [2] }, []],
    [null, []],
    [7, []],
  ])('finds the list in %j', (reply, rows) => expect(readList(reply)).toEqual(rows))

  // Exactly one full page of 20, so the row count alone can't tell whether more follow.
  const rows = Array.from({ length: 20 }, (_, id) => ({ id }))
  // Each row ends with the page asked for and [rows, total, more]. With a total of 45, page 2
  // reaches 20 + 20 = 40 and has a successor; page 3 reaches 40 + 5 = 45 and has none.
  it.each([
    ['a bare list is all there is', rows, 1, [20, 20, false]],
    ['a total tells of further pages', { data: { items: rows, total: 45 } }, 2, [20, 45, true]],
    ['the last page', { items: rows.slice(0, 5), total_count: 45 }, 3, [5, 45, false]],
    ['a list beside its total', { data: rows, count: '21' }, 1, [20, 21, true]],
    [
      'a total beside the data is not that of its list',
      { data: { data: { items: rows } }, total: 0 },
      1,
      [20, 20, false],
    ],
    ['a total of 0 says nothing', { items: rows, total: 0 }, 1, [20, 0, true]],
    ['a total in the pager', { list: rows, pager: { total: 45 } }, 2, [20, 45, true]],
    ['no list', null, 1, [0, 0, false]],
  ])('%s', (_, reply, page, expected) => {
    const read = readPage(reply, { page, page_size: 20 })
    expect([read.rows.length, read.total, read.more]).toEqual(expected)
  })

  it('reads records, fields and totals', () => {
    expect(readRecord({ data: { id: 1 } })).toEqual({ id: 1 })
    expect(readRecord({ data: null, id: 2 })).toEqual({ data: null, id: 2 })
    expect(firstOf({ a: 0, b: 3 }, ['a', 'b'], 'present')).toBe(0)
    expect(firstOf({ a: 0, b: 3 }, ['a', 'b'], 'filled')).toBe(3)
    expect(readTotal({ pager: { total: '7' } }, ['total', 'pager.total'])).toBe(7)
    expect(readTotal([])).toBeUndefined()
  })

  // The 0 handed over as the substitute total makes a full bare list count as followed. A page
  // count goes before any total: page 2 of 2 is the last despite 99. A page count of 0 is ignored.
  it.each([
    [[1, 2], true],
    [[1], false],
    [{ items: [1, 2], total_pages: 2, total: 99 }, false],
    [{ items: [1, 2], total: 5 }, true],
    [{ items: [1, 2], count: 4 }, false],
    [{ items: [1, 2], total_pages: 0, total: 0 }, true],
  ])('knows from %j whether a third page follows', (reply, more) =>
    expect(readPage(reply, { page: 2, page_size: 2 }, 0).more).toBe(more),
  )

  // Text is trimmed before the check for line breaks, so one at the end does no harm while one in
  // the middle rules the text out.
  it.each([
    [{ data: { file: { file_path: '/f/1.jpg' } } }, '/f/1.jpg'],
    [{ url: '', attachments: [{}, { fileUrl: '/f/2.jpg' }] }, '/f/2.jpg'],
    ['/f/3.jpg\n', '/f/3.jpg'],
    ['<html>Bad gateway</html>', ''],
    [{ url: 'a\nb' }, ''],
    [{ ok: true }, ''],
  ])('finds the address of an upload in %j', (reply, address) => expect(uploadedAddress(reply)).toBe(address))
})
