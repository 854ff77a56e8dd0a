/*
 * Checks how photos of an item are added, removed and shown. Picking is replaced by one fixed
 * file, while removal goes through the real question, which the test answers itself.
 */
import { expect, it, vi } from 'vitest'
import { shallowRef } from 'vue'
import { openQuestion } from '@/composables/asking/confirm'
import { create, remove } from '@/platform/device/files'
import type { ChecklistItem } from '../checklist/item'
import { getDisplayPhotoUrls } from '../checklist/photo'
import type { Inspection } from '../order'
import { useItemPhotos } from './photos'

vi.mock('@/composables/writing/photos', async (original) => ({
  ...(await original<object>()),
  pickPhotos: async () => ['local://1/rope.jpg'],
}))

it('adds no photo to an order that a colleague has submitted meanwhile', async () => {
  const item = { photos: [] as object[] } as ChecklistItem
  // Enough for this case: takePhoto stops at readOnly, before it would call save or upload.
  const inspection = { readOnly: true } as Inspection
  await useItemPhotos({ current: shallowRef<Inspection | null>(inspection) }).takePhoto(item)
  expect(item.photos).toEqual([])
})

it('removes the one photo that was meant, whatever the server tells of its files', async () => {
  const photos = ['/a.jpg', '/b.jpg', '/c.jpg'].map((url) => ({ url, local_url: '' }))
  const item = { photos } as ChecklistItem
  // Not awaited yet, because removePhoto waits for the answer given on the next line. Awaiting it
  // here would never end.
  const removing = useItemPhotos({ current: shallowRef<Inspection | null>(null) }).removePhoto(item, 1)
  await openQuestion.value?.answer(true)
  await removing
  expect(item.photos.map(({ url }) => url)).toEqual(['/a.jpg', '/c.jpg'])
})

it('shows an uploaded photo from the file on this phone, which a cellar needs, as long as there is one', async () => {
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:crack')
  const local_url = await create(new Blob(['crack']), 'crack.jpg', { keep: true })
  const item = { photos: [{ url: 'https://server/crack.jpg', local_url }] }
  expect(getDisplayPhotoUrls(item)).toEqual(['blob:crack'])
  // Once the file is gone, the same unchanged item must fall back to the address on the server.
  await remove(local_url)
  expect(getDisplayPhotoUrls(item)).toEqual(['https://server/crack.jpg'])
})
