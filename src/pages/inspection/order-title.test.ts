/*
 * Checks that a click on the title's button shows the equipment type.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import OrderTitle from './OrderTitle.vue'

it('tells what the equipment is, not what is to be done', async () => {
  const order = { work_order_id: 'WO-1', type: '巡检', equipment_type_name: '桥式起重机' }
  const title = mount(OrderTitle, { props: { order, name: 'A' } })
  await title.get('button').trigger('click')
  // The title is mounted detached, so this text must be rendered into the body itself.
  expect(document.body.textContent).toContain('桥式起重机')
  title.unmount()
})
