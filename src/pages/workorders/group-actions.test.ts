import { flushPromises, mount } from '@vue/test-utils'
import { effectScope, nextTick, type EffectScope } from 'vue'
import { afterEach, beforeAll, beforeEach, expect, it, test, vi } from 'vitest'
import HierarchyMaterialDrawer from '@/components/hierarchy-material-drawer/HierarchyMaterialDrawer.vue'
import OrderPicker from '@/components/order-cards/OrderPicker.vue'
import { openQuestion } from '@/composables/asking/confirm'
import { failure } from '@/platform/failures'
import * as store from '@/platform/storage/store'
import { pass } from '@/platform/test-chance'
import { mountScreen } from '@/platform/test-screen'
import { shownToast } from '@/platform/messages/toast'
import type { HierarchyGroup } from '@/types'
import * as api from '@/utils/api'
import { setLocale } from '@/utils/i18n'
import { tellChanged } from '@/utils/changes'
import { OfflineStorage } from '@/utils/offline-storage'
import { RequestError } from '@/utils/server/request-error'
import { useGroupActions } from './group-actions'
import CostPanel from './CostPanel.vue'
import { preselected, useGroupClose, useGroupStart, type GroupClose } from './group-close'
import { useGroupCosts } from './group-costs'
import { useGroupRating, withDefault } from './group-rating'
import RatingPanel from './RatingPanel.vue'
import Workorders from './workorders.vue'

const upload = vi.hoisted(() => vi.fn())
vi.mock('@/utils/server/request', async (original) => ({
  ...(await original<object>()),
  uploadWorkOrderFile: upload,
}))
vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(),
  rateWorkOrder: vi.fn(),
  updateWorkOrderStatus: vi.fn(),
  getWorkOrder: vi.fn(),
  getGroupWorkOrders: vi.fn(),
  getHierarchyGroups: vi.fn(),
  getWorkOrderCostItems: vi.fn(),
  addWorkOrderCostItem: vi.fn(),
  updateWorkOrderCostItem: vi.fn(),
}))
vi.mock('@/platform/screens/pages', async (original) => ({ ...(await original<object>()), push: vi.fn() }))
const mocked = vi.mocked(api)
const silence = new RequestError('no answer')
const refusal = (status: number, text: string) => new RequestError(text, status)

const groupOf = (status: string): HierarchyGroup => ({
  hierarchy_group_id: 'HG-1',
  hierarchy_root_equipment_id: 'EQ-2',
  work_orders: ['1', '2', '3'].map((n) => ({ work_order_id: `WO-${n}`, equipment_id: `EQ-${n}`, status })),
})

let scope: EffectScope
beforeAll(() => setLocale('zh-CN'))
beforeEach(() => {
  vi.resetAllMocks()
  store.set('kalvio_token', 'token')
  store.set('kalvio_user', '{"user_id":"U-1"}')
  store.set('kalvio_permissions', '["workorder:rate"]')
  shownToast.value = null
  scope = effectScope()
})
afterEach(async () => {
  vi.useRealTimers()
  scope.stop()
  // A form that was sent before the phone had told what it holds is stored only then.
  await OfflineStorage.getAllDrafts()
  await flushPromises()
  await OfflineStorage.clearAll()
})

test('a new default goes to rows that nobody rated otherwise', () => {
  const rows = [0, 3, 5].map((stars) => ({ order: { work_order_id: 'W' }, stars }))
  expect(withDefault(rows, 3, 4).map(({ stars }) => stars)).toEqual([4, 4, 5])
})

it.each([
  ['sends the others after one that got lost', () => Promise.reject(silence), ['WO-2']],
  ['tries no further one behind a silent server', () => new Promise<never>(() => {}), ['WO-2', 'WO-3']],
])('keeps refused ratings in the panel, and %s', async (_, rate, waiting) => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const replace = vi.fn()
  const rating = scope.run(() => useGroupRating(replace))!
  mocked.rateWorkOrder
    .mockResolvedValue(undefined as never)
    .mockRejectedValueOnce(refusal(422, 'too late'))
    .mockImplementationOnce(rate)
  rating.rateAll(groupOf('completed'))
  rating.setDefault(4)
  await pass(rating.submit())
  expect(
    (await pass(OfflineStorage.getPendingRequests())).map(({ metadata }) => metadata.workOrderId),
  ).toEqual(waiting)
  expect(rating.rows.value).toMatchObject([
    { order: { work_order_id: 'WO-1' }, stars: 4, problem: 'too late' },
  ])
  expect(replace.mock.calls[0]![0].work_orders).toMatchObject([
    { status: 'completed' },
    { status: 'rated', rating: 4, _offlineRatingPending: true },
    { status: 'rated' },
  ])
})

it('has nothing left to rate, or to ask, once colleagues have rated all orders', async () => {
  const rating = scope.run(() => useGroupRating(vi.fn()))!
  mocked.rateWorkOrder.mockRejectedValue(refusal(400, 'already_rated'))
  mocked.getWorkOrder.mockResolvedValue({ work_order_id: 'WO-1', rating: 5 })
  rating.rateAll(groupOf('completed'))
  rating.setDefault(4)
  await rating.submit()
  expect([rating.group.value, shownToast.value?.text]).toEqual([null, '该工单已评价过'])
})

it('has the ratings of a group again that were begun before the app was closed', async () => {
  const open = async () => {
    const rating = scope.run(() => useGroupRating(vi.fn()))!
    rating.rateAll(groupOf('completed'))
    await OfflineStorage.getAllDrafts()
    await flushPromises()
    return rating
  }
  const first = await open()
  first.setDefault(4)
  first.setRow(first.rows.value[1]!, 2)
  first.feedback.value = '等了两天'
  await nextTick()
  scope.stop()

  scope = effectScope()
  const again = await open()
  expect([again.rows.value.map(({ stars }) => stars), again.feedback.value]).toEqual([[4, 2, 4], '等了两天'])
  again.close()
  expect((await open()).feedback.value).toBe('')
})

it('starts the others after a refusal, and no further one once the network is gone', async () => {
  const replace = vi.fn()
  const { start } = scope.run(() => useGroupStart(replace))!
  const begin = async (known = groupOf('pending')) => {
    let group = groupOf('pending')
    const ended = start(() => group)
    group = known
    await openQuestion.value!.answer(true)
    await ended
    return shownToast.value?.text
  }
  mocked.updateWorkOrderStatus.mockRejectedValueOnce(refusal(409, 'on hold'))
  expect(await begin()).toBe('成功开始 2 个工单，失败 1 个 · on hold')
  // The card doesn't offer it again, though the list may not be read for a while.
  expect(replace.mock.calls[0]![0].work_orders).toMatchObject([
    { status: 'pending' },
    { status: 'in-progress' },
    { status: 'in-progress' },
  ])
  mocked.updateWorkOrderStatus.mockReset().mockRejectedValueOnce(silence)
  mocked.getWorkOrder.mockRejectedValueOnce(silence)
  expect(await begin()).toBe('成功开始 0 个工单，失败 3 个 · no answer')
  expect(mocked.updateWorkOrderStatus).toHaveBeenCalledOnce()

  // It had arrived after all.
  mocked.getWorkOrder.mockResolvedValueOnce({ work_order_id: 'WO-1', status: 'in-progress' })
  expect(await begin()).toBe('成功开始 3 个工单')
  expect(mocked.updateWorkOrderStatus).toHaveBeenCalledTimes(3)

  // The list was read again while the question stood.
  expect(await begin(groupOf('completed'))).toBe('成功开始 0 个工单')
})

it('puts no order back in progress that may have been finished in the inspection above', async () => {
  const { inspect } = scope.run(() => useGroupActions(vi.fn()))!
  for (const now of ['pending', 'completed']) {
    mocked.getGroupWorkOrders.mockResolvedValueOnce(groupOf(now).work_orders!)
    await inspect(groupOf('pending'))
  }
  expect(mocked.updateWorkOrderStatus).toHaveBeenCalledTimes(3)
})

it('goes on with the photos of a close whose answer got lost, and tells those that are missing', async () => {
  const replace = vi.fn()
  const closing = scope.run(() => useGroupClose(replace))!
  mocked.apiRequest.mockRejectedValueOnce(silence)
  mocked.getHierarchyGroups.mockResolvedValue({ groups: [groupOf('completed')], total_pages: 1 })
  upload.mockRejectedValueOnce(failure('unavailable'))
  closing.show(groupOf('in-progress'))
  closing.entry.value = { reason: 'completed', remark: '', photos: ['local://a/1.jpg', 'local://b/2.jpg'] }
  await closing.submit()
  expect(mocked.apiRequest.mock.calls[0]![1]).toMatchObject({ data: { work_order_ids: ['WO-2'] } })
  expect(upload).toHaveBeenCalledTimes(2)
  expect(shownToast.value?.text).toBe('成功关闭 3 个工单 · 1 张照片未上传')
  expect(closing.group.value).toBeNull()
  // The card doesn't offer it again, though the list may not be read for a while.
  expect(replace.mock.calls[0]![0]).toMatchObject({
    status_summary: { 'in-progress': 0, completed: 3 },
    work_orders: groupOf('completed').work_orders,
  })
})

it('shows no order as closed that the server may have left open', async () => {
  const replace = vi.fn()
  const closing = scope.run(() => useGroupClose(replace))!
  mocked.apiRequest.mockResolvedValueOnce({ updated_count: 1 })
  mocked.getHierarchyGroups.mockResolvedValue({ groups: [groupOf('in-progress')], total_pages: 1 })
  closing.show(groupOf('in-progress'))
  closing.entry.value = { reason: 'completed', remark: '', photos: [] }
  await closing.submit()
  expect(shownToast.value?.text).toBe('成功关闭 1 个工单')
  expect(replace).not.toHaveBeenCalled()
})

it('keeps the panel when nothing was closed', async () => {
  const closing = scope.run(() => useGroupClose(vi.fn()))!
  mocked.apiRequest.mockResolvedValueOnce({ updated_count: 0 })
  mocked.getHierarchyGroups.mockResolvedValue({ groups: [groupOf('in-progress')], total_pages: 1 })
  closing.show(groupOf('in-progress'))
  closing.entry.value = { reason: 'duplicate', remark: '', photos: [] }
  await closing.submit()
  expect([shownToast.value?.text, Boolean(closing.group.value)]).toEqual(['批量关闭失败', true])
  expect(preselected(groupOf('rated'))).toEqual([])
})

it('adds a cost once, though its answer got lost, and tells an incomplete sum', async () => {
  const costs = scope.run(useGroupCosts)!
  const line = { id: 'C-1', cost_type: 'labor', quantity: 2, unit_price: 80, cost_date: '2026-03-01' }
  mocked.getWorkOrderCostItems.mockResolvedValueOnce([line]).mockRejectedValueOnce(silence)
  mocked.getWorkOrderCostItems.mockResolvedValueOnce([])
  costs.show(groupOf('in-progress'))
  await vi.waitFor(() => expect(costs.costs.value.value?.missing).toBe(1))
  expect(costs.total.value).toBe(160)

  costs.pick(costs.orders.value[0]!)
  await vi.waitFor(() => expect(costs.lines.value).toEqual([line]))
  expect(mocked.getWorkOrderCostItems).toHaveBeenCalledTimes(3)
  mocked.getWorkOrderCostItems.mockResolvedValue([line, { ...line, id: 'C-2' }]).mockResolvedValueOnce([line])
  mocked.addWorkOrderCostItem.mockRejectedValueOnce(silence)
  costs.edit(line)
  costs.form.id.value = ''
  await costs.submit()
  expect([shownToast.value?.text, costs.lines.value.length]).toEqual(['费用已添加', 2])
  expect(mocked.addWorkOrderCostItem).toHaveBeenCalledOnce()
})

it('shows a cost whose answer got lost when its order is chosen again', async () => {
  const costs = scope.run(useGroupCosts)!
  const line = { id: 'C-1', cost_type: 'labor', quantity: 2, unit_price: 80, cost_date: '2026-03-01' }
  mocked.getWorkOrderCostItems.mockResolvedValue([])
  costs.show(groupOf('in-progress'))
  await costs.pick(costs.orders.value[0]!)
  Object.assign(costs.form.form.value, { cost_type: 'labor', unit_price: '80' })
  mocked.addWorkOrderCostItem.mockImplementationOnce(async () => {
    mocked.getWorkOrderCostItems.mockResolvedValue([line]).mockRejectedValueOnce(silence)
    throw silence
  })
  await costs.submit()
  expect(shownToast.value?.text).toBe('no answer')
  const picked = costs.pick(costs.orders.value[0]!)
  void openQuestion.value!.answer(true)
  await picked
  await vi.waitFor(() => expect(costs.lines.value).toEqual([line]))
})

it('takes no older line, and none with another supplier, for the one that it could not send', async () => {
  const costs = scope.run(useGroupCosts)!
  const line = { id: 'C-1', cost_type: 'outsource', quantity: 1, unit_price: 80, cost_date: '2026-03-01' }
  mocked.getWorkOrderCostItems.mockRejectedValue(silence)
  costs.show(groupOf('in-progress'))
  costs.pick(costs.orders.value[0]!)
  await vi.waitFor(() => expect(costs.costs.failed.value).toBe(true))
  costs.edit(line)
  costs.form.id.value = ''
  await costs.submit()
  mocked.getWorkOrderCostItems.mockResolvedValue([line])
  await costs.submit()
  expect(mocked.addWorkOrderCostItem).toHaveBeenCalledOnce()

  mocked.updateWorkOrderCostItem.mockRejectedValueOnce(silence)
  costs.edit(line)
  costs.form.form.value.supplier_id = 'S-1'
  await costs.submit()
  expect([shownToast.value?.text, costs.form.id.value]).toEqual(['no answer', 'C-1'])
})

it('changes what was changed in a cost line, leaves what a colleague has changed in it, and adds it anew once it is deleted', async () => {
  const costs = scope.run(useGroupCosts)!
  const line = { id: 'C-1', cost_type: 'labor', quantity: 2, unit_price: 80, cost_date: '2026-03-01' }
  mocked.getWorkOrderCostItems.mockResolvedValue([line])
  costs.show(groupOf('in-progress'))
  costs.pick(costs.orders.value[0]!)
  await vi.waitFor(() => expect(costs.lines.value).toEqual([line]))
  costs.edit(line)
  costs.form.form.value.quantity = '3'
  mocked.getWorkOrderCostItems.mockResolvedValue([{ ...line, unit_price: 95, receipt_no: 'R-7' }])
  await costs.submit()
  const both = expect.objectContaining({ quantity: 3, unit_price: 95, receipt_no: 'R-7' })
  expect(mocked.updateWorkOrderCostItem).toHaveBeenLastCalledWith('WO-1', 'C-1', both)

  costs.edit(line)
  costs.form.form.value.quantity = '4'
  mocked.getWorkOrderCostItems.mockResolvedValue([])
  mocked.updateWorkOrderCostItem.mockRejectedValueOnce(refusal(404, 'no such line'))
  await costs.submit()
  expect(shownToast.value?.text).toBe('此记录已被删除。再次保存将新建一条')
  await vi.waitFor(() => expect(costs.form.id.value).toBe(''))
  await costs.submit()
  expect(mocked.addWorkOrderCostItem).toHaveBeenCalledWith('WO-1', expect.objectContaining({ quantity: 4 }))
})

it('keeps a cost that is half filled in when a stray tap chooses another order or line', async () => {
  const costs = scope.run(useGroupCosts)!
  mocked.getWorkOrderCostItems.mockResolvedValue([])
  costs.show(groupOf('in-progress'))
  costs.pick(costs.orders.value[0]!)
  costs.form.form.value.description = '吊装'
  for (const tap of [() => costs.pick(costs.orders.value[1]!), () => costs.edit({ id: 'C-1' })]) {
    const tapped = tap()
    void openQuestion.value?.answer(false)
    await tapped
    expect([costs.target.value?.work_order_id, costs.form.form.value.description]).toEqual(['WO-1', '吊装'])
  }
  await vi.waitFor(async () => expect(await OfflineStorage.getDraft('cost_WO-1')).not.toBeNull())
})

it('stays with its group while a line of it is being deleted', async () => {
  const costs = scope.run(useGroupCosts)!
  mocked.getWorkOrderCostItems.mockResolvedValue([])
  mocked.apiRequest.mockReturnValue(new Promise(() => {}))
  costs.show(groupOf('in-progress'))
  await costs.pick(costs.orders.value[0]!)
  void costs.remove({ id: 'C-1' })
  await openQuestion.value!.answer(true)
  await flushPromises()
  costs.show({ ...groupOf('in-progress'), hierarchy_group_id: 'HG-2' })
  expect(costs.group.value!.hierarchy_group_id).toBe('HG-1')
})

it('goes on with a change that was begun earlier while the lines of the former order are read again', async () => {
  const costs = scope.run(useGroupCosts)!
  const line = { id: 'C-1', cost_type: 'labor', quantity: 2, unit_price: 80, cost_date: '2026-03-01' }
  const empty = costs.form.form.value
  const begun = { id: 'C-2', form: { ...empty, description: '吊装' }, begun: empty, known: [] }
  await OfflineStorage.changeDraft('cost', 'cost_WO-2', () => begun)
  mocked.getWorkOrderCostItems.mockResolvedValue([line])
  costs.show(groupOf('in-progress'))
  await costs.pick(costs.orders.value[2]!)
  await vi.waitFor(() => expect(costs.lines.value).toEqual([line]))
  costs.edit(line)
  costs.form.form.value.quantity = '3'
  let answer = (_: never) => {}
  mocked.updateWorkOrderCostItem.mockImplementationOnce(() => {
    mocked.getWorkOrderCostItems.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
    return Promise.reject(refusal(422, 'locked'))
  })
  await costs.submit()
  expect(shownToast.value?.text).toBe('locked')

  mocked.getWorkOrderCostItems.mockReturnValue(new Promise(() => {}))
  const picked = costs.pick(costs.orders.value[1]!)
  void openQuestion.value!.answer(true)
  await picked
  await vi.waitFor(() => expect(costs.form.id.value).toBe('C-2'))
  answer([line] as never)
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(costs.form.id.value).toBe('C-2')
})

it.each([
  ['closed', (closing: GroupClose) => closing.submit()],
  ['left open after all', (closing: GroupClose) => closing.close()],
])('keeps nothing of the form on the phone once its group is %s', async (_, end) => {
  const closing = scope.run(() => useGroupClose(vi.fn()))!
  mocked.apiRequest.mockResolvedValueOnce({ updated_count: 3 })
  closing.show(groupOf('in-progress'))
  closing.entry.value = { reason: 'completed', remark: '', photos: [] }
  await vi.waitFor(async () => expect(await OfflineStorage.getDraft('close_HG-1')).not.toBeNull())
  await end(closing)
  expect(closing.group.value).toBeNull()
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect(await OfflineStorage.getDraft('close_HG-1')).toBeNull()
})

it('reads all costs anew when "all" is tapped once more, and leads back from changing one by a tap on the chosen order', async () => {
  mocked.getWorkOrderCostItems.mockResolvedValue([])
  const costs = scope.run(useGroupCosts)!
  costs.show(groupOf('in-progress'))
  const panel = mount(CostPanel, { props: { costs } })
  await flushPromises()
  mocked.getWorkOrderCostItems.mockClear()
  const tapChosen = () => panel.findComponent(OrderPicker).get('[aria-pressed=true]').trigger('click')
  await tapChosen()
  expect(mocked.getWorkOrderCostItems).toHaveBeenCalledTimes(3)

  await costs.pick(costs.orders.value[0]!)
  await costs.edit({ id: 'C-1' })
  await tapChosen()
  expect(costs.form.id.value).toBe('')
  panel.unmount()
})

it('tells two motors of one name apart for parts, costs and ratings', async () => {
  vi.stubGlobal('fetch', async () => Response.json([]))
  mocked.getWorkOrderCostItems.mockResolvedValue([{ id: 'C-1' }])
  const group = groupOf('completed')
  const names = ['起升电机', '起升电机', '卷筒']
  group.work_orders!.forEach((order, at) => (order.equipment_name = names[at]))
  const [costs, rating] = scope.run(() => [useGroupCosts(), useGroupRating(vi.fn())] as const)!
  costs.show(group)
  rating.rateAll(group)
  const panels = [
    mount(CostPanel, { props: { costs } }),
    mount(HierarchyMaterialDrawer, { props: { visible: true, group } }),
    mount(RatingPanel, { props: { rating } }),
  ] as const
  await flushPromises()
  const offered = panels.slice(0, 2).map((panel) => panel.getComponent(OrderPicker).findAll('button'))
  const rated = panels[2].findAllComponents({ name: 'StarRating' }).slice(1)
  const shown = ['起升电机 · EQ-1', '起升电机 · EQ-2', '卷筒']
  for (const [, ...buttons] of offered) {
    expect(buttons.map((one) => one.text()).toSorted()).toEqual(shown.toSorted())
  }
  expect(rated.map((stars) => stars.props('label'))).toEqual(shown)
  expect(costs.lines.value.map((line) => line._source_wo_name)).toEqual(shown)
  rating.close()
  await flushPromises()
  for (const panel of panels) panel.unmount()
})

it('shows the orders that a group has by now in the drawer that stays open after a booking', async () => {
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  const reply = (...groups: HierarchyGroup[]) => ({ groups, total_groups: groups.length, total_pages: 1 })
  const group = groupOf('in-progress')
  mocked.getHierarchyGroups.mockResolvedValue(reply(group))
  store.set('workOrderViewMode', 'hierarchy')
  const { wrapper, close } = mountScreen(Workorders, 'workorders')
  const materials = () => wrapper.findAll('.group .booking button')[0]!
  await vi.waitFor(() => expect(materials()).toBeTruthy())
  await materials().trigger('click')
  const drawer = await vi.waitFor(() => wrapper.getComponent(HierarchyMaterialDrawer))
  const shown = () => drawer.props('group')?.work_orders?.length

  mocked.getHierarchyGroups.mockResolvedValue(reply({ ...group, work_orders: group.work_orders!.slice(1) }))
  tellChanged('work-orders')
  await vi.waitFor(() => expect(shown()).toBe(2))
  mocked.getHierarchyGroups.mockResolvedValue(reply())
  tellChanged('work-orders')
  await vi.waitFor(() => expect(wrapper.find('.group').exists()).toBe(false))
  expect(shown()).toBe(2)
  close()
})
