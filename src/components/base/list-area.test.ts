/*
 * Mounts the list area over a real paged list with a fake loader, and checks which pages it asks
 * for without any scroll.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { usePagedList } from '@/composables/reading/paged-list'
import ListArea from './ListArea.vue'

it('leads on by itself while nothing of a page is drawn, and asks once for one that fails', async () => {
  const load = vi.fn(async (page: number) => {
    if (page === 3) throw new Error('no network')
    return { rows: [page], more: true }
  })
  const list = effectScope().run(() => usePagedList<number>({ id: (row) => row, load }))!
  const area = mount(ListArea<number>, { props: { list, rows: [] } })
  await list.load()
  await flushPromises()
  // `rows` stays empty, so nothing fills the area; the failing page 3 ends the run.
  expect(load.mock.calls).toEqual([[1], [2], [3]])
  area.unmount()
})
