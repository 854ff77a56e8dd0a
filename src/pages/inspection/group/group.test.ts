/*
 * Checks the orders of a group at two depths. First come the plain rules on a child, such as done,
 * ready to submit, main order and mark, fed with small records and no storage. Then whole groups
 * run through createGroup against mocked server calls and the phone's own storage, mostly as
 * load(), then a changed server answer, then complete(). The drawer is mounted once at the end.
 * Storage and mocks are shared by the tests, so the groups use ids of their own, and what a test
 * needs from the server it should set itself.
 */
import { mount } from '@vue/test-utils'
import { beforeAll, describe, expect, it, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import type { WorkOrder } from '@/types'
import * as api from '@/utils/api'
import { ensureTexts } from '@/utils/i18n'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner } from '@/utils/session/owner'
import {
  canSubmitGroup,
  currentBatchRootWorkOrder,
  getBatchWorkOrderStatus,
  hoursCarrier,
  isBatchWorkOrderDone,
  isBatchWorkOrderServerDone,
  newChild,
  statusFromDraft,
  type Child,
} from './child'
import { changeMark, loadDraft } from '../saving/draft-store'
import { enterInspection, leaveInspection } from '../opened'
import { openInspection } from '../opening'
import { readQuery } from '../query'
import { createGroup, type Group } from './group'
import GroupDrawer from './GroupDrawer.vue'
import { prefetchSnapshot } from './loading'

// The rest of the module stays real, RequestError among it, because the loading code tells
// failures apart by their status. Three of the calls have no answer until a test gives one; the
// draft call answers an empty object, which counts as no draft.
vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  getGroupWorkOrders: vi.fn(),
  getWorkOrder: vi.fn(),
  getWorkOrderChecklist: vi.fn(),
  getChecklistDraft: vi.fn(async () => ({})),
}))

beforeAll(() => ensureTexts())

/**
 * Goes through newChild, so complete and status follow from the record as they do in the app. The
 * record can override the default status, null stays null, and `more` is laid on last, to force a
 * state that newChild wouldn't produce.
 */
const child = (id: string, record: object | null = {}, more: Partial<Child> = {}): Child => ({
  ...newChild(id, record && ({ status: 'in-progress', ...record } as WorkOrder)),
  ...more,
})

describe('the orders of a group', () => {
  // Spaces around a status and a Chinese status count as well. In the third row is_completed alone
  // decides, against a status that still says in progress.
  it.each([
    [{ status: ' dispatched ' }, true],
    [{ status: '已评价' }, true],
    [{ status: 'in-progress', is_completed: true }, true],
    [{ status: 'in-progress' }, false],
  ])('%j is done on the server: %s', (record, expected) => {
    expect(isBatchWorkOrderServerDone(record as unknown as WorkOrder)).toBe(expected)
  })

  // The three are done for different reasons: the server's status, draft_completed, which newChild
  // turns into complete, and a reason in na. A finished order on its own is refused because
  // nothing would be left to submit.
  it('go together once each is done, marked or submitted, and not all were submitted before', () => {
    const finished = child('1', { status: 'completed' })
    const filled = child('2', { draft_completed: true })
    const marked = child('3', {}, { na: '设备停在高处' })
    expect(canSubmitGroup([finished, filled, marked])).toBe(true)
    expect(canSubmitGroup([finished, child('4')])).toBe(false)
    expect(canSubmitGroup([finished])).toBe(false)
    expect(canSubmitGroup([])).toBe(false)
  })

  it('wait for one that could not be loaded', () => {
    // complete is forced to true here to show that the missing record weighs more:
    // isBatchWorkOrderDone looks at the record first.
    const lost = child('1', null, { complete: true })
    expect(isBatchWorkOrderDone(lost)).toBe(false)
    expect(canSubmitGroup([child('2', { draft_completed: true }), lost])).toBe(false)
  })

  // An order is the main one when its root equipment is its own equipment: A and A for the second,
  // B under A for the first. Once the main one is marked, the search falls back on the first
  // child.
  it('have a main one, unless nobody got to it', () => {
    const part = child('1', { equipment_id: 'B', hierarchy_root_equipment_id: 'A' })
    const main = child('2', { equipment_id: 'A', root_equipment_id: 'A' })
    expect(currentBatchRootWorkOrder([part, main])).toBe(main)
    expect(currentBatchRootWorkOrder([part, { ...main, na: '够不着设备' }])).toBe(part)
    // Order 3 names no equipment, so it isn't a root, but it is the first one open. With every
    // order marked nobody carries the hours, whereas currentBatchRootWorkOrder would still answer
    // the first child.
    expect(hoursCarrier([{ ...part, na: '够不着设备' }, child('3')])?.id).toBe('3')
    expect(hoursCarrier([{ ...part, na: '够不着设备' }])).toBeUndefined()
  })

  // The rows go down the sources in turn: a result field, the checklist inside the record,
  // has_abnormal, and 'normal' when a finished order says nothing. The fifth has a result but is
  // neither complete nor done on the server, so it gets no mark. The last takes the child's own
  // status, with no word from the server.
  it.each([
    [{ status: 'completed', result_status: '需更换' }, {}, 'replace'],
    [{ status: 'completed', checklist_json: '[{"verdict":"wear"}]' }, {}, 'wear'],
    [{ status: 'completed', has_abnormal: true }, {}, 'wear'],
    [{ status: 'completed' }, {}, 'normal'],
    [{ result_status: '需更换' }, {}, ''],
    [{}, { complete: true, status: 'wear' as const }, 'wear'],
  ])('%j %j is marked %j', (record, more, status) => {
    expect(getBatchWorkOrderStatus(child('1', record, more))).toBe(status)
  })

  // An explicit completed flag wins both ways: true needs no answer, and false holds the draft
  // back although a value is there. Without the flag the item itself is judged. An empty draft
  // isn't complete, though every() alone would say so.
  it.each([
    [[{ completed: true, verdict: 'wear' }], { complete: true, status: 'wear' }],
    [[{ completed: true }, { completed: false, result_value: 'x' }], { complete: false, status: '' }],
    [[{ check_type: 'text', result_value: 'x' }], { complete: true, status: 'normal' }],
    [[], { complete: false, status: '' }],
    [null, { complete: false, status: '' }],
  ])('a draft of %j tells %j', (items, expected) => {
    expect(statusFromDraft(items)).toEqual(expected)
  })
})

it('fetches a checklist ahead again after a day, or once somebody has submitted it, and leaves what else the phone knows of the order', async () => {
  const owner = currentOwner()
  const findings = ['a crack']
  const snapshot = {
    workOrderId: 'AHEAD',
    workOrder: { status: 'in-progress', contact: 'Li' },
    checklist: [{}],
    findings,
  }
  vi.mocked(api.getWorkOrderChecklist).mockResolvedValue([{ item_id: 1, max: 60 }])
  // At 23 hours the copy is younger than a day and is kept. At 25 it is fetched again. After 1
  // hour it is fetched all the same, since the record is finished while the kept order is still
  // open.
  for (const [hours, status, checklist] of [
    [23, 'in-progress', [{}]],
    [25, 'in-progress', [{ max: 60 }]],
    [1, 'completed', [{ max: 60 }]],
  ] as const) {
    const savedAt = new Date(Date.now() - hours * 3_600_000).toISOString()
    await OfflineStorage.saveSnapshot('AHEAD', { ...snapshot, savedAt }, owner)
    await prefetchSnapshot(child('AHEAD', { status }), owner)
    // The new record is laid over the kept order: the status comes from the record, the contact
    // survives from the snapshot.
    const workOrder = { status, contact: 'Li' }
    expect(await OfflineStorage.getSnapshot('AHEAD', owner)).toMatchObject({ checklist, findings, workOrder })
  }
})

it('a group opened without a network gets the orders that this phone had never seen', async () => {
  const orders = ['W-1', 'W-2'].map((id) => ({ work_order_id: id, hierarchy_group_id: 'G-1' }) as WorkOrder)
  // The phone knows W-2 alone, so what it finds is only part of the group, and complete() may add
  // to it later.
  await OfflineStorage.cacheWorkOrders([orders[1]!])
  const wanted = { workOrderId: '', isBatch: true, groupId: 'G-1', groupName: '', workOrderIds: [] }
  const group = createGroup(wanted, currentOwner(), () => undefined)
  const noNetwork = new api.RequestError('no network')
  // One refusal for each of the two loads below. The error carries no status, so it isn't taken
  // for a refusal by the server and the phone's copy is used.
  vi.mocked(api.getGroupWorkOrders).mockRejectedValueOnce(noNetwork).mockRejectedValueOnce(noNetwork)
  // Opened from the other one, it doesn't begin with this one.
  const fromOther = createGroup({ ...wanted, workOrderId: 'W-1' }, currentOwner(), () => undefined)
  // W-1 isn't on the phone, so load() adds it without a record and begins there. Otherwise W-2
  // would take the answers meant for it.
  expect(await fromOther.load()).toBe('W-1')
  await group.load()
  expect(group.children.map(({ id }) => id)).toEqual(['W-2'])
  vi.mocked(api.getGroupWorkOrders).mockResolvedValue(orders)
  await group.complete()
  // Late ones are appended, not sorted in, so the order on which somebody is working keeps its
  // place.
  expect(group.children.map(({ id }) => id)).toEqual(['W-2', 'W-1'])
})

it('a group opens with what the phone has when the server is silent, as planned, and gets the rest with its late answer', async () => {
  const order = (id: string, sort_order: number) =>
    ({ work_order_id: id, hierarchy_group_id: 'G-2', sort_order }) as WorkOrder
  // Cached in reverse, so that P-1 comes first only if the phone's orders are sorted by plan.
  await OfflineStorage.cacheWorkOrders([order('P-2', 2), order('P-1', 1)])
  let answer!: (orders: WorkOrder[]) => void
  vi.mocked(api.getGroupWorkOrders).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const wanted = { workOrderId: '', isBatch: true, groupId: 'G-2', groupName: '', workOrderIds: [] }
  const group = createGroup(wanted, currentOwner(), () => undefined)
  // Just these two are faked, so that other timing on which the storage may rely goes on. The 3000
  // ms below outlast the wait for the server.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const first = group.load()
  await vi.advanceTimersByTimeAsync(3000)
  vi.useRealTimers()
  expect(await first).toBe('P-1')
  // The promise that load() gave up waiting for is still listened to: its answer goes to add(),
  // which appends P-3 and leaves the two known ones alone.
  answer([order('P-1', 1), order('P-2', 2), order('P-3', 3)])
  await vi.waitFor(() => expect(group.children.map(({ id }) => id)).toEqual(['P-1', 'P-2', 'P-3']))
})

it.each([
  ['its id', ''],
  ['its orders', 'X-1,X-2,X-3'],
])(
  'a group leaves out cancelled orders, opened by %s: from the phone, and when the server tells',
  async (_, ids) => {
    const order = (id: string, status: string) =>
      ({ work_order_id: id, hierarchy_group_id: 'G-X', status }) as WorkOrder
    const now = [order('X-1', 'cancelled'), order('X-2', 'in-progress'), order('X-3', '已取消')]
    const noNetwork = new api.RequestError('no network')
    vi.mocked(api.getGroupWorkOrders).mockRejectedValue(noNetwork)
    vi.mocked(api.getWorkOrder).mockRejectedValue(noNetwork)
    // The phone still holds X-1 as open, although the server has cancelled it. X-3 is cancelled in
    // both places.
    await OfflineStorage.cacheWorkOrders([order('X-1', 'in-progress'), ...now.slice(1)])
    const wanted = { workOrderId: '', isBatch: true, groupId: 'G-X', groupName: '' }
    // Splitting an empty text gives one empty id; the filter drops it, so that the group is asked
    // for by its id.
    const workOrderIds = ids.split(',').filter(Boolean)
    const group = createGroup({ ...wanted, workOrderIds }, currentOwner(), () => undefined)
    await group.load()
    expect(group.children.map(({ id }) => id)).toEqual(['X-1', 'X-2'])
    vi.mocked(api.getGroupWorkOrders).mockResolvedValue(now)
    await group.complete()
    // X-1 goes although the group opened by its orders isn't partial: add() removes cancelled ones
    // before it looks at isPart.
    expect(group.children.map(({ id }) => id)).toEqual(['X-2'])
  },
)

// In the last row B-3 is taken out before load() looks for the order to begin with, so the first
// remaining child is answered.
it.each([
  ['the order from which it was opened', 'B-2', 'B-2'],
  ['its first where nobody said', undefined, 'B-1'],
  ['its first in place of a cancelled one', 'B-3', 'B-1'],
])('a group begins with %s', async (_, focus, first) => {
  vi.mocked(api.getWorkOrder).mockImplementation(
    async (id) => ({ work_order_id: id, status: id === 'B-3' ? 'cancelled' : 'in-progress' }) as WorkOrder,
  )
  const wanted = readQuery({ batch: 'true', groupId: 'G-B', ids: 'B-1,B-2,B-3', focus })
  expect(await createGroup(wanted, currentOwner(), () => undefined).load()).toBe(first)
})

it('a group learns what a colleague has filled in meanwhile, and shows what was found there', async () => {
  const orders = ['C-1', 'C-2'].map((id) => ({ work_order_id: id, status: 'in-progress' }) as WorkOrder)
  vi.mocked(api.getGroupWorkOrders).mockResolvedValueOnce(orders)
  const wanted = { workOrderId: '', isBatch: true, groupId: 'G-3', groupName: '', workOrderIds: [] }
  const group = createGroup(wanted, currentOwner(), () => undefined)
  await group.load()
  vi.mocked(api.getGroupWorkOrders).mockResolvedValueOnce([
    orders[0]!,
    { ...orders[1]!, draft_completed: true },
  ])
  const checklist = [{ item_id: 1, completed: true, verdict: 'replace' }]
  // C-2 is now complete for the server but has no draft on the phone, so readDraftState asks for
  // the server's draft and sums up its verdict.
  vi.mocked(api.getChecklistDraft).mockResolvedValueOnce({ checklist })
  await group.complete()
  // complete() doesn't wait for the renewal that it starts, hence the polling.
  await vi.waitFor(() => expect(group.children.map(getBatchWorkOrderStatus)).toEqual(['', 'replace']))
})

// Without a network, forbidden or gone: D-2 stays in its place without a record, also after
// loadAgain. D-1 is finished, but the missing record alone blocks the submission.
it.each([undefined, 403, 404])('a group waits for an order that could not be loaded: %s', async (status) => {
  const answer = (id: string) =>
    id === 'D-2'
      ? Promise.reject(new api.RequestError('no', status))
      : Promise.resolve({ work_order_id: id, status: 'completed' })
  vi.mocked(api.getWorkOrder).mockImplementation(answer as typeof api.getWorkOrder)
  const wanted = { workOrderId: '', isBatch: true, groupId: 'D', groupName: '', workOrderIds: ['D-2', 'D-1'] }
  const group = createGroup(wanted, currentOwner(), () => undefined)
  await group.load()
  await group.loadAgain('D-2')
  expect(group.children.map(({ id }) => id)).toEqual(['D-2', 'D-1'])
  expect(group.canSubmit.value).toBe(false)
})

it('a group that was submitted while the app closed leaves no mark on the phone that could still be finished', async () => {
  const owner = currentOwner()
  const order = { work_order_id: 'W-9', status: 'completed' } as WorkOrder
  vi.mocked(api.getWorkOrder).mockResolvedValue(order)
  vi.mocked(api.getWorkOrderChecklist).mockResolvedValue([])
  vi.mocked(api.getGroupWorkOrders).mockResolvedValue([order])
  // The stored draft holds the order as still open, while the server calls it finished. That
  // difference is what makes settleFinished act.
  await changeMark('W-9', owner, '设备停在高处', { ...order, status: 'in-progress' })
  const wanted = { workOrderId: '', isBatch: true, groupId: 'G-9', groupName: '', workOrderIds: [] }
  const group = createGroup(wanted, owner, () => undefined)
  await group.load()
  // No order is current, so the marked one counts as closed and is settled.
  await group.readDrafts('')
  expect(await loadDraft('W-9', owner)).toBeNull()
})

it('a group that a colleague has submitted keeps no mark, on the screen or on the phone', async () => {
  const owner = currentOwner()
  const orders = ['M-1', 'M-2'].map((id) => ({ work_order_id: id, status: 'in-progress' }) as WorkOrder)
  const finished = orders.map((order) => ({ ...order, status: 'completed' }))
  const answer = async (id: string) => finished.find((order) => order.work_order_id === id)!
  vi.mocked(api.getWorkOrder).mockImplementation(answer)
  vi.mocked(api.getWorkOrderChecklist).mockResolvedValue([])
  // The first answer serves load(); from then on both orders are finished, as if a colleague had
  // submitted them in between.
  vi.mocked(api.getGroupWorkOrders).mockResolvedValueOnce(orders).mockResolvedValue(finished)
  const wanted = { workOrderId: '', isBatch: true, groupId: 'G-M', groupName: '', workOrderIds: [] }
  const group = createGroup(wanted, owner, () => undefined)
  await group.load()
  for (const { id } of group.children) await group.markNa(id, '设备停在高处')
  await group.complete()
  await vi.waitFor(() => expect(group.children.map(({ na }) => na)).toEqual(['', '']))
  expect(await loadDraft('M-2', owner)).toBeNull()
})

it('a group that was filled in here ends when a colleague submits it, also the order on the screen, but not while this phone does', async () => {
  const orders = ['F-1', 'F-2'].map(
    (id) => ({ work_order_id: id, status: 'in-progress', draft_completed: true }) as WorkOrder,
  )
  // Both mocks read this at each call, so one assignment changes what the server says of the group
  // and of the single orders.
  let status = 'in-progress'
  vi.mocked(api.getGroupWorkOrders).mockImplementation(async () => orders.map((one) => ({ ...one, status })))
  vi.mocked(api.getWorkOrder).mockImplementation(async (id) => ({ work_order_id: id, status }) as WorkOrder)
  vi.mocked(api.getWorkOrderChecklist).mockResolvedValue([{ item_id: 1, type: 'text', value: '好' }])
  const open = enterInspection('F-1', currentOwner())
  await openInspection(open)
  const wanted = { workOrderId: '', isBatch: true, groupId: 'G-F', groupName: '', workOrderIds: [] }
  const group = createGroup(wanted, open.owner, (id) => (id === open.id ? open : undefined))
  open.listen(group.follow)
  await group.load()
  expect(group.canSubmit.value).toBe(true)
  status = 'completed'
  // While this is set, complete() drops the server's answer. Had it been taken in, both records
  // would be finished and canSubmit would turn false.
  open.state.submitting = true
  await group.complete()
  expect(group.canSubmit.value).toBe(true)
  open.state.submitting = false
  // The answer gets lost: it is asked for again.
  vi.mocked(api.getWorkOrder).mockRejectedValueOnce(new Error('no network'))
  // Following the open order puts the inspection's own order back on the child. As long as that
  // one is unfinished, the next complete() sees the difference again and makes another attempt.
  await vi.waitFor(async () => {
    await group.complete()
    expect(open.readOnly).toBe(true)
  })
  expect(group.children.map(({ record }) => record?.status)).toEqual(['completed', 'completed'])
  // A cellar shows it so, too.
  await vi.waitFor(async () =>
    expect(await OfflineStorage.getSnapshot('F-2', open.owner)).toMatchObject({ workOrder: { status } }),
  )
  await leaveInspection(open)
})

it('has the reason for a mark again after a stray tap', async () => {
  const group = { children: [child('1')] } as unknown as Group
  const drawer = mount(GroupDrawer, { props: { open: true, group, current: '1', name: '' } })
  const ask = () => {
    // Nothing attaches the mounted wrapper to the document, so the button is looked up there,
    // where the drawer puts its rows.
    document.querySelector<HTMLElement>('li > button:last-child')!.click()
    return openQuestion.value!
  }
  const asked = ask()
  asked.text.value = '设备停在高处'
  await asked.answer(false)
  const again = ask()
  expect(again.text.value).toBe('设备停在高处')
  await again.answer(false)
  drawer.unmount()
})
