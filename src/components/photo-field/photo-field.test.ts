import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { pickPhotos } from '@/composables/writing/photos'
import PhotoField from './PhotoField.vue'

vi.mock('@/composables/writing/photos', async (original) => ({
  ...(await original<object>()),
  pickPhotos: vi.fn(),
}))

it('keeps a photo that did not arrive, and sends it again by a tap', async () => {
  vi.mocked(pickPhotos).mockResolvedValue(['local://1'])
  const upload = vi.fn().mockRejectedValueOnce(new Error('cut off')).mockResolvedValue('/media/1.jpg')
  const texts = { label: 'Photo', failed: 'Not sent' }
  const field = mount(PhotoField, {
    props: { modelValue: [], max: 3, source: {} as never, upload, ...texts },
  })
  await field.get('.add button').trigger('click')
  await flushPromises()
  expect(field.emitted('update:modelValue')).toBeUndefined()
  await field.get('.tile:not(.add) .photo').trigger('click')
  await flushPromises()
  expect(field.emitted('update:modelValue')).toEqual([[['/media/1.jpg']]])
  expect(upload.mock.calls).toEqual([['local://1'], ['local://1']])
})
