/*
 * Mounts the materials section as a screen and uses it through the page, with made-up replies from
 * the server. The first test looks at the name of a part that is already booked. The second goes
 * through the dialog from choosing a part to saving it. The mocked parts carry values that a
 * careless fallback would get wrong, such as a price of 0.
 */
import { expect, it, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { shownToast } from '@/platform/messages/toast'
import { mountScreen } from '@/platform/test-screen'
import type { WorkOrder } from '@/types'
import { addWorkOrderMaterials } from '@/utils/api'
import MaterialsSection from './MaterialsSection.vue'
import { useOrder } from './order'

vi.mock('@/utils/api', () => ({
  addWorkOrderMaterials: vi.fn(async () => ({ saved: 1, items: null })),
  getSparePartCategoryOptions: async () => [],
  getSpareParts: async () => [{ spare_part_id: 'SP-1', name: 'Bearing' }],
  getStorageLocationOptions: async () => [{ location_id: 'L-1', name: 'Store' }],
  // The booked line has no name; Bearing has to be found in the list of spare parts by SP-1.
  getWorkOrderMaterials: async () => [{ id: 'M-1', part_id: 'SP-1', quantity: 1 }],
}))
vi.mock('@/utils/mobile-auth', () => ({
  MobileAuth: {
    getPermissions: () => [],
    hasPermission: () => true,
    // Two numbers and two prices compete here. S-1 has to win over 9, and a unit price of 0 over
    // the cost price of 9, which a fallback on falsy values would show.
    get: async () => [
      {
        spare_part_id: 'SP-2',
        name: 'Seal',
        part_no: 'S-1',
        part_number: '9',
        unit_price: 0,
        cost_price: 9,
        storage_location_id: 'L-1',
      },
    ],
  },
}))

const order: WorkOrder = { work_order_id: 'WO-1' }
const view = defineComponent({
  setup: () => () => h(MaterialsSection, { order, shown: useOrder('WO-1') }),
})

it('names a booked part of which the server tells only the id', async () => {
  const { wrapper, close } = mountScreen(view, 'workorder-detail', { id: 'WO-1' })
  await vi.waitFor(() => expect(wrapper.text()).toContain('Bearing (SP-1)'))
  close()
})

it('takes a price of 0 for a price, and books a part once though the server tells nothing of it', async () => {
  const { wrapper, close } = mountScreen(view, 'workorder-detail', { id: 'WO-1' })
  await wrapper.find('button.block').trigger('click')
  const tap = (selector: string) =>
    vi.waitFor(() => {
      // Searched in the whole document, as the dialog isn't looked for within the wrapper. It is
      // tried again until the element is there, since the dialog and its options come after a
      // delay.
      const found = document.querySelector<HTMLElement>(`[role=dialog] ${selector}`)
      expect(found).not.toBeNull()
      found!.click()
    })
  await tap('[aria-haspopup]')
  await tap('[role=option]')
  await vi.waitFor(() =>
    expect(document.querySelector('.part b')?.parentElement?.textContent).toMatch(/S-1.*¥0/),
  )
  await tap('.primary:not([aria-disabled=true])')
  await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
  // The reply says that 1 was saved but gives no items. That has to do as success, without a
  // second request.
  expect(addWorkOrderMaterials).toHaveBeenCalledOnce()
  expect(shownToast.value?.icon).toBe('success')
  close()
})
