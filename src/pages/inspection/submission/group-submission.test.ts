/*
 * Runs whole group submissions against mocked requests and a mocked dialog, while drafts, cached
 * orders, toasts and texts are the real ones. Each test prepares the replies, calls submit() with
 * the states of the orders, and checks the text of the result dialog, the orders marked as
 * completed or the toast. The opened inspections and the current one live on from test to test, so
 * an inspection that one test puts there is still found by the next.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { reactive, shallowRef } from 'vue'
import { confirm } from '@/composables/asking/confirm'
import { shownToast } from '@/platform/messages/toast'
import type { WorkOrder } from '@/types'
import { RequestError } from '@/utils/api'
import { ensureTexts } from '@/utils/i18n'
import type { InspectionCore } from '../screen'
import { OfflineStorage } from '@/utils/offline-storage'
import { readChecklist } from '../checklist/reading'
import { newChild } from '../group/child'
import { createInspection, type Inspection } from '../order'
import { changeDraft, forgetOrder, loadDraft } from '../saving/draft-store'
import { useGroupSubmission } from './group-submission'

/**
 * Has to be hoisted: vi.mock is lifted above the other statements, and its factory reads these
 * functions.
 */
const api = vi.hoisted(() => ({ completeGroupChecklist: vi.fn(), getWorkOrder: vi.fn() }))
// The rest of the module stays real, RequestError among it, so errors thrown here are of the class
// that the code under test knows.
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), ...api }))
vi.mock('@/composables/asking/confirm', () => ({ confirm: vi.fn() }))

const owner = { userId: 'U-1', tenantId: 'T-1' }
const settle = vi.fn<InspectionCore['settle']>()
const current = shallowRef<Inspection>(createInspection('1', owner))
const opened = new Map([['1', current.value]])

beforeAll(() => ensureTexts())
beforeEach(async () => {
  // One test leaves an unsent draft in order 3. If it stayed, tellSubmitted would find it and
  // replace the success toast in later tests.
  await forgetOrder('3', owner)
  // Also drops one-time answers that a test left unused, so the defaults have to be set after it.
  vi.resetAllMocks()
  // With nothing left to send, sendAll goes on to the next order.
  settle.mockResolvedValue('nothing')
  // The hours, then "close" below the results.
  vi.mocked(confirm).mockResolvedValueOnce('').mockResolvedValue(false)
})

/**
 * Ids follow the position: the first state belongs to order 1, the second to order 2.
 */
async function submit(states = ['in-progress', 'DISPATCHED', 'completed'], na = '', draft_completed = true) {
  const children = reactive(
    states.map((status, at) => ({
      ...newChild(`${at + 1}`, { status, equipment_name: `机${at + 1}`, draft_completed } as never),
      na,
    })),
  )
  // Plain objects with a value stand in for the refs. loadAgain changes no child, so the records
  // stay as the test gave them.
  const group = { children, canSubmit: { value: true }, done: { value: 3 }, loadAgain: vi.fn(async () => {}) }
  const core = { wanted: { groupId: 'G' }, group, settle, find: (id: string) => opened.get(id), current }
  await useGroupSubmission(core as unknown as InspectionCore).submitGroup()
  // The first dialog asks for confirmation, the second shows the results; without a second one
  // this is undefined.
  const told = vi.mocked(confirm).mock.calls[1]?.[0].message
  // Accepting an order sets is_completed. One that merely came with the status 'completed' is
  // therefore not listed.
  return { told, finished: children.filter(({ record }) => record?.is_completed).map(({ id }) => id) }
}

it('sends what was entered for every order that is not completed, also for dispatched ones', async () => {
  api.completeGroupChecklist.mockResolvedValue({ success: true })
  expect((await submit()).finished).toEqual(['1', '2'])
  expect(settle.mock.calls).toEqual([['1'], ['2']])
  // The reply carries no counts, so both numbers come from the group: done is 3, and there are
  // three children.
  expect(shownToast.value?.text).toBe('装备组提交成功（3/3）')
})

it('is submitted also for whoever looks at it without a network', async () => {
  api.completeGroupChecklist.mockResolvedValue({ success: true })
  await submit()
  // The copies are written without being awaited, so they may arrive after submit() has returned.
  await vi.waitFor(async () => {
    const kept = await Promise.all(['1', '2'].map(OfflineStorage.getCachedWorkOrder))
    expect(kept).toMatchObject([{ is_completed: true }, { is_completed: true }])
  })
})

it('locks an order that is opened while the group goes out', async () => {
  const late = createInspection('2', owner)
  const locked: boolean[] = []
  api.completeGroupChecklist.mockImplementation(async () => {
    // The map has to know the order before current changes: the watcher runs synchronously within
    // that assignment and looks the inspection up there. The next line thus already sees the lock.
    opened.set('2', late)
    current.value = late
    locked.push(late.state.submitting)
    return { success: false }
  })
  // A refusal without results or message names no order, so a bare cross stands above the general
  // text.
  expect((await submit()).told).toBe('✗\n整组提交失败，请重试')
  expect([...locked, late.state.submitting]).toEqual([true, false])
})

it('lists only what is refused before anything is submitted', async () => {
  const results = ['1', '2', '3'].map((id) => ({
    work_order_id: id,
    success: id !== '2',
    errors: ['缺少照片'],
  }))
  // The trial run already gets this reply. Its successes are filtered out, since nothing has been
  // submitted, and the second request is never made.
  api.completeGroupChecklist.mockResolvedValue({ success: false, results })
  expect((await submit()).told).toBe('✗ 机2\n• 缺少照片')
  expect(api.completeGroupChecklist).toHaveBeenCalledOnce()
})

it('tells which orders have arrived when the reply gets lost', async () => {
  // The empty reply lets the trial pass, as only an explicit false stops it. The lost one is the
  // real submission, after which the open orders 1 and 2 are asked for their status.
  api.completeGroupChecklist.mockResolvedValueOnce({}).mockRejectedValueOnce(new RequestError('网络断开'))
  api.getWorkOrder.mockImplementation(
    async (id: string) => ({ status: id === '1' ? 'completed' : 'in-progress' }) as WorkOrder,
  )
  expect(await submit()).toEqual({ told: '✗ 机2\n网络断开\n✓ 机1', finished: ['1'] })
})

it.each([
  ['a minute for the answers of before', 60_000, () => settle.mockReturnValue(new Promise(() => {}))],
  [
    'five seconds for what has arrived, once no reply has come',
    5000,
    () => {
      api.completeGroupChecklist.mockResolvedValueOnce({}).mockRejectedValueOnce(new RequestError('网络断开'))
      api.getWorkOrder.mockReturnValue(new Promise(() => {}))
    },
  ],
])('waits for a silent server no longer than %s', async (_, patience, fallSilent) => {
  // Promises and other timers have to keep running, or the submission would never get as far as
  // its waiting.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  try {
    fallSilent()
    const submitted = submit()
    // Time may only be advanced once the timeout has been set; before that there is nothing to
    // expire.
    await vi.waitFor(() => expect(vi.getTimerCount()).toBeGreaterThan(0))
    await vi.advanceTimersByTimeAsync(patience)
    expect((await submitted).finished).toEqual([])
    expect(current.value.state.submitting).toBe(false)
  } finally {
    vi.useRealTimers()
  }
})

it('keeps what never got into an order that a colleague has completed, and says so', async () => {
  const lost = { workOrder: null, checklist: [{ item_id: 1, result_value: '坏' }], savedAt: '1' }
  // Order 2 is open and order 3 completed beforehand, yet the server reports success for both.
  // Only what was open before gets accepted, so the draft of 2 is forgotten and that of 3 stays.
  for (const id of ['2', '3']) await changeDraft(id, owner, () => lost)
  const results = ['1', '2', '3'].map((id) => ({ work_order_id: id, success: true }))
  api.completeGroupChecklist.mockResolvedValue({ success: true, results })
  await submit()
  expect([await loadDraft('2', owner), (await loadDraft('3', owner))?.draft]).toEqual([null, lost])
  expect(shownToast.value?.text).toContain('未能送达')
})

it('books the hours once, on an order that was still open', async () => {
  // Removes the answers queued in beforeEach, which would otherwise come first.
  vi.mocked(confirm).mockReset()
  // Two rounds: 6 hours, then the empty string, which counts as "try again" because it isn't
  // false; 6 hours once more, then close.
  for (const answer of ['6', '', '6', false] as const) vi.mocked(confirm).mockResolvedValueOnce(answer)
  const results = ['1', '2', '3'].map((id) => ({ work_order_id: id, success: id !== '3' }))
  api.completeGroupChecklist.mockImplementation(async (_, { validate_only }) =>
    validate_only ? { success: true } : { success: false, results },
  )
  // Order 2 is the first open one and carries the 6 hours. After round one it is completed and
  // order 3 still open, but the hours stay with 2 instead of moving to 3. Trial and submission in
  // two rounds make four equal requests.
  await submit(['completed', 'in-progress', 'in-progress'])
  const hours = [undefined, 6, undefined].map((actual_hours) => expect.objectContaining({ actual_hours }))
  const sent = api.completeGroupChecklist.mock.calls.map(([, { work_orders }]) => work_orders)
  expect(sent).toEqual([hours, hours, hours, hours])
})

it.each([
  ['where an order takes them', '', true],
  ['but not where nobody could get to any that is open', '够不着设备', false],
])('asks for hours %s', async (_, na, asks) => {
  api.completeGroupChecklist.mockResolvedValue({ success: true })
  await submit(['completed', 'in-progress'], na)
  // The dialog gets an input only together with a hint, and there is no hint when no order can
  // carry hours.
  expect(Boolean(vi.mocked(confirm).mock.calls[0]![0].input)).toBe(asks)
})

it("tells a success at once, and then which hours hold when a colleague's submission had others", async () => {
  vi.mocked(confirm).mockReset().mockResolvedValueOnce('3').mockResolvedValue(false)
  api.completeGroupChecklist.mockResolvedValue({ success: true })
  // Takes over the promise's resolve, so that the first toast can be checked while the order is
  // still being fetched.
  let answer = (_: object) => {}
  api.getWorkOrder.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await submit()
  expect(shownToast.value?.text).toBe('装备组提交成功（3/3）')
  // Read as a number, '2.00' differs from the 3 entered, so the toast is shown again with the
  // hours as the server wrote them.
  answer({ status: 'completed', actual_hours: '2.00' })
  await vi.waitFor(() => expect(shownToast.value?.text).toBe('装备组提交成功（3/3） · 工时记录为 2.00 h'))
})

it('tells what an order lacks by a limit that was lowered, and blames no colleague', async () => {
  // 70 lies above the limit of 60, and the verdict asks for a photo that isn't there.
  const limited = [{ item_id: 1, type: 'numeric', title: '电机温度', max: 60, value: 70, verdict: 'replace' }]
  const inspection = createInspection('1', owner)
  inspection.show(null, readChecklist(limited))
  // Has to be among the opened ones, as the missing items are read from the inspection's state.
  opened.set('1', inspection)
  // With draft_completed false the order isn't done, so sendAll stops before the trial. The listed
  // reasons take precedence over the general text about a colleague.
  expect((await submit(['in-progress'], '', false)).told).toBe('✗ 机1\n• 「电机温度」需要更换时必须上传照片')
})
