import { expect, it, vi } from 'vitest'
import { shallowRef } from 'vue'
import { openQuestion } from '@/composables/asking/confirm'
import type { ChecklistItem } from '../checklist/item'
import type { Inspection } from '../order'
import { useItemPhotos } from './photos'

vi.mock('@/composables/writing/photos', async (original) => ({
  ...(await original<object>()),
  pickPhotos: async () => ['local://1/rope.jpg'],
}))

it('adds no photo to an order that a colleague has submitted meanwhile', async () => {
  const item = { photos: [] as object[] } as ChecklistItem
  const inspection = { readOnly: true } as Inspection
  await useItemPhotos({ current: shallowRef<Inspection | null>(inspection) }).takePhoto(item)
  expect(item.photos).toEqual([])
})

it('removes the one photo that was meant, whatever the server tells of its files', async () => {
  const photos = ['/a.jpg', '/b.jpg', '/c.jpg'].map((url) => ({ url, local_url: '' }))
  const item = { photos } as ChecklistItem
  const removing = useItemPhotos({ current: shallowRef<Inspection | null>(null) }).removePhoto(item, 1)
  await openQuestion.value?.answer(true)
  await removing
  expect(item.photos.map(({ url }) => url)).toEqual(['/a.jpg', '/c.jpg'])
})
