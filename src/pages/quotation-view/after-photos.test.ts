import { flushPromises } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { expect, test, vi } from 'vitest'
import { mountScreen } from '@/platform/test-screen'
import type { LocalFile } from '@/types'
import { getQuotation, updateQuotationItemAfterImages, uploadImage } from '@/utils/api'
import { useAfterPhotos } from './after-photos'
import { useShownQuotation } from './shown-quotation'

vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(async () => ({})),
  getApprovalHistory: vi.fn(async () => []),
  getQuotation: vi.fn(),
  updateQuotationItemAfterImages: vi.fn(),
  uploadImage: vi.fn(async () => '/own.jpg'),
}))

test('photos that a colleague has added meanwhile stay, whatever is added or removed here', async () => {
  let stored = ['/old.jpg']
  vi.mocked(getQuotation).mockImplementation(async () => ({
    data: { id: 'Q-1', status: 'approved', items: [{ id: 'I-1', after_images: stored }] },
  }))
  vi.mocked(updateQuotationItemAfterImages).mockImplementation(async (_, __, images) => {
    stored = images as string[]
    return { after_images: stored }
  })
  let shown!: ReturnType<typeof useShownQuotation>
  let photos!: ReturnType<typeof useAfterPhotos>
  const view = defineComponent(() => {
    shown = useShownQuotation('Q-1')
    photos = useAfterPhotos(shown)
    void shown.load()
    return () => h('div')
  })
  mountScreen(view, 'quotation-view')
  await flushPromises()

  stored = ['/old.jpg', '/theirs.jpg']
  await photos.add(shown.groups.value[0]!, ['local://own' as LocalFile])
  expect(uploadImage).toHaveBeenCalledOnce()
  expect(stored).toEqual(['/old.jpg', '/theirs.jpg', '/own.jpg'])

  stored = [...stored, '/more.jpg']
  await photos.remove(shown.groups.value[0]!, '/old.jpg')
  expect(stored).toEqual(['/theirs.jpg', '/own.jpg', '/more.jpg'])
})
