import { expect, it, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { mountScreen } from '@/platform/test-screen'
import type { WorkOrder } from '@/types'
import MaterialsSection from './MaterialsSection.vue'
import { useOrder } from './order'

vi.mock('@/utils/api', () => ({
  getSparePartCategoryOptions: async () => [],
  getSpareParts: async () => [{ spare_part_id: 'SP-1', name: 'Bearing' }],
  getWorkOrderMaterials: async () => [{ id: 'M-1', part_id: 'SP-1', quantity: 1 }],
}))

it('names a booked part of which the server tells only the id', async () => {
  const order: WorkOrder = { work_order_id: 'WO-1' }
  const view = defineComponent({
    setup: () => () => h(MaterialsSection, { order, shown: useOrder('WO-1') }),
  })
  const { wrapper, close } = mountScreen(view, 'workorder-detail', { id: 'WO-1' })
  await vi.waitFor(() => expect(wrapper.text()).toContain('Bearing (SP-1)'))
  close()
})
