import { describe, expect, it } from 'vitest'
import { path, query } from './address'
import { firstOf, hasMoreRows, readList, readRecord, readTotal, uploadedAddress } from './replies'

describe('addresses', () => {
  it('encodes ids and refuses those that lead elsewhere', () => {
    expect(path`/api/v1/a/${'WO-1'}/b/${'a/b c?'}`).toBe('/api/v1/a/WO-1/b/a%2Fb%20c%3F')
    for (const id of ['', '.', '..', null, undefined]) expect(() => path`/a/${id}`).toThrow('no id')
  })

  it('writes queries in order and drops what is absent', () => {
    const pairs = { page: 2, search: null, type: '', status: ['a', 'b'], all: false, x: undefined }
    expect(query(pairs)).toBe('?page=2&status=a%2Cb&all=false')
    expect(query(pairs, { keepEmpty: true })).toBe('?page=2&type=&status=a%2Cb&all=false')
    expect(query({ search: null })).toBe('')
  })
})

describe('replies', () => {
  it.each([
    [[1], [1]],
    [{ items: 'x', data: [2] }, [2]],
    [{ items: [], data: [2] }, []],
    [null, []],
    [7, []],
  ])('finds the list in %j', (reply, rows) => expect(readList(reply)).toEqual(rows))

  it('reads records, fields and totals', () => {
    expect(readRecord({ data: { id: 1 } })).toEqual({ id: 1 })
    expect(readRecord({ data: null, id: 2 })).toEqual({ data: null, id: 2 })
    expect(firstOf({ a: 0, b: 3 }, ['a', 'b'], 'present')).toBe(0)
    expect(firstOf({ a: 0, b: 3 }, ['a', 'b'], 'filled')).toBe(3)
    expect(readTotal({ pager: { total: '7' } }, ['total', 'pager.total'])).toBe(7)
    expect(readTotal([])).toBeUndefined()
  })

  it.each([
    [[1, 2], true],
    [[1], false],
    [{ total_pages: 1, total: 99 }, false],
    [{ total: 5 }, true],
    [{ count: 4 }, false],
    [{ items: [1, 2], total_pages: 0, total: 0 }, true],
  ])('knows from %j whether a third page follows', (reply, more) =>
    expect(hasMoreRows(reply, readList(reply), 2, 2)).toBe(more),
  )

  it.each([
    [{ data: { file: { file_path: '/f/1.jpg' } } }, '/f/1.jpg'],
    [{ url: '', attachments: [{}, { fileUrl: '/f/2.jpg' }] }, '/f/2.jpg'],
    ['/f/3.jpg\n', '/f/3.jpg'],
    ['<html>Bad gateway</html>', ''],
    [{ url: 'a\nb' }, ''],
    [{ ok: true }, ''],
  ])('finds the address of an upload in %j', (reply, address) => expect(uploadedAddress(reply)).toBe(address))
})
