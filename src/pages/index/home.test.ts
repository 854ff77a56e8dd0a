/*
 * Checks what the home screen works out apart from its layout: which work waits for the user, how
 * dispatches are counted, what a card says and what a scanned label leads to. Requests and camera
 * are replaced by mocks, while the rest of the API module stays real, RequestError included. Tests
 * that need an answer set it before they call the code; the signed-in user is stored only for the
 * tests of pending work.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import { shownToast } from '@/platform/messages/toast'
import * as store from '@/platform/storage/store'
import { mountScreen } from '@/platform/test-screen'
import { RequestError } from '@/utils/api'
import { setLocale } from '@/utils/i18n'
import { countWaiting } from './dispatches'
import { cleanDescription, loadPendingWork, orderLines } from './pending'
import { isScannedEquipment, useEquipmentScan } from './scan'

const getWorkbenchOverview = vi.fn()
const getWorkOrders = vi.fn()
const getEquipment = vi.fn()
// Vitest lifts this above the constants, so the mocks are wrapped in functions and touched only
// when called.
vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  getWorkbenchOverview: () => getWorkbenchOverview(),
  getWorkOrders: (params: unknown) => getWorkOrders(params),
  getEquipment: () => getEquipment(),
  getEquipments: () => getEquipment(),
}))
vi.mock('@/composables/asking/scan', () => ({ scanCode: async () => 'EQ-1' }))

const order = (id: string, fields: object = {}) => ({
  work_order_id: id,
  status: 'pending',
  assigned_to: 'U-1',
  ...fields,
})
const ids = async () => (await loadPendingWork()).map((item) => item.hierarchy_group_id ?? item.work_order_id)

describe('pending work', () => {
  beforeEach(() => {
    vi.clearAllMocks()
    // The same user as in order(), so that the fallback keeps those orders.
    store.set('kalvio_user', '{"user_id":"U-1"}')
  })

  // WO-1 is completed and another user's, yet it stays: what the workbench names isn't filtered.
  // WO-2 and WO-3 fold into HG-1.
  test('is what the workbench names, whatever its state, newest first', async () => {
    const items = [
      order('WO-1', { created_at: '2026-03-01', status: 'completed', assigned_to: 'U-9' }),
      order('WO-2', { created_at: '2026-03-02', hierarchy_group_id: 'HG-1' }),
      order('WO-3', { created_at: '2026-03-03', hierarchy_group_id: 'HG-1' }),
    ]
    getWorkbenchOverview.mockResolvedValue({ pending_work_orders: { items } })
    expect(await ids()).toEqual(['HG-1', 'WO-1'])
    expect(getWorkOrders).not.toHaveBeenCalled()
  })

  test('else the open orders of the user from two pages at most', async () => {
    getWorkbenchOverview.mockRejectedValue(new Error('down'))
    const full = Array.from({ length: 30 }, (_, n) => order(`OLD-${n}`, { status: 'rated' }))
    const first = order('WO-1', { status: '進行中' })
    // Page one holds 29 rated orders and WO-1; page two repeats WO-1, which is kept once, and WO-3
    // falls out as it belongs to U-2.
    getWorkOrders.mockResolvedValueOnce({ rows: [...full.slice(1), first], more: true })
    // An order that came in between has pushed the last one onto the second page as well.
    getWorkOrders.mockResolvedValueOnce({
      rows: [first, order('WO-2'), order('WO-3', { assigned_to: 'U-2' }), ...full.slice(2)],
    })
    expect(await ids()).toEqual(['WO-1', 'WO-2'])
    expect(getWorkOrders).toHaveBeenCalledTimes(2)
  })
})

// 3 inside the group, 1 pending by itself, 0 for the accepted one.
test('grouped dispatches count what they hold', () => {
  const waiting = { is_hierarchy: true, status_summary: { pending: 3 } }
  expect(countWaiting([waiting, { dispatch_status: 'pending' }, { dispatch_status: 'accepted' }])).toBe(4)
})

test('a card says nothing twice, and nothing of the plan behind the order', () => {
  expect(cleanDescription('由点检计划 季度保养 自动生成\r\n 检查  钢丝绳 ')).toBe('检查 钢丝绳')
  const crane = {
    title: '一号吊',
    equipment_name: '一号吊',
    equipment_model_name: 'QD-10',
    description: '一号吊',
  }
  // With the title equal to the name, name and description would only repeat it; the model is new
  // and stays.
  expect(orderLines({ work_order_id: 'WO-1', ...crane })).toEqual({
    equipment: '',
    type: '',
    model: 'QD-10',
    description: '',
  })
  expect(orderLines({ work_order_id: 'WO-1', ...crane, title: '异响' }).equipment).toBe('一号吊')
})

describe('a scanned label', () => {
  // The lift has no barcode, so that field reads as empty text; an empty scan must not match it.
  test('means an equipment only by a whole name or number', () => {
    const lift = { equipment_id: 'EQ-1', serial_number: 'SN-77A', name: '货梯' }
    expect(['sn-77a', '货梯', 'SN-77', ''].map((word) => isScannedEquipment(lift, word))).toEqual([
      true,
      true,
      false,
      false,
    ])
  })
  test.each([
    ['未能查询设备，请检查网络', '重新查询', new RequestError('no network')],
    ['系统维护至 14:00', '重新查询', new RequestError('系统维护至 14:00', 503)],
    ['没有设备权限', undefined, new RequestError('没有设备权限', 403)],
  ])('that could not be looked up says why: %s', async (text, again, error) => {
    await setLocale('zh-CN')
    getEquipment.mockRejectedValue(error)
    let scan!: () => Promise<void>
    const view = { setup: () => ((scan = useEquipmentScan(() => {}).scan), () => null) }
    const { close } = mountScreen(view, 'index')
    // Not awaited: with a question open, scan() ends only once somebody answers.
    void scan()
    await vi.waitFor(() => expect(openQuestion.value?.title ?? shownToast.value?.text).toBe(text))
    // A refusal gets a toast and no question, so there the button is undefined.
    expect(openQuestion.value?.ok).toBe(again)
    close()
  })
})
