import { beforeEach, expect, test, vi } from 'vitest'
import * as store from '@/platform/store'
import { setLocale } from '@/utils/i18n'
import { searchEquipment } from './equipment-choice'
import { isComplete, newReport, sendReport } from './report'

const api = vi.hoisted(() => ({
  getEquipments: vi.fn(),
  createWorkOrder: vi.fn(),
  uploadWorkOrderFile: vi.fn(),
}))
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), ...api }))

beforeEach(() => {
  vi.resetAllMocks()
  return setLocale('zh-CN')
})

const crane = { equipment_id: 'EQ-1', name: '一号吊', status: 'FAULT' }

test('what stands still is urgent, and a report needs an equipment and a summary', () => {
  expect([newReport(crane).priority, newReport({ ...crane, status: '故障' }).priority]).toEqual([
    'high',
    'medium',
  ])
  expect(isComplete({ ...newReport(crane), title: ' ' })).toBe(false)
  expect(isComplete({ ...newReport(null), title: '异响' })).toBe(false)
  expect(isComplete({ ...newReport(crane), title: '异响' })).toBe(true)
})

test('photos that the server refused are counted; the order stands and the lists reload', async () => {
  api.createWorkOrder.mockResolvedValue({ data: { work_order_id: 'WO-9' } })
  api.uploadWorkOrderFile
    .mockResolvedValueOnce({})
    .mockRejectedValueOnce(new Error('413'))
    .mockResolvedValue({})
  const sent = await sendReport({
    ...newReport(crane),
    title: ' 异响 ',
    photos: ['local://1/a.jpg', 'local://2/b.jpg', 'local://3/c.jpg'],
  })
  expect(sent).toMatchObject({ workOrderId: 'WO-9', missingPhotos: 1 })
  expect(api.createWorkOrder).toHaveBeenCalledWith({
    equipment_id: 'EQ-1',
    title: '异响',
    description: '快速报修：异响',
    priority: 'high',
    type: 'corrective',
  })
  expect(store.get('kalvio_home_refresh_version')).toBe(store.get('kalvio_workorders_refresh_version'))
})

test('a number is looked for among the ids too, when names give little', async () => {
  api.getEquipments.mockResolvedValueOnce([{ equipment_id: 'EQ-0012', name: 'EQ-12 吊钩' }])
  api.getEquipments.mockResolvedValueOnce({ items: [{ equipment_id: 'EQ-12' }, { equipment_id: 'EQ-3' }] })
  expect((await searchEquipment('eq-12')).map((row) => row.equipment_id)).toEqual(['EQ-0012', 'EQ-12'])
  expect(api.getEquipments).toHaveBeenLastCalledWith(expect.objectContaining({ include_children: true }))
  api.getEquipments.mockResolvedValue([])
  await searchEquipment('pump')
  expect(api.getEquipments).toHaveBeenCalledTimes(3)
})
