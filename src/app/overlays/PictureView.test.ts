/*
 * Opens the second of two pictures, lets it fail to load and saves it through a mocked saveImage.
 */
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { preview, shownPictures } from '@/platform/screens/picture-view'
import PictureView from './PictureView.vue'

/**
 * Hoisted, because vi.mock moves above the imports and its factory needs this function.
 */
const saveImage = vi.hoisted(() => vi.fn(async () => true))
vi.mock('@/platform/device/files', async (original) => ({ ...(await original<object>()), saveImage }))

it('offers a picture that the browser can not draw for saving, and outlives the steps of the history', async () => {
  preview(['http://own/crack.jpg', 'http://own/hook.heic'], 1)
  const view = mount(PictureView, { attachTo: document.body })
  await vi.waitFor(() => expect(view.find('img[src$=heic]').exists()).toBe(true))
  // A "please wait" that ends takes its step of the history with it.
  dispatchEvent(new Event('popstate'))
  await nextTick()
  // Index 1 is still shown after the popstate, and saving is not offered until the picture reports
  // an error.
  expect([shownPictures.value?.start, view.find('.save').exists()]).toEqual([1, false])
  await view.get('img[src$=heic]').trigger('error')
  await view.get('.save').trigger('click')
  // The file name is the last part of the picture's address.
  expect(saveImage).toHaveBeenCalledWith('http://own/hook.heic', 'hook.heic')
  view.unmount()
})
