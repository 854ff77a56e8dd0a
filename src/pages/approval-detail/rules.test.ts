/*
 * Checks the rules behind the approval screen as plain functions, without mounting anything: what
 * the foot offers, why an approval came back, what a group of orders allows, which notices an
 * approval settles and how inspections are grouped. Small builders make one standard case, an
 * approval pending at step 1 with U-1 to decide and U-2 as submitter, and a test overrides just
 * the fields it is about. Status words come in several spellings, so reading them is checked along
 * with the rules.
 */
import { describe, expect, it } from 'vitest'
import { isAbout } from '@/notices/settled'
import type { ApprovalRecord, ApprovalStep, Notification } from '@/types'
import { groupedItems } from './business'
import { groupState, namedOrders } from './group'
import { returnOf } from './returned'
import { footOf } from './rights'

/**
 * `approver_id` is taken as unknown and cast, so that a case can pass a number or nothing at all
 * where the type wants text.
 */
const step = (step_number: number, approver_id: unknown, status = 'pending'): ApprovalStep => ({
  step_number,
  approver_id: approver_id as string,
  status,
})
const ask = (fields: Partial<ApprovalRecord>): ApprovalRecord => ({
  status: 'pending',
  created_by: 'U-2',
  current_step: 1,
  steps: [step(1, 'U-1')],
  ...fields,
})
/**
 * An empty id owns nothing. Without that first test a missing `created_by`, read as '', would
 * equal the reader's '' and make a stranger the submitter.
 */
const reader = (id: string, isApprover = true) => ({
  isOwn: (other: unknown) => id !== '' && String(other ?? '') === id,
  isApprover,
})

describe('the foot of the screen', () => {
  // Columns: name, approval, reader, expected foot.
  it.each([
    ['the approver of the step decides', ask({}), reader('U-1'), 'decide'],
    ['ids are compared as text', ask({ steps: [step(1, 7)] }), reader('7'), 'decide'],
    [
      'an id that is missing is nobody',
      ask({ created_by: undefined, steps: [step(1, undefined)] }),
      reader(''),
      'waiting',
    ],
    ['without the right', ask({}), reader('U-1', false), 'waiting'],
    [
      'one of several who decide together',
      ask({ steps: [step(1, 'U-3'), step(1, 'U-1')] }),
      reader('U-1'),
      'decide',
    ],
    ['another step waits', ask({ steps: [step(1, 'U-3'), step(2, 'U-1')] }), reader('U-1'), 'waiting'],
    ['nobody decides their own request', ask({ created_by: 'U-1' }), reader('U-1'), 'withdraw'],
    [
      'nobody decides twice',
      ask({ current_step: 2, steps: [step(1, 'U-1', 'approved'), step(2, 'U-1')] }),
      reader('U-1'),
      'waiting',
    ],
    ['step words count to the letter', ask({ steps: [step(1, 'U-1', '待审批')] }), reader('U-1'), 'waiting'],
    ['sent back to a step, for its approver', ask({ status: '退回节点' }), reader('U-1'), 'decide'],
    ['sent back to a step, for the submitter', ask({ status: 'returned_to_node' }), reader('U-2'), 'waiting'],
    ['sent back', ask({ status: 'returned_to_submitter' }), reader('U-2'), 'revise'],
    ['withdrawn', ask({ status: 'canceled' }), reader('U-2'), 'resubmit'],
    ['withdrawn, for others', ask({ status: 'cancelled' }), reader('U-1'), ''],
    ['approved', ask({ status: '已通过' }), reader('U-2'), 'approved'],
  ])('%s', (_, record, by, foot) => {
    expect(footOf(record, by)).toBe(foot)
    // Having just acted outweighs the status, so the same record must give 'done' whatever it gave
    // before.
    expect(footOf(record, by, true)).toBe('done')
  })
})

it('tells the latest reason for a return, by whoever gave it', () => {
  // The comment doubles as the approver's name, so the result shows which entry both the reason
  // and the name were taken from.
  const back = (approved_at: string, comments: string) => ({
    status: 'returned_to_node',
    approved_at,
    comments,
    approver_name: comments,
  })
  const record = ask({ status: 'returned_to_node', steps: [back('2026-03-02', 'steps')] })
  // Both dated returns have the same time, and the later in the lists wins: history comes after
  // the steps. The entry whose date can't be read is passed over, though it stands last.
  expect(returnOf(record, [back('2026-03-02', 'history'), back('no date', 'odd')])).toEqual({
    reason: 'history',
    by: 'history',
  })
  // A blank `return_reason` is trimmed to nothing, so `reason` is next in line. The record names
  // nobody, so the name still comes from the step.
  expect(returnOf({ ...record, return_reason: ' ', reason: 'told' }, [])).toEqual({
    reason: 'told',
    by: 'steps',
  })
  expect(returnOf({ ...record, status: 'pending' }, [])).toBeNull()
})

it('reads the orders of a group in both forms, and unreadable ones as none', () => {
  const forms = [
    { work_order_ids: ['W-1'] },
    '{"work_order_ids":["W-1"]}',
    '{',
    undefined,
    { work_order_ids: 'W' },
  ]
  // Broken JSON, no data and a text in place of the list each give an empty list rather than an
  // error.
  expect(forms.map((extra_data) => namedOrders(ask({ extra_data })))).toEqual([['W-1'], ['W-1'], [], [], []])
})

// Columns: status of the approval, statuses of its orders, end of the blocking message or '',
// number of orders to inspect. In the first row the cancelled order drops out, which leaves 2 of
// 3.
it.each([
  ['approved', ['pending', 'Completed', '已取消'], '', 2],
  ['approved', ['cancelled'], 'AllCancelled', 0],
  ['approved', [], '', 0],
  ['pending', ['pending'], 'PendingApproval', 1],
  ['returned_to_node', ['pending'], 'Returned', 1],
])('a group that is %s with orders %j: %s', (status, statuses, blocked, inspected) => {
  const orders = statuses.map((each, n) => ({ work_order_id: `W-${n}`, status: each }))
  const state = groupState(ask({ status }), orders)
  // With '' the `&&` yields '' itself, so an unblocked group is expected to have no message key at
  // all.
  expect(state.blocked).toBe(blocked && `approval.groupInspectionBlocked${blocked}`)
  expect(state.inspected).toHaveLength(inspected)
})

it('offers to look through a group that is done, also when it was rated since', () => {
  const isDone = (...statuses: string[]) =>
    groupState(
      ask({ status: 'approved' }),
      statuses.map((status, n) => ({ work_order_id: `W-${n}`, status })),
    ).isCompleted
  // A group without orders must not count as completed, which a bare `every` over an empty list
  // would claim.
  expect(isDone('Completed', '已完成', 'rated')).toBe(true)
  // One that was only given to somebody is still to be inspected.
  expect([isDone('completed', 'pending'), isDone('dispatched'), isDone()]).toEqual([false, false, false])
})

it('settles notices about the approval, and none about others of the same person or title', () => {
  const approval = {
    recordId: 'R-1',
    number: 'SP-1',
    business: { type: 'equipment', id: 'EQ-1', title: 'Crane' },
    submitter: 'Li',
  }
  // Unless a case says otherwise, the notice is about a submission and carries no ids.
  const about = (fields: Partial<Notification>) =>
    isAbout({ id: 'N', business_type: 'approval_submit', ...fields }, [approval])
  expect(about({ record_id: 'R-1' })).toBe(true)
  expect(about({ business_id: 'EQ-1' })).toBe(true)
  // An id of another record decides against it, even though person and title both match. In the
  // next case there is no id, and the submitter's name in the body is enough.
  expect(about({ record_id: 'R-2', body: 'Li 提交了审批申请: Crane' })).toBe(false)
  expect(about({ body: 'Li 提交了审批申请' })).toBe(true)
  expect(about({ business_type: 'stock', body: 'Crane' })).toBe(false)
  // The business id matches, but this kind of notice isn't about an approval.
  expect(about({ business_type: 'mandatory_inspection_overdue', business_id: 'EQ-1' })).toBe(false)
})

it('names the inspections of a group by its root equipment', () => {
  const item = (equipment_id: string, hierarchy_group_id?: string) => ({
    equipment_id,
    hierarchy_group_id,
    equipment_name: `name of ${equipment_id}`,
    hierarchy_root_equipment_id: 'E-2',
  })
  // E-1 comes first, yet the group G is named after its root E-2. E-3 has no group id and stands
  // alone under its own name, although it mentions the same root.
  const groups = groupedItems([item('E-1', 'G'), item('E-3'), item('E-2', 'G')])
  expect(groups.map(({ title, items }) => [title, items.length])).toEqual([
    ['name of E-2', 2],
    ['name of E-3', 1],
  ])
})
