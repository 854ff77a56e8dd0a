/*
 * Sends a scroll event to the element of an unmounted scroll area and expects no error to reach
 * the app's handler.
 */
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import ScrollArea from './ScrollArea.vue'

it('rolls on without a fault when it closes', () => {
  const errorHandler = vi.fn()
  const area = mount(ScrollArea, { global: { config: { errorHandler } } })
  const { element } = area
  area.unmount()
  element.dispatchEvent(new Event('scroll'))
  expect(errorHandler).not.toHaveBeenCalled()
})
