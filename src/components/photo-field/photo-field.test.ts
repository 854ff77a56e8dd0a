/*
 * Follows one photo from being picked, through sending, to failure and a second try. The test
 * plays the parent: it hands emitted photos back as props and decides what is being sent.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { pickPhotos } from '@/composables/writing/photos'
import PhotoField from './PhotoField.vue'

// Replaces only the picker; everything else in the module stays real.
vi.mock('@/composables/writing/photos', async (original) => ({
  ...(await original<object>()),
  pickPhotos: vi.fn(),
}))

it('marks a photo that did not arrive, and has it sent again by a tap', async () => {
  vi.mocked(pickPhotos).mockResolvedValue(['local://1'])
  const texts = { label: 'Photo', failed: 'Not sent' }
  const field = mount(PhotoField, {
    props: { modelValue: ['/media/1.jpg'], max: 3, source: {} as never, sending: [], ...texts },
  })
  await field.get('.add button').trigger('click')
  await flushPromises()
  const photos = ['/media/1.jpg', 'local://1']
  expect([field.emitted('update:modelValue'), field.emitted('send')]).toEqual([[[photos]], [[]]])

  await field.setProps({ modelValue: photos, sending: ['local://1'] })
  const names = () => field.findAll('.photo').map((tile) => tile.attributes('aria-label'))
  expect(names()).toEqual(['Photo 1', 'Photo 2', 'Photo'])
  // Still a local address but no longer being sent: that is how a failed photo is known.
  await field.setProps({ sending: [] })
  expect(names()).toEqual(['Photo 1', 'Photo: Not sent', 'Photo'])
  await field.get('[aria-label="Photo: Not sent"]').trigger('click')
  // One send came from adding, the second from the tap.
  expect(field.emitted('send')).toHaveLength(2)
})
