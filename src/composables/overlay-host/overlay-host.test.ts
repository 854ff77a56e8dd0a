/*
 * Mounts the overlay host in an empty screen and checks what its drawer, popup and fault report
 * show when answers come late, fail or arrive after the user has moved on. The server functions
 * are mocks: a test sets their next answers, calls the host as a screen would, lets pending
 * promises run and then reads the refs. Navigation is a mock as well, so where a start leads is
 * read from the calls of `push`. The mounted screen is kept in one shared variable, which lets
 * tests cover and uncover it and the cleanup close it; mocks and toast are reset before each test.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { failure } from '@/platform/failures'
import { defineComponent } from 'vue'
import * as store from '@/platform/storage/store'
import { mountScreen, type TestScreen } from '@/platform/test-screen'
import { loadingText } from '@/platform/messages/loading'
import { shownToast } from '@/platform/messages/toast'
import type { Equipment, HierarchyGroup, WorkOrder } from '@/types'
import * as api from '@/utils/api'
import { tellChanged } from '@/utils/changes'
import { setLocale } from '@/utils/i18n'
import { OfflineStorage } from '@/utils/offline-storage'
import { RequestError } from '@/utils/server/request-error'
import { showWork, startWork, useOverlayHost, type OverlayHost, type OverlayHostOptions } from '.'

/**
 * Calls of `vi.mock` are moved above the imports, so a variable that their factories use has to be
 * hoisted too.
 */
const push = vi.hoisted(() => vi.fn())
const switchToMainTab = vi.hoisted(() => vi.fn())
// Spreading the real module replaces `push` alone; the other exports keep working.
vi.mock('@/platform/screens/pages', async (original) => ({ ...(await original<object>()), push }))
vi.mock('@/utils/main-tab', () => ({ switchToMainTab }))
// Plain functions instead of mocks, so the reset before each test leaves the permissions granted.
vi.mock('@/utils/permissions', () => ({ can: () => true, requirePermission: () => true }))
// This object replaces the whole module: a server function that the host starts to use has to be
// added here, or its import is not defined in these tests.
vi.mock('@/utils/api', () => ({
  cancelApproval: vi.fn(),
  checkFavorite: vi.fn(),
  getApproval: vi.fn(),
  getApprovalByBusiness: vi.fn(),
  getEquipment: vi.fn(),
  getEquipmentHistorySummary: vi.fn(),
  getEquipmentMaintenanceHistory: vi.fn(),
  getEquipmentRepairHistory: vi.fn(),
  getEquipmentSpareUsageHistory: vi.fn(),
  getGroupWorkOrders: vi.fn(),
  getHierarchyGroups: vi.fn(),
  getWorkOrder: vi.fn(),
  setWorkOrderInProgress: vi.fn(),
  updateWorkOrderStatus: vi.fn(),
}))

let screen: TestScreen
/**
 * The composable has to run inside a component's setup. Mounting runs that setup at once, so
 * `host` is assigned before it is returned. A test that calls this twice must close the first
 * screen itself, because `screen` keeps the last one only.
 */
function hostOf(options: OverlayHostOptions = {}): OverlayHost {
  let host!: OverlayHost
  const view = defineComponent(() => {
    host = useOverlayHost(options)
    return () => null
  })
  screen = mountScreen(view, 'index')
  return host
}

/** The next answer to a request comes when the test says so. */
function hold<T>(request: (...args: never[]) => Promise<T>) {
  // The executor of a promise runs synchronously, so `resolve` and `reject` are in place when this
  // object is returned. Just the next call gets the held promise; later calls fall back to the
  // usual answer.
  const answer = {} as { resolve(value: T): void; reject(error: Error): void }
  const reply = new Promise<T>((resolve, reject) => Object.assign(answer, { resolve, reject }))
  vi.mocked(request).mockReturnValueOnce(reply)
  return answer
}

const order = (id: string, fields: Partial<WorkOrder> = {}): WorkOrder => ({ work_order_id: id, ...fields })
/**
 * Without orders the list is empty, and such a card tells too little to stay open when its group
 * can't be loaded.
 */
const group = (id: string, ...work_orders: WorkOrder[]) => ({ hierarchy_group_id: id, work_orders })
const equipment = (id: string, fields = {}) => ({ equipment_id: id, name: id, ...fields })

// The toasts are compared with their Chinese texts.
beforeAll(() => setLocale('zh-CN'))
// The reset comes first, because it also drops answers that an earlier test queued and the
// defaults set below. By default no group is listed, so a fetched group keeps what its card knew,
// and each equipment is found with a model made from its id.
beforeEach(() => {
  vi.resetAllMocks()
  shownToast.value = null
  vi.mocked(api.getHierarchyGroups).mockResolvedValue({ groups: [] })
  vi.mocked(api.getEquipmentHistorySummary).mockResolvedValue({})
  vi.mocked(api.getEquipment).mockImplementation(async (id) => equipment(id, { model: `model of ${id}` }))
})
// Every test has to mount a screen through `hostOf`, since this closes whichever was mounted last.
afterEach(() => screen.close())

describe('the drawer', () => {
  it('shows what was opened last, and nothing once it is closed', async () => {
    const { drawer, showOrder } = hostOf()
    // Holds the answer for G-1 so that it arrives when W-1 has already taken its place.
    const late = hold(api.getHierarchyGroups)
    void showOrder(group('G-1'))
    expect(drawer.loading.value).toBe(true)
    // Orders are not among the default `fetches`, so W-1 is shown without a request and the late
    // group must not replace it.
    void showOrder(order('W-1'))
    late.resolve({ groups: [group('G-1')] })
    await flushPromises()
    expect([drawer.record.value, drawer.loading.value]).toEqual([order('W-1'), false])

    // The failure comes after `close` has emptied `opened`. `complete` then finds another value
    // than the one it began with and returns before it could show a toast.
    const failing = hold(api.getHierarchyGroups)
    void showOrder(group('G-1'))
    drawer.close()
    failing.reject(new Error('no'))
    await flushPromises()
    expect([drawer.visible.value, shownToast.value]).toEqual([false, null])
  })

  it('keeps what the card knew of a group that is gone, and closes when it can not be read', async () => {
    const { drawer, showOrder } = hostOf()
    // The default answer lists no group, so the loader falls back to the card. That card got its
    // plan name from the title of its order.
    await showOrder(group('G-1', order('W-1', { title: 'Lift' })))
    expect(drawer.record.value).toMatchObject({
      hierarchy_plan_name: 'Lift',
      work_orders: [order('W-1', { title: 'Lift' })],
    })
    // Without a network it shows what the card knows, and completes it later.
    vi.mocked(api.getHierarchyGroups).mockRejectedValueOnce(new Error('no'))
    // A plain error is not of the kind `network`, so the rest is `missing` and not `offline`. The
    // card has an order to show and therefore stays.
    await showOrder(group('G-1', order('W-1')))
    expect([drawer.visible.value, drawer.rest.value]).toEqual([true, 'missing'])
    // Nothing is returned to wait for, hence the flush. The request now succeeds with an empty
    // list, which counts as complete: the card's own content is taken and `rest` becomes empty.
    drawer.completeAgain()
    await flushPromises()
    expect(drawer.rest.value).toBe('')

    vi.mocked(api.getHierarchyGroups).mockRejectedValue(new Error('no'))
    // The same failure closes this drawer, because a card without orders has nothing to show in
    // the meantime.
    await showOrder(group('G-1'))
    expect(drawer.visible.value).toBe(false)
    expect(shownToast.value).not.toBeNull()
  })

  it('shows without a network what the card knows, and completes it when the network is back', async () => {
    const { drawer, showOrder } = hostOf()
    const card = group('G-1', order('W-1', { title: 'Lift' }))
    vi.mocked(api.getHierarchyGroups).mockRejectedValueOnce(failure('network'))
    await showOrder(card)
    expect([drawer.visible.value, drawer.loading.value, drawer.rest.value]).toEqual([true, false, 'offline'])
    expect([drawer.record.value, shownToast.value]).toMatchObject([card, null])

    // The loaded group begins with another order, `Root`. The title is still `Lift` afterwards
    // because it comes from what was tapped and not from the loaded record.
    const loaded = group('G-1', order('W-2', { title: 'Root' }), order('W-1'))
    vi.mocked(api.getHierarchyGroups).mockResolvedValueOnce({ groups: [loaded] })
    // The network's return reaches the drawer through `useReload`, whose `renew` completes a
    // record that still lacks its rest.
    dispatchEvent(new Event('online'))
    await flushPromises()
    expect([drawer.rest.value, drawer.title.value]).toEqual(['', 'Lift'])
    expect(drawer.record.value).toMatchObject(loaded)

    // The card is the one that stayed open without a network. A refusal closes it all the same, as
    // the server has answered that this user may not see it.
    const refusal = Object.assign(new Error('no'), { status: 403 })
    vi.mocked(api.getHierarchyGroups).mockRejectedValueOnce(refusal)
    await showOrder(card)
    expect(drawer.visible.value).toBe(false)
  })

  it('shows an order of a group as an order', async () => {
    const { drawer, showOrder } = hostOf({ fetches: ['order', 'group'], childrenInDrawer: true })
    // The child carries the id of its group, yet has to be fetched as an order. The title `Lift`
    // occurs in the answer of `getWorkOrder` alone, so it proves which request was made.
    const child = order('W-1', { hierarchy_group_id: 'G-1' })
    vi.mocked(api.getWorkOrder).mockResolvedValue({ ...child, title: 'Lift' })
    await showOrder(group('G-1', child))
    drawer.viewChild(child)
    await flushPromises()
    expect(drawer.record.value).toMatchObject({ title: 'Lift', isGroup: false })
  })

  it('hands a group over to its materials and takes it back', async () => {
    const { drawer, showOrder } = hostOf()
    await showOrder(group('G-1', order('W-1')))
    // The drawer is hidden but keeps its record, which `closeMaterial` needs to show it again.
    // Booking changes nothing here because `booksOnce` is not set.
    drawer.openMaterial()
    drawer.materialBooked()
    expect([drawer.visible.value, drawer.materialVisible.value]).toEqual([false, true])
    drawer.closeMaterial()
    expect([drawer.visible.value, drawer.materialVisible.value]).toEqual([true, false])
  })
})

describe('starting', () => {
  const waiting = { type: '点检', status: 'pending' }
  const detail = ['workorder-detail', { id: 'W-1' }]
  const inspection = { batch: 'true', groupId: 'G-1', groupName: 'G-1', ids: 'W-1,W-2', from: 'home' }
  // Starting this group puts W-1 in progress and leaves W-2, which awaits approval, untouched.
  // Both are still among the ids that the inspection receives.
  const pair = {
    ...group('G-1', order('W-1', waiting), order('W-2', { approval_status: 'pending' })),
    hierarchy_plan_name: 'G-1',
  }
  // `void` matters: the setter returns the mock, and a function returned from `beforeEach` would
  // be called as a cleanup after the test.
  beforeEach(() => void vi.mocked(api.getGroupWorkOrders).mockResolvedValue(pair.work_orders))

  // Each row has a label, the start action, the card, the expected arguments of `push` and the ids
  // put in progress. Null means that no screen opens, and then the drawer has to stay.
  it.each([
    ['an inspection', startWork('home'), order('W-1', waiting), detail, ['W-1']],
    ['a repair', startWork('home'), order('W-1', { type: 'repair', status: 'pending' }), detail, []],
    ['an unapproved order', startWork('home'), order('W-1', { approval_status: 'pending' }), null, []],
    ['a group', startWork('home'), pair, ['inspection', inspection], ['W-1']],
    ['a group where only its first order is shown', showWork(), pair, detail, []],
    ['a group without orders', showWork(), group('G-1'), null, []],
    ['nothing where nothing can be started', undefined, order('W-1'), null, []],
  ])('%s', async (_, start, row, opened, started) => {
    const { drawer, showOrder } = hostOf({ start })
    vi.mocked(api.getHierarchyGroups).mockResolvedValue({ groups: [row as HierarchyGroup] })
    await showOrder(row)
    await drawer.start()
    expect(push.mock.calls).toEqual(opened ? [opened] : [])
    // A single order and the orders of a group are put in progress by different requests, so the
    // calls of both are joined before their ids are compared.
    const calls = [api.setWorkOrderInProgress, api.updateWorkOrderStatus].flatMap(
      (call) => vi.mocked(call).mock.calls,
    )
    expect(calls.map(([id]) => id)).toEqual(started)
    expect(drawer.visible.value).toBe(!opened)
  })

  it('begins a group with the order whose row in a history was tapped', async () => {
    const { popup, drawer, showEquipment } = hostOf({ popup: {}, start: startWork('home') })
    vi.mocked(api.getHierarchyGroups).mockResolvedValue({ groups: [pair] })
    await showEquipment(equipment('EQ-2'))
    // The row names its group, so the host opens the group and passes W-2 along as the order to
    // begin with. `start` hands it on, and it arrives as `focus`.
    popup!.openRow({ work_order_id: 'W-2', hierarchy_group_id: 'G-1' })
    await flushPromises()
    await drawer.start()
    expect(push.mock.calls).toEqual([['inspection', { ...inspection, focus: 'W-2' }]])
  })

  // In both cases the drawer still shows the very object that was tapped. `start` is told so by
  // its second argument, and the ids are left out because the card's list may be incomplete.
  it.each([
    ['could not be read', () => Promise.reject(new Error('no network'))],
    ['is not listed', async () => ({ groups: [] })],
  ])('leaves it to the inspection which orders a group has that %s', async (_, reply) => {
    const { drawer, showOrder } = hostOf({ start: startWork('home') })
    vi.mocked(api.getHierarchyGroups).mockImplementationOnce(reply)
    await showOrder(structuredClone(pair))
    await drawer.start()
    // `toEqual` treats a key that is undefined like one that is absent.
    expect(push.mock.calls).toEqual([['inspection', { ...inspection, ids: undefined }]])
  })

  it('closes the drawer of a group whose other orders came meanwhile', async () => {
    const { drawer, showOrder } = hostOf({ start: startWork('home') })
    vi.mocked(api.getHierarchyGroups).mockRejectedValueOnce(new Error('no network'))
    await showOrder(pair)
    // Keeps the start under way while `completeAgain` replaces the record. The new record is
    // another object with the same id, and since `changed` compares ids the drawer still closes.
    const late = hold(api.updateWorkOrderStatus)
    const started = drawer.start()
    vi.mocked(api.getHierarchyGroups).mockResolvedValueOnce({ groups: [pair] })
    drawer.completeAgain()
    await flushPromises()
    late.resolve({})
    await started
    expect([push.mock.calls.length, drawer.visible.value]).toEqual([1, false])
  })

  it('shows what was done on the screen above, and puts nothing back in progress that may be finished', async () => {
    const { drawer, showOrder } = hostOf({ start: startWork('home') })
    // Opens the pair, then returns as if from a screen above. The second request is held after the
    // first was answered, so it catches the reread and the caller decides when that ends.
    const opened = async () => {
      vi.mocked(api.getHierarchyGroups).mockResolvedValueOnce({ groups: [pair] })
      await showOrder(pair)
      const late = hold(api.getHierarchyGroups)
      screen.cover()
      screen.uncover()
      return late
    }
    const late = await opened()
    const orders = [order('W-1', { status: 'completed' }), order('W-2', waiting)]
    // The drawer still has W-1 as pending, but the orders read at the start say it is completed,
    // so no status is sent.
    vi.mocked(api.getGroupWorkOrders).mockResolvedValueOnce(orders.slice(0, 1))
    await drawer.start()
    expect(push.mock.calls).toEqual([['inspection', inspection]])
    expect(api.updateWorkOrderStatus).not.toHaveBeenCalled()
    late.resolve({ groups: [pair] })

    vi.mocked(api.getGroupWorkOrders).mockResolvedValueOnce(orders)
    const read = await opened()
    // This time the reread arrives before the start. W-2 is now waiting without a pending approval
    // and is put in progress, while the completed W-1 is left alone.
    read.resolve({ groups: [group('G-1', ...orders)] })
    await flushPromises()
    expect(drawer.record.value?.work_orders).toEqual(orders)
    await drawer.start()
    expect(vi.mocked(api.updateWorkOrderStatus).mock.calls.map(([id]) => id)).toEqual(['W-2'])
  })

  it('lets an order be started that was approved on the screen above', async () => {
    const { drawer, showOrder } = hostOf({ start: startWork('home') })
    await showOrder(order('W-1', { approval_status: 'pending' }))
    // Opening did not fetch the order, so this answer is first used by the reread on return.
    vi.mocked(api.getWorkOrder).mockResolvedValue(order('W-1', { approval_status: 'approved' }))
    screen.cover()
    screen.uncover()
    await flushPromises()
    expect(drawer.startable.value).toBe(true)
  })

  it('goes on when the start had arrived without an answer', async () => {
    const { drawer, showOrder } = hostOf({ start: startWork('home') })
    // The request fails, but reading the order afterwards shows it in progress, so the start
    // counts as done and the detail opens.
    vi.mocked(api.setWorkOrderInProgress).mockRejectedValue(new Error('no answer'))
    vi.mocked(api.getWorkOrder).mockResolvedValue(order('W-1', { status: 'in-progress' }))
    await showOrder(order('W-1', waiting))
    await drawer.start()
    expect(push.mock.calls).toEqual([detail])
  })

  it('opens an order in a cellar that was started before the app was closed', async () => {
    const { drawer, showOrder } = hostOf({ start: startWork('home') })
    vi.mocked(api.setWorkOrderInProgress).mockRejectedValue(new Error('no network'))
    vi.mocked(api.getWorkOrder).mockRejectedValue(new Error('no network'))
    // Neither starting nor reading works here, so the cached status is all that can tell that the
    // order was started before.
    await OfflineStorage.cacheWorkOrders([order('W-1', { status: 'in-progress' })])
    await showOrder(order('W-1', waiting))
    await drawer.start()
    expect(push.mock.calls).toEqual([detail])
    // Resetting the mocks does not empty this storage; a leftover W-1 in progress could let the
    // next test's refused start go through.
    await OfflineStorage.dropCachedWorkOrder('W-1')
  })

  it('stays where it is when the server refuses', async () => {
    const { drawer, showOrder } = hostOf({ start: startWork('home') })
    // Reading the order brings nothing either after the reset, so there is no sign that the start
    // arrived.
    vi.mocked(api.setWorkOrderInProgress).mockRejectedValue(new Error('no'))
    await showOrder(order('W-1', waiting))
    await drawer.start()
    expect(push).not.toHaveBeenCalled()
    expect([drawer.visible.value, drawer.starting.value]).toEqual([true, false])
  })
})

// Each row has the outcome, what the search for the approval finds, the error of the withdrawal
// and the expected toast. A refusal is told in the server's own words.
it.each([
  ['done', { record_id: 'R' }, undefined, '已撤回审批'],
  ['not found', [], undefined, '未找到审批记录'],
  ['refused', { record_id: 'R' }, new RequestError('已有人审批', 409), '已有人审批'],
])('an approval is withdrawn: %s', async (outcome, found, refusal, told) => {
  const { drawer, showOrder } = hostOf()
  vi.mocked(api.getApprovalByBusiness).mockResolvedValue(found)
  if (refusal) vi.mocked(api.cancelApproval).mockRejectedValue(refusal)
  else vi.mocked(api.cancelApproval).mockResolvedValue({})
  await showOrder(order('W-1', { approval_status: 'pending' }))
  // Two taps at once: the second is ignored while the first is under way, so one search is made.
  await Promise.all([drawer.withdrawApproval(), drawer.withdrawApproval()])
  expect(api.getApprovalByBusiness).toHaveBeenCalledOnce()
  expect(shownToast.value?.text).toBe(told)
  expect(drawer.visible.value).toBe(outcome !== 'done')
})

it('no approval opens over what its user does after the drawer was closed, or after 8 s', async () => {
  const { drawer, showOrder } = hostOf()
  // The held answer can be returned from an async function because it is an object without `then`;
  // a promise would be awaited instead.
  const view = async () => {
    await showOrder(order('W-1', { approval_status: 'pending' }))
    const late = hold(api.getApprovalByBusiness)
    void drawer.viewApproval()
    return late
  }
  const left = await view()
  expect(loadingText.value).not.toBeNull()
  // Closing takes the loading text away although the request is still unanswered.
  drawer.close()
  await flushPromises()
  expect(loadingText.value).toBeNull()

  // Set before the second viewing begins, so that its time limit runs on the fake clock.
  vi.useFakeTimers()
  const late = await view()
  // The viewing still occupies the approval, so the withdrawal does not run and the user is told
  // to wait.
  await drawer.withdrawApproval()
  expect(shownToast.value?.text).toBe('提交中...')
  await vi.advanceTimersByTimeAsync(8000)
  vi.useRealTimers()
  expect([shownToast.value?.text, loadingText.value]).toEqual(['请求超时，请稍后重试', null])

  // Both answers arrive at last, one after the drawer was closed and one after the time limit, and
  // neither may open a screen.
  for (const one of [left, late]) one.resolve({ record_id: 'R' })
  await flushPromises()
  expect(push).not.toHaveBeenCalled()
})

describe('the equipment popup', () => {
  it('shows a component at once, completes it with one request, and leads back', async () => {
    const { popup, showEquipment } = hostOf({ popup: {} })
    await showEquipment(equipment('EQ-1'))
    // Forgets the request for EQ-1, so that the count below covers the component alone. The
    // default answer is kept.
    vi.mocked(api.getEquipment).mockClear()
    const late = hold(api.getEquipment)
    void popup!.showChild(equipment('EQ-2', { image_url: '/2.jpg' }))
    expect([popup!.equipment.value?.name, popup!.hasParent.value]).toEqual(['EQ-2', true])
    // The answer has no image, so the one from the card has to survive the merge.
    late.resolve(equipment('EQ-2', { model: 'M' }))
    await flushPromises()
    expect(popup!.equipment.value).toMatchObject({ model: 'M', image_url: '/2.jpg' })
    expect(api.getEquipment).toHaveBeenCalledOnce()

    // The way is now EQ-1, EQ-2, EQ-3. The answer for EQ-3 comes after the step back to EQ-2 and
    // must not return to it; one more step leads to EQ-1, which has no parent.
    const tooLate = hold(api.getEquipment)
    void popup!.showChild(equipment('EQ-3'))
    await popup!.showParent()
    tooLate.resolve(equipment('EQ-3'))
    await popup!.showParent()
    expect([popup!.equipment.value?.name, popup!.hasParent.value]).toEqual(['EQ-1', false])
  })

  it('opens while it looks for an equipment, and drops what comes after it was closed', async () => {
    const { popup, seekEquipment } = hostOf({ popup: {} })
    let found!: (one: Equipment | null) => void
    // `found` is set when `find` is called, which `seekEquipment` does before it first waits. That
    // is why the tests can answer on the very next line.
    const find = () => new Promise<Equipment | null>((resolve) => (found = resolve))
    void seekEquipment(find)
    expect([popup!.visible.value, popup!.seeks.value]).toEqual([true, true])
    popup!.close()
    found(equipment('EQ-1'))
    await flushPromises()
    expect([popup!.visible.value, shownToast.value]).toEqual([false, null])

    void seekEquipment(find)
    found(equipment('EQ-1'))
    await flushPromises()
    expect([popup!.equipment.value?.name, popup!.seeks.value]).toEqual(['EQ-1', false])
    void seekEquipment(find)
    found(null)
    await flushPromises()
    expect([popup!.visible.value, shownToast.value?.text]).toEqual([false, '加载失败'])
    void seekEquipment(find, 'no EQ-1')
    found(null)
    await flushPromises()
    expect(shownToast.value?.text).toBe('no EQ-1')
    // A failed search is not the same as finding nothing, so the general text is shown and not the
    // one passed for `none`.
    await seekEquipment(() => Promise.reject(new Error('no answer')), 'no EQ-1')
    expect(shownToast.value?.text).toBe('加载失败')
  })

  it('closes over an equipment that was deleted, but stays for who may only see the lists', async () => {
    const { popup, showEquipment } = hostOf({ popup: {} })
    // A 403 says that the equipment may not be read, not that it is gone, so the card stays. The
    // 404 further down closes the popup.
    vi.mocked(api.getEquipment).mockRejectedValueOnce(new RequestError('no right', 403))
    await showEquipment(equipment('EQ-1'))
    expect(popup!.equipment.value?.name).toBe('EQ-1')
    vi.mocked(api.getEquipment).mockRejectedValueOnce(new RequestError('gone', 404))
    await showEquipment(equipment('EQ-1'))
    expect([popup!.visible.value, shownToast.value?.text]).toEqual([false, '未找到设备“EQ-1”'])
  })

  it('leads back from a component that was deleted', async () => {
    const { popup, showEquipment } = hostOf({ popup: {} })
    await showEquipment(equipment('EQ-1'))
    // With a parent to return to, the popup goes back to EQ-1 instead of closing.
    vi.mocked(api.getEquipment).mockRejectedValueOnce(new RequestError('gone', 404))
    await popup!.showChild(equipment('EQ-2'))
    expect([popup!.equipment.value?.name, popup!.hasParent.value]).toEqual(['EQ-1', false])
    expect(shownToast.value?.text).toBe('未找到设备“EQ-2”')
  })

  it('asks for a tab until it has rows, and drops those of another equipment', async () => {
    const { popup, showEquipment } = hostOf({ popup: {} })
    const { repair, maintenance } = popup!.history
    // Holds the history request of EQ-1 alone. Its rows come when EQ-2 is shown and have to be
    // dropped.
    const late = hold(api.getEquipmentMaintenanceHistory)
    void showEquipment(equipment('EQ-1'))
    void showEquipment(equipment('EQ-2'))
    late.resolve({ rows: [{ work_order_id: 'of EQ-1' }], more: false })
    await flushPromises()
    expect(maintenance.rows.value).toEqual([])

    const rows = () => Array.from({ length: 10 }, (_, n) => ({ work_order_id: `W-${n}` }))
    // The first answer is empty, so the second visit to the tab asks again and gets ten rows; the
    // third finds them and makes no request. Page 2 adds ten more and ends the list, which gives
    // 20.
    vi.mocked(api.getEquipmentRepairHistory)
      .mockResolvedValueOnce({ rows: [], more: false })
      .mockImplementation(async (_, { page } = {}) => ({ rows: rows(), more: page === 1 }))
    for (let times = 0; times < 3; times += 1) await popup!.showTab('repair')
    expect(api.getEquipmentRepairHistory).toHaveBeenCalledTimes(2)
    await repair.more()
    expect([repair.rows.value.length, repair.hasMore.value]).toEqual([20, false])
  })

  it('shows what its form has changed, also when that was left before the server answered', async () => {
    const { popup, showEquipment } = hostOf({ popup: {} })
    await showEquipment(equipment('EQ-1'))
    vi.mocked(api.getEquipment).mockResolvedValue(equipment('EQ-1', { model: 'M' }))
    tellChanged('EQ-1')
    // The reread is started by the message and returns nothing to wait for, so the result is
    // polled.
    await vi.waitFor(() => expect(popup!.equipment.value?.model).toBe('M'))
  })

  it('tells what was done on the screen above, and keeps its rows when nobody can say', async () => {
    const { popup, showEquipment } = hostOf({ popup: { rowKeepsPopup: true } })
    const read = vi.mocked(api.getEquipmentMaintenanceHistory)
    // Covering and uncovering the screen is what a visit to another screen looks like to the host.
    const comeBack = async () => {
      screen.cover()
      screen.uncover()
      await flushPromises()
    }
    read.mockResolvedValueOnce({ rows: [{ status: 'pending' }], more: false })
    await showEquipment(equipment('EQ-1'))
    read.mockResolvedValueOnce({ rows: [{ status: 'completed' }], more: false })
    await comeBack()
    expect(popup!.history.maintenance.rows.value).toEqual([{ status: 'completed' }])
    // The repair tab was never opened, so coming back rereads the maintenance rows alone.
    expect(api.getEquipmentRepairHistory).not.toHaveBeenCalled()
    read.mockRejectedValueOnce(failure('network'))
    await comeBack()
    expect(popup!.history.maintenance.rows.value).toHaveLength(1)
  })

  it('lets no order of its history be started before its approval is known', async () => {
    const { popup, drawer, showEquipment } = hostOf({ popup: {}, start: startWork('home') })
    vi.mocked(api.getWorkOrder).mockResolvedValue(order('W-1', { approval_status: 'pending' }))
    await showEquipment(equipment('EQ-1'))
    // The row says `pending` but nothing of an approval. The host therefore has the order fetched
    // although `fetches` doesn't include orders, and the answer forbids the start.
    popup!.openRow({ work_order_id: 'W-1', status: 'pending' })
    await flushPromises()
    expect([drawer.visible.value, drawer.loading.value, drawer.startable.value]).toEqual([true, false, false])
  })

  it.each([
    [false, false],
    [true, true],
  ])('gives way to an order of its history unless it stays (%s)', async (rowKeepsPopup, stays) => {
    const { popup, drawer, showEquipment, showOrder } = hostOf({ popup: { rowKeepsPopup } })
    await showEquipment(equipment('EQ-1'))
    // The default answer lists no group, so the title of the row remains the group's plan name.
    popup!.openRow({ work_order_id: 'W-1', hierarchy_group_id: 'G-1', work_order_title: 'Lift' })
    await flushPromises()
    expect([popup!.visible.value, drawer.visible.value]).toEqual([stays, true])
    expect(drawer.record.value).toMatchObject({ hierarchy_plan_name: 'Lift', isGroup: true })
    await showEquipment(equipment('EQ-2'))
    expect(drawer.visible.value).toBe(false)
    // `rowKeepsPopup` concerns rows of the history; an order opened from the screen itself closes
    // the popup in both cases.
    await showOrder(order('W-2'))
    expect(popup!.visible.value).toBe(false)
  })
})

it('takes reports of faults with and without a popup', async () => {
  const { report, reportFault } = hostOf()
  reportFault()
  expect([report.visible.value, report.equipment.value]).toEqual([true, null])
  report.sent()
  expect(report.visible.value).toBe(false)
  // The second `hostOf` replaces `screen`, and the cleanup would then no longer reach this one.
  screen.close()

  const { popup, showEquipment, ...host } = hostOf({ popup: {} })
  await showEquipment(equipment('EQ-1'))
  // Without `hidesPopup` the report lies above the popup, which stays until the report is sent and
  // is then closed with it.
  popup!.repair()
  expect([popup!.visible.value, host.report.equipment.value?.equipment_id]).toEqual([true, 'EQ-1'])
  host.report.sent()
  expect(popup!.visible.value).toBe(false)
})

it('drops what another tenant answered', async () => {
  const { drawer, showOrder } = hostOf()
  const late = hold(api.getHierarchyGroups)
  void showOrder(group('G-1'))
  // The tenant changes while the request is under way, so its answer no longer counts: the drawer
  // closes and doesn't keep loading.
  store.set('kalvio_tenant_id', 'T-2')
  late.resolve({ groups: [group('G-1')] })
  await flushPromises()
  expect([drawer.visible.value, drawer.loading.value]).toEqual([false, false])
})
