/*
 * Checks approval, booking and rating of groups on small literal groups, with no mocks and no
 * server. Two builders make the groups; the cases then set what a group tells of itself against
 * what its orders tell, since which side wins differs from rule to rule.
 */
import { describe, expect, it, test } from 'vitest'
import type { HierarchyGroup } from '@/types'
import * as rules from './group-rules'

const group = (orders: object[], fields: object = {}) =>
  ({
    hierarchy_group_id: 'HG-1',
    work_orders: orders.map((order, n) => ({ work_order_id: `WO-${n}`, ...order })),
    ...fields,
  }) as HierarchyGroup
const approvals = (...words: (string | undefined)[]) =>
  group(words.map((approval_status) => ({ approval_status })))

describe('the approval of a group', () => {
  // An order without a status is left out, so approved beside undefined stays approved; an unknown
  // word stays in and spoils it. A group without orders gives '' before its own status is read.
  it.each([
    [approvals('rejected', 'Waiting'), 'pending'],
    [approvals('approved', undefined), 'approved'],
    [approvals('approved', 'odd'), ''],
    [approvals('退回申请人', 'approved'), 'returned_to_submitter'],
    [group([], { approval_status: 'pending' }), ''],
  ])('%#: %s', (of, status) => expect(rules.groupApprovalStatus(of)).toBe(status))

  it('may stand although an order blocks', () => {
    const of = group([{ approval_status: 'pending' }], { hierarchy_approval_status: 'approved' })
    expect(rules.groupApprovalStatus(of)).toBe('approved')
    expect(rules.approvalBlock(of)).not.toBeNull()
  })

  it('shows the steps of the first order when the group has none', () => {
    const step = { step_number: 1 }
    const of = group([{ hierarchy_approval_steps: [step], total_steps: 3 }])
    expect(rules.groupApprovalProgress(of)).toEqual({ steps: [step], step: 1, total: 3 })
    // A status on the group makes the group the source, so the order's 3 is no longer read.
    expect(rules.groupApprovalProgress({ ...of, approval_status: 'pending' })).toMatchObject({ total: 0 })
  })
})

test('only a group that is cancelled as a whole takes no materials', () => {
  expect(rules.bookingBlock(group([{ status: 'canceled' }, { status: '已取消' }]))).not.toBeNull()
  expect(rules.bookingBlock(group([{ status: 'canceled' }, { status: 'pending' }]))).toBeNull()
  // `every` holds for an empty list, so bookingBlock has to return before it gets there.
  expect(rules.bookingBlock(group([]))).toBeNull()
})

// Told counts win over counted ones: told zeros give null despite a rating of 5.
test.each([
  [
    group([{ status: 'Completed' }, { status: 'rated', rating: 4 }]),
    1,
    { rated: 1, total: 2, average: '4.0' },
  ],
  [group([], { rating_summary: { pending_count: 3 } }), 3, { rated: 0, total: 0, average: '' }],
  [group([{ rating: 5 }], { rating_summary: { rated_count: 0, pending_count: 0 } }), 0, null],
  [
    group([{ rating: 5 }], { rating_summary: { rated_count: 2, total: 6, avg_rating: 4.5 } }),
    0,
    { rated: 2, total: 6, average: '4.5' },
  ],
])('%#: ratings of a group', (of, waiting, summary) => {
  expect([rules.pendingRatings(of), rules.ratingSummary(of)]).toEqual([waiting, summary])
})
