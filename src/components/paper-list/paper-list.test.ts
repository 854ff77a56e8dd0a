import { flushPromises } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { expect, it, vi } from 'vitest'
import { emit } from '@/platform/bus'
import { mountScreen } from '@/platform/test-screen'
import { apiRequest } from '@/utils/api'
import { readPapers, usePapers, type Papers } from './paper-list'

vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), apiRequest: vi.fn() }))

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

it('leaves out what was deleted above it, however long the server takes to list the others', async () => {
  vi.mocked(apiRequest)
    .mockResolvedValueOnce({ items: [{ id: 'Q-1' }, { id: 'Q-2' }] })
    .mockReturnValue(new Promise(() => {}))
  let list!: ReturnType<typeof usePapers<{ id: string }>>['list']
  const options: Papers<{ id: string }> = {
    address: '/api/v1/quotations',
    idOf: ({ id }) => id,
    texts: () => ({ refused: '', failed: '' }),
  }
  const screen = mountScreen(
    defineComponent(() => {
      list = usePapers(options).list
      return () => h('div')
    }),
    'quotation',
  )
  await flushPromises()
  screen.cover()
  emit('paper-deleted', 'Q-1')
  screen.uncover()
  expect(list.rows.value).toEqual([{ id: 'Q-2' }])
})
