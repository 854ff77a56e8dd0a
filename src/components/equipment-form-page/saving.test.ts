import { beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, nextTick } from 'vue'
import { usePage } from '@/platform/screens/pages'
import { mountScreen } from '@/platform/test-screen'
import type { Equipment } from '@/types'
import { RequestError } from '@/utils/server/request-error'
import { useEquipmentForm, type EquipmentFormState } from './equipment-form'
import { useCreate } from './saving'

const api = vi.hoisted(() => ({
  createEquipment: vi.fn(),
  updateEquipment: vi.fn(),
  getEquipment: vi.fn(),
  getEquipments: vi.fn(),
  getCustomFieldOptions: vi.fn(),
}))
vi.mock('@/utils/api', () => api)
vi.mock('@/utils/permissions', () => ({ can: () => true, requirePermission: () => true }))
vi.mock('./lists', () => ({
  useLists: () => ({ ensure: async () => true }),
  useTypeLists: () => ({ types: { ensure: vi.fn() }, models: { ensure: vi.fn() } }),
}))

const body = { name: 'Crane 7', category_id: 'C' }
const created = (more: Partial<Equipment> = {}): Equipment => ({
  ...body,
  equipment_id: 'E-9',
  created_at: new Date().toISOString(),
  ...more,
})
const noAnswer = new RequestError('offline')
const lastYear = { created_at: '2020-01-01T00:00:00Z' }

beforeEach(() => {
  vi.resetAllMocks()
  api.createEquipment.mockRejectedValue(noAnswer)
})

it('finds what a request without an answer has created, but no older namesake', async () => {
  api.getEquipments.mockResolvedValueOnce({
    rows: [created({ ...lastYear, equipment_id: 'E-1' }), created()],
  })
  expect((await useCreate()(body)).equipment.equipment_id).toBe('E-9')

  api.getEquipments.mockResolvedValueOnce({ rows: [created(lastYear)] })
  await expect(useCreate()(body)).rejects.toBe(noAnswer)

  api.getEquipment.mockResolvedValueOnce(created(lastYear))
  await expect(useCreate()({ ...body, equipment_id: 'E-9' })).rejects.toBe(noAnswer)
})

it('gives what arrived unnoticed the last entries, and creates nothing twice', async () => {
  const create = useCreate()
  api.getEquipments.mockRejectedValueOnce(noAnswer)
  await expect(create(body)).rejects.toBe(noAnswer)

  api.getEquipments.mockResolvedValue({ rows: [created()] })
  expect((await create({ ...body, name: 'Crane 8' })).equipment.equipment_id).toBe('E-9')
  expect(api.createEquipment).toHaveBeenCalledTimes(1)
  expect(api.updateEquipment).toHaveBeenCalledWith('E-9', { ...body, name: 'Crane 8' })
})

it('looks for an earlier try before it creates the same crane under another code', async () => {
  const create = useCreate()
  const first = { ...body, equipment_id: 'E-9' }
  const second = { ...body, equipment_id: 'E-10' }
  api.getEquipment.mockRejectedValue(noAnswer)
  await expect(create(first)).rejects.toBe(noAnswer)
  await expect(create(second)).rejects.toBe(noAnswer)
  const equipment = created()
  api.getEquipment.mockResolvedValue(equipment)
  expect(await create(second)).toEqual({ equipment, former: true })
  expect(api.createEquipment).toHaveBeenCalledTimes(1)
})

it('tells at once what the server refuses', async () => {
  const taken = new RequestError('taken', 409)
  api.createEquipment.mockRejectedValue(taken)
  await expect(useCreate()({ ...body, equipment_id: 'E-1' })).rejects.toBe(taken)
  expect(api.getEquipment).not.toHaveBeenCalled()
})

it('changes what its user has changed, and leaves what a colleague has changed since', async () => {
  const fields = ['rail', 'owner'].map((field_code) => ({ field_code, field_type: 'text' }))
  api.getCustomFieldOptions.mockResolvedValue(fields)
  const read = created({
    asset_number: 'A-1',
    manufacturer: 'M-1',
    extra_attributes: { rail: '1', owner: 'Li' },
  })
  api.getEquipment.mockResolvedValue(read)
  let form!: EquipmentFormState
  const view = defineComponent({
    setup: () => ((form = useEquipmentForm(usePage('equipment-edit'), { id: 'E-9' })), () => null),
  })
  const { close } = mountScreen(view, 'equipment-edit', { equipment_id: 'E-9' })
  await form.load()
  form.form.manufacturer = 'M-2'
  form.hold(form.fields.value[0]!, '2')
  const extra_attributes = { rail: '1', owner: 'Wang' }
  api.getEquipment.mockResolvedValue({ ...read, asset_number: 'A-2', extra_attributes })
  void form.submit()
  await vi.waitFor(() => expect(api.updateEquipment).toHaveBeenCalled())
  expect(api.updateEquipment.mock.calls[0]![1]).toMatchObject({
    manufacturer: 'M-2',
    asset_number: 'A-2',
    extra_attributes: { rail: '2', owner: 'Wang' },
  })
  close()
})

it('keeps a photo that has not arrived when the app is closed', async () => {
  api.getCustomFieldOptions.mockResolvedValue([{ field_code: 'plate', field_type: 'attachment' }])
  api.getEquipment.mockResolvedValue(created())
  const open = async () => {
    let form!: EquipmentFormState
    const view = defineComponent({
      setup: () => ((form = useEquipmentForm(usePage('equipment-edit'), { id: 'E-8' })), () => null),
    })
    const { close } = mountScreen(view, 'equipment-edit', { equipment_id: 'E-8' })
    await form.load()
    return { form, close }
  }
  const first = await open()
  first.form.pictures.unsent.plate = ['local://1/plate.jpg']
  await nextTick()
  first.close()
  const { form, close } = await open()
  expect([form.pictures.unsent.plate, form.isUnsaved.value]).toEqual([['local://1/plate.jpg'], true])
  form.discard()
  close()
})
