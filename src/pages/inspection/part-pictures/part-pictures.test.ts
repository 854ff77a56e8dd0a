/*
 * Checks that usePartPictures drops the pictures of one model when the order changes to another. A
 * fake core catches the part given to addPart, so the test itself plays the screen: it shows the
 * part, changes the order, loads, then reads the outcome from all.
 */
import { computed, ref } from 'vue'
import { expect, it, vi } from 'vitest'
import type { WorkOrder } from '@/types'
import { MobileAuth } from '@/utils/mobile-auth'
import type { InspectionCore, SnapshotPart } from '../screen'
import { usePartPictures } from './part-pictures'

it('shows the pictures of each crane of a group, not those of the first', async () => {
  vi.spyOn(MobileAuth, 'get').mockImplementation(async (path) => ({
    items: [{ url: `https://files.example/${path.includes('M-2') ? 'hook' : 'rope'}.png` }],
  }))
  const order = ref<WorkOrder | null>(null)
  let part!: SnapshotPart
  const core = {
    order: computed(() => order.value),
    addPart: (_: string, added: SnapshotPart) => (part = added),
  }
  const { all } = usePartPictures(core as unknown as InspectionCore)
  const shown: string[][] = []
  for (const equipment_model_id of ['', 'M-1', 'M-2']) {
    // Showing undefined clears the list. Otherwise load would find that of M-1 and fetch nothing,
    // and M-2 would show rope.png.
    part.show(undefined)
    order.value = { equipment_model_id } as unknown as WorkOrder
    await part.load()
    shown.push(all.value.map(({ url }) => url.split('/').at(-1)!))
  }
  expect(shown).toEqual([[], ['rope.png'], ['hook.png']])
})
