/*
 * Deletes a paper while another screen covers its list, and expects the row to be gone on return,
 * by the bus event alone.
 */
import { flushPromises } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { expect, it, vi } from 'vitest'
import { emit } from '@/platform/bus'
import { mountScreen } from '@/platform/test-screen'
import { usePapers, type Papers } from './paper-list'

it('leaves out what was deleted above it, however long the server takes to list the others', async () => {
  // The first read lists two papers; later ones never settle, so a reload on return can't be what
  // removes Q-1.
  const read = vi
    .fn<Papers<{ id: string }>['read']>()
    .mockResolvedValueOnce({ rows: [{ id: 'Q-1' }, { id: 'Q-2' }], more: false })
    .mockReturnValue(new Promise(() => {}))
  let list!: ReturnType<typeof usePapers<{ id: string }>>['list']
  const options: Papers<{ id: string }> = {
    read,
    idOf: ({ id }) => id,
    texts: () => ({ refused: '', failed: '' }),
  }
  const screen = mountScreen(
    defineComponent(() => {
      // The composable needs a component's setup to run in; its list is handed out for the
      // expectations.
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
