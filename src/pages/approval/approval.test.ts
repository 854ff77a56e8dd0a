/*
 * Mounts the approval screen with its server calls replaced and drives it by clicks, events and
 * answers to the open question. `waiting` stands for the server's pending list and is read anew at
 * each call, so a test changes it and then has the screen read again, often by emitting
 * `tenant-changed`. Each test starts with R1 to R3 shown to the user U-1. Batches leave through
 * `apiRequest`, and `sent` picks them out of its calls.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import { isOwnApprovalEcho } from '@/notices/approval-echo'
import { emit } from '@/platform/bus'
import * as store from '@/platform/storage/store'
import { mountScreen, type TestScreen } from '@/platform/test-screen'
import { shownToast } from '@/platform/messages/toast'
import type { ApprovalRecord } from '@/types'
import * as api from '@/utils/api'
import { setLocale } from '@/utils/i18n'
import { OfflineStorage } from '@/utils/offline-storage'
import type { Page } from '@/utils/server/replies'
import { RequestError } from '@/utils/server/request-error'
import approval from './approval.vue'

// The rest of the module stays real. The replaced calls answer undefined until a test or
// `beforeEach` gives them a reply.
vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(),
  getPendingApprovals: vi.fn(),
  getMyApprovedApprovals: vi.fn(),
  getMySubmissions: vi.fn(),
  getNotifications: vi.fn(),
  getPurchaseRequest: vi.fn(),
  getUnreadNotificationCount: vi.fn(),
  markNotificationRead: vi.fn(),
}))
const mocked = vi.mocked(api)

/**
 * Numbered from 1: `rows(2)` gives R1 titled T1 and R2 titled T2.
 */
const rows = (count: number): ApprovalRecord[] =>
  Array.from({ length: count }, (_, index) => ({
    record_id: `R${index + 1}`,
    business_title: `T${index + 1}`,
  }))

let shown: TestScreen
let waiting: ApprovalRecord[]
/**
 * Titles in the first list on the screen, or none when no list is drawn.
 */
const cards = () =>
  shown.wrapper
    .findAll('[role=list]')[0]
    ?.findAll('h2')
    .map((one) => one.text()) ?? []
/**
 * Takes the first button that contains the text. The `!` only quiets the types: a missing button
 * gives undefined, which one test below checks for.
 */
const button = (text: string) => shown.wrapper.findAll('button').find((one) => one.text().includes(text))!

beforeAll(() => setLocale('zh-CN'))
beforeEach(async () => {
  // This forgets the calls but not the replies a former test has set, so the defaults are set
  // again below.
  vi.clearAllMocks()
  store.set('kalvio_token', 'token')
  store.set('kalvio_user', '{"user_id":"U-1"}')
  shownToast.value = null
  waiting = rows(3)
  mocked.getPendingApprovals.mockImplementation(async () => ({
    rows: waiting,
    total: waiting.length,
    more: false,
  }))
  mocked.getMyApprovedApprovals.mockResolvedValue({ rows: [], more: false })
  mocked.getMySubmissions.mockResolvedValue({ rows: [], more: false })
  mocked.apiRequest.mockResolvedValue({})
  mocked.getNotifications.mockResolvedValue({ items: [] })
  mocked.markNotificationRead.mockResolvedValue({})
  mocked.getUnreadNotificationCount.mockResolvedValue({ count: 0 })
  // Mounted after the replies are in place, because the screen reads its list as it opens.
  shown = mountScreen(approval, 'approval')
  await flushPromises()
})
afterEach(async () => {
  shown.close()
  await OfflineStorage.clearAll()
})

it('drops at once what was decided on its own screen, and reads the other lists when they are opened', async () => {
  let answer = (_: Page<ApprovalRecord>) => {}
  // Holds back the reply to the next read until `answer` is called, so that the decision can
  // overtake it.
  mocked.getPendingApprovals.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  emit('tenant-changed', { tenantId: 'T', tenantName: '' })
  shown.cover()
  // Later reads never end. R2 can therefore disappear only through the event, not through a fresh
  // list.
  mocked.getPendingApprovals.mockReturnValue(new Promise(() => {}))
  emit('approvals-acted', ['R2'])
  // It was asked before.
  answer({ rows: waiting, more: false })
  await flushPromises()
  shown.uncover()
  await flushPromises()
  // The late reply still contained R2, which must not bring its card back.
  expect(cards()).toEqual(['T1', 'T3'])

  // Earlier calls are forgotten, so the single call counted below is the one made by opening the
  // tab.
  mocked.getMyApprovedApprovals.mockClear()
  await button('我已审批').trigger('click')
  expect(mocked.getMyApprovedApprovals).toHaveBeenCalledTimes(1)
})

it('counts nothing on a tab whose last request was decided while another one was shown', async () => {
  mocked.apiRequest.mockResolvedValue({ pending_count: 0 })
  await button('我已审批').trigger('click')
  emit('approvals-acted', ['R1', 'R2', 'R3'])
  emit('records-changed', ['approvals'])
  // The first tab is the pending one. Its count has to fall from 3 to 0 while the other list is
  // open.
  await vi.waitFor(() => expect(shown.wrapper.get('[role=tab]').text()).toBe('待审批0'))
})

it('says what a request would cost, or that nobody could tell', async () => {
  const bought = { business_type: 'purchase_request', business_title: 'Rope' }
  waiting = ['PR-1', 'PR-2'].map((id) => ({ ...bought, record_id: id, business_id: id }))
  // PR-1 costs 0, which has to be shown as a price. PR-2 fails, and its card has to say so without
  // hurting the other.
  mocked.getPurchaseRequest.mockImplementation(async (id) => {
    if (id === 'PR-2') throw new RequestError('no answer')
    return { request_id: id, total_amount: 0 }
  })
  emit('tenant-changed', { tenantId: 'T', tenantName: '' })
  const told = () => shown.wrapper.findAll('.card').map((one) => one.text())
  await expect.poll(told).toEqual([expect.stringContaining('¥0.00'), expect.stringContaining('加载失败')])

  // It was sent back, and has come again with another price.
  const [first] = waiting
  // An empty list in between makes the request leave the screen. When it returns, the old ¥0.00
  // must not stand in for a price that couldn't be read.
  waiting = []
  emit('tenant-changed', { tenantId: 'T', tenantName: '' })
  await flushPromises()
  waiting = [first!]
  // Fails once only, for the first read after the return.
  mocked.getPurchaseRequest.mockRejectedValueOnce(new RequestError('no answer'))
  emit('tenant-changed', { tenantId: 'T', tenantName: '' })
  await expect.poll(told).toEqual([expect.stringContaining('加载失败')])
  mocked.getPurchaseRequest.mockResolvedValue({ request_id: 'PR-1', total_amount: 5 })
  emit('tenant-changed', { tenantId: 'T', tenantName: '' })
  await expect.poll(told).toEqual([expect.stringContaining('¥5.00')])
})

/**
 * Walks through a whole batch: switch it on, tick all, choose the decision, type the comment and
 * confirm.
 */
async function decide(decision: string, comment: string) {
  await button('批量').trigger('click')
  await button('全选').trigger('click')
  await button(decision).trigger('click')
  openQuestion.value!.text.value = comment
  await openQuestion.value!.answer(true)
  await flushPromises()
}
/**
 * Other requests also go through `apiRequest`, so only the bodies of batch calls are kept, in the
 * order sent.
 */
const sent = () =>
  mocked.apiRequest.mock.calls.flatMap(([path, options]) =>
    path.endsWith('batch-action') ? [options!.data] : [],
  )

it('sends no refusal without a reason', async () => {
  await decide('批量拒绝', '  ')
  // Two spaces count as no reason. The question stays open, so the test can go on typing in it.
  expect(sent()).toEqual([])
  expect(shownToast.value?.text).toBe('拒绝时必须填写原因')
  openQuestion.value!.text.value = ' 太贵 '
  // A stray tap closes the question, but what was typed is there again.
  await openQuestion.value!.answer(false)
  await button('批量拒绝').trigger('click')
  await openQuestion.value!.answer(true)
  // The spaces around the reason are gone by the time it is sent.
  expect(sent()).toEqual([{ action: 'reject', record_ids: ['R1', 'R2', 'R3'], comments: '太贵' }])
})

it('offers a reason again only while one of the requests is ticked for which it was typed', async () => {
  await button('批量').trigger('click')
  const offered = []
  // Taps toggle. The rounds end with R1 ticked, then R1 and R2, then R3 alone, because the last
  // one unticks the first two. Only the second shares a request with the question before it.
  for (const tapped of [[0], [1], [0, 1, 2]]) {
    for (const at of tapped) await shown.wrapper.findAll('[role=checkbox]')[at]!.trigger('click')
    await button('批量拒绝').trigger('click')
    offered.push(openQuestion.value!.text.value)
    openQuestion.value!.text.value = '太贵'
    await openQuestion.value!.answer(false)
  }
  expect(offered).toEqual(['', '太贵', ''])
})

it('begins anew with what was ticked while a batch was on its way', async () => {
  let answer = (_: object) => {}
  mocked.apiRequest.mockImplementation(async (path) =>
    path.endsWith('batch-action') ? new Promise((resolve) => (answer = resolve)) : {},
  )
  await button('批量').trigger('click')
  const tick = (at: number) => shown.wrapper.findAll('[role=checkbox]')[at]!.trigger('click')
  await tick(0)
  await tick(1)
  await button('批量通过').trigger('click')
  openQuestion.value!.text.value = '闸瓦已核对'
  // Not awaited, since the reply comes only when `answer` is called further down. The next line
  // closes the question meanwhile.
  void openQuestion.value!.answer(true)
  await openQuestion.value!.answer(false)
  await tick(2)
  waiting = rows(3).slice(1)
  // R1 and R2 are both answered and lose their ticks, also the refused R2. R3, ticked on the way,
  // is the one left, and it gets an empty comment.
  answer({ succeeded: 1, failed: 1, results: [{ record_id: 'R2', success: false }] })
  await flushPromises()
  await button('批量通过').trigger('click')
  expect([openQuestion.value!.message, openQuestion.value!.text.value]).toEqual(['已选 1', ''])
  void openQuestion.value!.answer(false)
})

it('lists what the server refused, also when it counts no failure', async () => {
  mocked.apiRequest.mockImplementation(async (path) => {
    if (!path.endsWith('batch-action')) return {}
    waiting = rows(1)
    // The reply has no `failed`, so the one failure has to be counted from `results`.
    return { succeeded: 2, results: [{ record_id: 'R1', success: false, message: '不由您审批' }] }
  })
  await decide('批量通过', '')
  // An empty comment is sent as null, not as ''.
  expect(sent()).toMatchObject([{ comments: null }])
  expect(document.body.textContent).toContain('成功 2 条，失败 1 条')
  expect(document.body.textContent).toContain('不由您审批')
  expect(cards()).toEqual(['T1'])
  // With no ticks left the batch mode has ended, and its buttons are gone.
  expect(button('批量通过')).toBeUndefined()
})

it('settles the notices of all that a batch has decided, once, and holds back those about it', async () => {
  waiting = rows(30)
  emit('tenant-changed', { tenantId: 'T', tenantName: '' })
  await flushPromises()
  const notice = (id: string, record_id: string, is_read = false) => ({
    id,
    business_type: 'approval_submit',
    record_id,
    is_read,
  })
  // N2 is read already and R3 is refused below, so only N1 and N30 are left to be marked.
  mocked.getNotifications.mockResolvedValue({
    items: [notice('N1', 'R1'), notice('N2', 'R2', true), notice('N3', 'R3'), notice('N30', 'R30')],
  })
  mocked.apiRequest.mockResolvedValue({ succeeded: 29, results: [{ record_id: 'R3', success: false }] })
  await decide('批量通过', '')
  await flushPromises()
  // One reading of the notices serves the whole batch.
  expect(mocked.getNotifications).toHaveBeenCalledTimes(1)
  expect(mocked.markNotificationRead.mock.calls).toEqual([['N1'], ['N30']])
  const echo = (record_id: string) => ({ business_type: 'approval_approved', record_id })
  // R31 was in no batch, so a notice about it isn't held back.
  expect(['R1', 'R30', 'R31'].map((id) => isOwnApprovalEcho(echo(id), '', ''))).toEqual([true, true, false])
})

it('learns from the list whether a batch without an answer has arrived', async () => {
  mocked.apiRequest.mockImplementation(async (path) => {
    if (path.endsWith('batch-action')) throw new RequestError('no answer')
    return {}
  })
  await decide('批量通过', '')
  expect(shownToast.value?.text).toBe('批量审批失败')
  // A list that can't be read proves nothing either way, so the batch is not sent again: the count
  // stays at 1.
  mocked.getPendingApprovals.mockResolvedValueOnce(null as never)
  await openQuestion.value!.answer(true)
  await flushPromises()
  expect(sent()).toHaveLength(1)
  // One that was withdrawn meanwhile doesn't mean that it has arrived.
  waiting = rows(2)
  await openQuestion.value!.answer(true)
  await flushPromises()
  expect(shownToast.value?.text).toBe('批量审批失败')
  expect(sent()).toHaveLength(2)
  // Dialog, comment and ticks are as they were. It has arrived late: it doesn't go out again. One waits for the next step.
  waiting = [rows(1)[0]!, { ...rows(2)[1]!, current_step: 2 }]
  // Now the reader's own list names all three. R3 is gone and R2 has moved to step 2, which makes
  // two successes. R1 still waits where it was and counts as the failure.
  const decided = rows(3).map((row) => ({ ...row, my_action: 'approved' }))
  mocked.getMyApprovedApprovals.mockResolvedValue({ rows: decided, more: false })
  await openQuestion.value!.answer(true)
  await flushPromises()
  expect(document.querySelector('[role=dialog]')?.textContent).toMatch(/成功 2 条，失败 1 条.*T1/)
  expect(sent()).toHaveLength(2)
})
