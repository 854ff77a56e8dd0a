/*
 * Makes the image of a mounted photo tile fail, which removes it, then sends the window's online
 * event and expects it back after the next render.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import PhotoTile from '@/components/base/PhotoTile.vue'

it('shows a photo again that got lost on the way, once the network is back', async () => {
  const tile = mount(PhotoTile, { props: { src: '/media/crack.jpg', label: '1' } })
  await tile.get('img').trigger('error')
  expect(tile.find('img').exists()).toBe(false)
  dispatchEvent(new Event('online'))
  await tile.vm.$nextTick()
  expect(tile.find('img').exists()).toBe(true)
})
