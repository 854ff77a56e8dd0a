import { expect, it } from 'vitest'
import { shallowRef } from 'vue'
import { openQuestion } from '@/composables/asking/confirm'
import type { ChecklistItem } from '../checklist/item'
import type { Inspection } from '../order'
import { useItemPhotos } from './photos'

it('removes the one photo that was meant, whatever the server tells of its files', async () => {
  const photos = ['/a.jpg', '/b.jpg', '/c.jpg'].map((url) => ({ url, local_url: '' }))
  const item = { photos } as ChecklistItem
  const removing = useItemPhotos({ current: shallowRef<Inspection | null>(null) }).removePhoto(item, 1)
  await openQuestion.value?.answer(true)
  await removing
  expect(item.photos.map(({ url }) => url)).toEqual(['/a.jpg', '/c.jpg'])
})
