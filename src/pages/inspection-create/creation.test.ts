import { beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { usePage } from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import { mountScreen } from '@/platform/test-screen'
import { OfflineStorage } from '@/utils/offline-storage'
import { useCreation } from './creation'

const people = [{ user_id: 'U-1' }, { user_id: 'U-2' }]
vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(async () => ({ children: [{ id: 'EQ-2' }, { id: 'EQ-3' }] })),
  getEquipment: vi.fn(async () => ({ equipment_id: 'EQ-1', name: 'Crane', department_id: 'D-1' })),
  getDepartmentOptions: vi.fn(async () => []),
  getAssigneeOptions: vi.fn(async () => people),
}))

beforeEach(() => {
  store.set('kalvio_user', JSON.stringify({ user_id: 'U-1' }))
  return OfflineStorage.clearAll()
})

async function open() {
  let creation!: ReturnType<typeof useCreation>
  const view = defineComponent(() => {
    creation = useCreation(usePage('inspection-create'))
    return () => h('div')
  })
  const { close } = mountScreen(view, 'inspection-create', { equipment_id: 'EQ-1' })
  await creation.load()
  return { creation, close }
}

it('has all of a half-filled form again after a closed app, and nothing of one that was thrown away', async () => {
  const first = await open()
  const { form } = first.creation
  Object.assign(form, { description: '钢丝绳断丝', department_id: 'D-2', assigned_to: 'U-2' })
  first.creation.ticks.toggle(first.creation.family.value[1]!)
  await nextTick()
  first.close()

  const again = await open()
  expect(again.creation.form).toEqual(form)
  expect(again.creation.chosen.value).toEqual(['EQ-1', 'EQ-3'])
  await again.creation.discard()
  again.close()

  const { creation, close } = await open()
  expect(creation.form).toMatchObject({ description: '', department_id: 'D-1', assigned_to: 'U-1' })
  expect(creation.chosen.value).toHaveLength(3)
  close()
})
