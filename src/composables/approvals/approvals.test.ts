/*
 * Checks how an order or a group leads to its approval record, and how the actions on an approval
 * behave when the server refuses, stays silent or answers late. The API module is replaced by
 * mocks, while the resolving, the writing and the notes on own actions run for real. What an
 * unanswered write leaves behind outlives a single test, so the tests keep apart by using fresh
 * ids.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import * as pages from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import type { ApprovalRecord } from '@/types'
import * as api from '@/utils/api'
import { RequestError } from '@/utils/server/request-error'
import { approvalBehind, approve, resubmit, sendBack, submitAnew, withdraw } from './actions'
import { openApproval, resolveRecordId } from './approvals'
import { getDismissedApprovalNotices, latestOwnAction } from './own-actions'

vi.mock('@/utils/api', () => ({
  cancelApproval: vi.fn(),
  decideApproval: vi.fn(),
  getApproval: vi.fn(),
  getApprovalByBusiness: vi.fn(),
  resubmitApproval: vi.fn(),
  resubmitGroupApproval: vi.fn(),
  returnApproval: vi.fn(),
  submitApproval: vi.fn(),
}))

/**
 * Without a status this counts as no answer, so the record is looked up; the 409 below is an
 * answer and goes straight to the caller.
 */
const silent = new RequestError('no answer')
const refused = new RequestError('当前状态不能撤回', 409)
/**
 * Writes are remembered by action and record id beyond a test, so a reused id could pick up an
 * earlier test's unanswered write.
 */
let count = 0
const approval = (type = 'purchase_request') => ({
  recordId: `R-${++count}`,
  step: 2,
  business: { type, id: `B-${count}`, title: 'Ropes' },
})

// The reset also drops replies queued with the `Once` variants. The stored id is the number 7
// while the steps carry the text '7', so both have to match.
beforeEach(() => {
  vi.resetAllMocks()
  store.set('kalvio_user', JSON.stringify({ id: 7 }))
})

it('finds the record by the order, or by the group, and once more as a plain order', async () => {
  const lookup = vi.mocked(api.getApprovalByBusiness)
  expect(await resolveRecordId({ work_order_id: 'WO', approval_id: 'AP' })).toBe('AP')
  expect(lookup).not.toHaveBeenCalled()
  lookup.mockRejectedValueOnce(refused).mockResolvedValueOnce([{ id: 'R' }])
  expect(await resolveRecordId({ work_order_id: 'WO' })).toBe('R')
  lookup.mockResolvedValueOnce([])
  expect(await approvalBehind({ hierarchy_group_id: 'HG' })).toBeNull()
  lookup.mockResolvedValueOnce({ record_id: 'G' })
  // The order has an id of its own, yet the group's id wins: the last lookup asks for HG, not WO.
  const child = { work_order_id: 'WO', hierarchy_group_id: 'HG', isGroup: false }
  expect(await resolveRecordId(child)).toBe('G')
  expect(lookup.mock.calls).toEqual([
    ['work_order_create', 'WO'],
    ['work_order', 'WO'],
    ['work_order_group', 'HG'],
    ['work_order_group', 'HG'],
  ])
})

it('leads nobody on from another screen', async () => {
  const push = vi.spyOn(pages, 'push').mockResolvedValue({} as never)
  vi.mocked(api.getApprovalByBusiness).mockResolvedValue({ record_id: 'R' })
  const order = { work_order_id: 'WO' }
  pages.stack.value = [pages.newScreen('workorder-detail')]
  await openApproval(order)
  expect(push).toHaveBeenCalledOnce()
  // The screen is remembered before the lookup is awaited, so replacing the stack right after the
  // call makes the late reply count for nothing.
  const late = openApproval(order)
  pages.stack.value = [pages.newScreen('index')]
  await late
  expect(push).toHaveBeenCalledOnce()
})

it('notes what the user does before it goes out, and tells a refusal', async () => {
  const asked = approval()
  // The expectation sits inside the request, because only there does it prove that the note was
  // stored first.
  vi.mocked(api.cancelApproval).mockImplementation(async () => {
    expect(latestOwnAction()).toMatchObject({ recordId: asked.recordId, action: 'cancel' })
    throw refused
  })
  await expect(withdraw(asked)).rejects.toBe(refused)
  expect(getDismissedApprovalNotices()[0]).toMatchObject({ businessId: asked.business.id })
  expect(api.getApproval).not.toHaveBeenCalled()
})

/**
 * Step number 2 equals the `step` of `approval()`, and approver '7' is the stored user; `fields`
 * may override either.
 */
const step = (fields: object) => ({ steps: [{ step_number: 2, approver_id: '7', ...fields }] })
// Each row ends with a record that proves the action and one that doesn't. In the approval row the
// second is approved as a whole, but by user 8, which says nothing about user 7.
it.each([
  ['withdrawn', withdraw, api.cancelApproval, { status: 'canceled' }, { status: 'approved' }],
  ['submitted again', resubmit, api.resubmitApproval, { status: 'pending' }, { status: '退回申请人' }],
  [
    'approved, with further steps to come',
    (one) => approve(one, ''),
    api.decideApproval,
    { status: 'pending', ...step({ status: 'approved' }) },
    { status: 'approved', ...step({ status: 'approved', approver_id: '8' }) },
  ],
  [
    'sent back to a step',
    (one) => sendBack(one, { value: 'node:1', level: 1 }, 'why'),
    api.returnApproval,
    { status: 'returned_to_node', current_step: 1 },
    { status: 'returned_to_node', current_step: 2 },
  ],
] as [
  string,
  (one: ReturnType<typeof approval>) => Promise<true>,
  () => Promise<unknown>,
  ApprovalRecord,
  ApprovalRecord,
][])('without an answer the record tells whether it was %s', async (_, act, request, done, undone) => {
  // An empty reply is no answer either.
  vi.mocked(request).mockResolvedValueOnce(null)
  vi.mocked(api.getApproval).mockResolvedValueOnce(done)
  expect(await act(approval())).toBe(true)

  const asked = approval()
  vi.mocked(request).mockRejectedValueOnce(silent)
  vi.mocked(api.getApproval).mockResolvedValueOnce(undone)
  await expect(act(asked)).rejects.toBe(silent)
  // It has arrived late: it isn't done twice.
  vi.mocked(api.getApproval).mockResolvedValueOnce(done)
  expect(await act(asked)).toBe(true)
  // Three calls made two requests: one got the empty reply, one the silence, and the last was
  // settled by the record alone.
  expect(request).toHaveBeenCalledTimes(2)
})

it('hands in anew what was withdrawn, a group as a group', async () => {
  const { business } = approval()
  vi.mocked(api.submitApproval).mockRejectedValueOnce(silent)
  // A pending record found for the business is proof enough that the submission arrived.
  vi.mocked(api.getApprovalByBusiness).mockResolvedValueOnce([{ id: 'R-new', status: 'pending' }])
  expect(await submitAnew(business)).toBe(true)
  expect(api.submitApproval).toHaveBeenCalledWith({
    business_type: 'purchase_request',
    business_id: business.id,
    business_title: 'Ropes',
  })
  vi.mocked(api.resubmitGroupApproval).mockResolvedValue({})
  await submitAnew({ type: 'work_order_group', id: 'HG', title: '' })
  expect(api.resubmitGroupApproval).toHaveBeenCalledWith('HG')
})
