import { flushPromises } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { mountScreen } from '@/platform/test-screen'
import type { LocalFile } from '@/types'
import {
  getQuotation,
  getWorkOrderAttachments,
  updateQuotationItemAfterImages,
  uploadImage,
} from '@/utils/api'
import { useAfterPhotos } from './after-photos'
import { useShownQuotation } from './shown-quotation'

vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(async () => ({})),
  getApprovalHistory: vi.fn(async () => []),
  getQuotation: vi.fn(),
  getWorkOrderAttachments: vi.fn(),
  updateQuotationItemAfterImages: vi.fn(),
  uploadImage: vi.fn(async () => '/own.jpg'),
}))

let stored: string[] | undefined
let shown: ReturnType<typeof useShownQuotation>
let photos: ReturnType<typeof useAfterPhotos>

beforeEach(() => {
  vi.mocked(uploadImage).mockClear()
  vi.mocked(getQuotation).mockImplementation(async () => ({
    id: 'Q-1',
    status: 'approved',
    items: [{ id: 'I-1', source_work_order_id: 'WO-1', after_images: stored }],
  }))
  vi.mocked(updateQuotationItemAfterImages).mockImplementation(async (_, __, images) => {
    stored = images as string[]
    return { after_images: stored }
  })
})

async function open() {
  const view = defineComponent(() => {
    shown = useShownQuotation('Q-1')
    photos = useAfterPhotos(shown)
    void shown.load()
    return () => h('div')
  })
  mountScreen(view, 'quotation-view')
  await flushPromises()
}
const add = () => photos.add(shown.groups.value[0]!, ['local://own' as LocalFile])

test('photos that a colleague has added meanwhile stay, whatever is added or removed here', async () => {
  stored = ['/old.jpg']
  vi.mocked(getWorkOrderAttachments).mockResolvedValue([])
  await open()

  stored = ['/old.jpg', '/theirs.jpg']
  await add()
  expect(uploadImage).toHaveBeenCalledOnce()
  expect(stored).toEqual(['/old.jpg', '/theirs.jpg', '/own.jpg'])

  stored = [...stored, '/more.jpg']
  await photos.remove(shown.groups.value[0]!, '/old.jpg')
  expect(stored).toEqual(['/theirs.jpg', '/own.jpg', '/more.jpg'])
})

test('a photo that stands at the work order stays, though that answers late or only the second time', async () => {
  stored = undefined
  let answer!: (files: object[]) => void
  vi.mocked(getWorkOrderAttachments)
    .mockRejectedValueOnce(new Error('no answer'))
    .mockReturnValue(new Promise((resolve) => (answer = resolve as typeof answer)))
  await open()
  const adding = add()
  await flushPromises()
  expect(stored).toBeUndefined()
  answer([{ type: 'after_photo', url: '/done.jpg' }])
  await adding
  expect(stored).toEqual(['/done.jpg', '/own.jpg'])
})
