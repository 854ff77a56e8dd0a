/*
 * Checks that the drawer's state survives a new reading of the same group but not a change of
 * group. The composable runs in an effect scope of its own with reactive props, so its watcher
 * works without a mounted component, and the API is replaced by empty answers.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { effectScope, reactive } from 'vue'
import type { HierarchyGroup } from '@/types'
import { getWorkOrderMaterials } from '@/utils/api'
import { useGroupMaterials } from './group-materials'

vi.mock('@/utils/api', () => ({
  getSparePartCategoryOptions: async () => [],
  getSpareParts: async () => [],
  getStorageLocationOptions: async () => [],
  getWorkOrderMaterials: vi.fn(async () => []),
}))
vi.mock('@/utils/mobile-auth', () => ({ MobileAuth: { get: async () => [] } }))

/**
 * Returns a new object each time, so assigning it triggers the watcher even under the same id.
 */
const group = (hierarchy_group_id: string): HierarchyGroup => ({
  hierarchy_group_id,
  work_orders: [{ work_order_id: 'W-1' }, { work_order_id: 'W-2' }],
})

it('keeps what is being entered when the screen reads its group again, and starts afresh for another', async () => {
  const props = reactive({ visible: true, group: group('G-1') })
  const scope = effectScope()
  const { form, target, orders, onTargetChange } = scope.run(() => useGroupMaterials(props, () => {}))!
  await onTargetChange(orders.value[1]!)
  form.entry.notes = 'half'
  // Forgets the calls made so far, so that the check below counts only those caused by reading the
  // group again.
  vi.mocked(getWorkOrderMaterials).mockClear()

  props.group = group('G-1')
  await flushPromises()
  expect([target.value?.work_order_id, form.entry.notes]).toEqual(['W-2', 'half'])
  expect(getWorkOrderMaterials).not.toHaveBeenCalled()

  props.group = group('G-2')
  await flushPromises()
  expect([target.value, form.entry.notes]).toEqual([null, ''])
  scope.stop()
})
