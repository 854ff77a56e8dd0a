/*
 * Checks when a notification counts as the echo of the user's own approval action, and what
 * dismissing ids and clearing the waiting notice leave behind. Tests record an action with
 * `storeApprovalNoticeSuppression`, move the clock, and ask `isOwnApprovalEcho`. The signed-in
 * user and the records share one store, so each test signs in under a new id.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { storeApprovalNoticeSuppression } from '@/composables/approvals/own-actions'
import * as store from '@/platform/storage/store'
import {
  addDismissedNotificationIds,
  clearMatchingStoredNotice,
  getDismissedNotificationIds,
  isNotificationDismissed,
  isOwnApprovalEcho,
} from './approval-echo'

const signIn = (id: string) => store.set('kalvio_user', JSON.stringify({ user_id: id }))

beforeEach(() => {
  // Only the date is faked. It stands still until `after` moves it, and real timeouts go on
  // working.
  vi.useFakeTimers({ toFake: ['Date'] })
  signIn(`U-${Math.random()}`)
})
afterEach(() => vi.useRealTimers())

const after = (ms: number) => vi.setSystemTime(Date.now() + ms)
const minute = 60_000

test('an approval that the user sent is an echo for half an hour, and only for that user', () => {
  const echo = { business_type: 'approval_approved', record_id: 'R-1' }
  storeApprovalNoticeSuppression({ recordId: 'R-1', action: 'approve' })
  const mine = store.get('kalvio_user')!
  expect(isOwnApprovalEcho(echo, '', '')).toBe(true)
  after(29 * minute)
  expect(isOwnApprovalEcho(echo, '', '')).toBe(true)
  signIn('somebody else')
  expect(isOwnApprovalEcho(echo, '', '')).toBe(false)
  store.set('kalvio_user', mine)
  // 29 + 2 = 31 minutes since the approval, just past the half hour.
  after(2 * minute)
  expect(isOwnApprovalEcho(echo, '', '')).toBe(false)
})

test('a clock that was a day ahead, and is set right, holds nothing back for that day', () => {
  after(24 * 60 * minute)
  storeApprovalNoticeSuppression({ recordId: 'R-1', action: 'approve' })
  // The record now carries a time 23 hours ahead. Its age is negative, which a bare "younger than
  // 30 minutes" would take for fresh.
  after(-23 * 60 * minute)
  expect(isOwnApprovalEcho({ business_type: 'approval_approved', record_id: 'R-1' }, '', '')).toBe(false)
})

test('a request that somebody else sends back is news, also to who had sent it back before', () => {
  const back = { business_type: 'approval_return_to_node', record_id: 'R-1' }
  storeApprovalNoticeSuppression({ recordId: 'R-1', action: 'return' })
  after(5 * minute)
  expect(isOwnApprovalEcho(back, '', '')).toBe(true)
  // The newer action on R-1 is the one that counts, and an approval can't cause a return.
  storeApprovalNoticeSuppression({ recordId: 'R-1', action: 'approve' })
  expect(isOwnApprovalEcho(back, '', '')).toBe(false)
})

describe('what an action can have caused', () => {
  // The type goes before the words: "制动试验未通过" contains "通过", a word of approve, yet a return type
  // fits the action "return" only. "申请已撤回" names no approval at all and is caught solely because
  // the user's latest action is a cancel.
  test.each([
    ['approve', { business_type: 'approval_submit', record_id: 'R-1' }, false],
    ['resubmit', { business_type: 'approval_submit', record_id: 'R-1' }, true],
    ['approve', { business_type: 'approval_rejected', record_id: 'R-1' }, false],
    ['return', { business_type: 'approval_return_to_node', record_id: 'R-1' }, true],
    // It came back, with a reason in somebody's own words.
    [
      'approve',
      { business_type: 'approval_return_to_node', record_id: 'R-1', body: '制动试验未通过' },
      false,
    ],
    ['cancel', { business_type: 'approval_rejected', record_id: 'R-1', body: '旧单请先撤销' }, false],
    ['approve', { business_type: 'work_order_assigned', business_id: 'WO-1' }, true],
    ['approve', { business_type: 'approval_approved', business_id: 'R-1' }, true],
    ['approve', { category: 'approval', title: '审批通过：Crane A-7' }, true],
    // Another approval with the same title.
    ['approve', { category: 'approval', title: '审批通过：Crane A-7', record_id: 'R-2' }, false],
    ['cancel', { title: '申请已撤回' }, true],
    ['approve', { business_type: 'work_order_assigned', business_id: 'WO-2' }, false],
    // An alert names the equipment that the request was about.
    ['approve', { business_type: 'mandatory_inspection_overdue', business_id: 'WO-1' }, false],
    ['cancel', { category: 'alert', title: 'Cancelled by the emergency stop' }, false],
  ])('%s, then %o: %s', (action, notification, isEcho) => {
    // The title is in small letters while the notices say "Crane A-7": the comparison must ignore
    // case.
    storeApprovalNoticeSuppression({
      recordId: 'R-1',
      businessId: 'WO-1',
      businessTitle: 'crane a-7',
      action,
    })
    expect(isOwnApprovalEcho(notification, '', '')).toBe(isEcho)
  })
})

test('other withdrawals are hidden for some seconds only', () => {
  storeApprovalNoticeSuppression({ recordId: 'R-1', action: 'cancel' })
  // R-2 matches no record. What holds it back is that the latest own action is a cancel, and that
  // counts for less than 9 seconds; R-1 has its own record and stays hidden.
  const others = { business_type: 'approval_cancelled', record_id: 'R-2' }
  expect(isOwnApprovalEcho(others, '', '')).toBe(true)
  after(9000)
  expect(isOwnApprovalEcho(others, '', '')).toBe(false)
  expect(isOwnApprovalEcho({ ...others, record_id: 'R-1' }, '', '')).toBe(true)
})

test('the hundred newest dismissed ids count, each once', () => {
  // N-0 to N-100 are 101 ids, so the cap of 100 pushes out the oldest, N-0.
  addDismissedNotificationIds(Array.from({ length: 101 }, (_, n) => `N-${n}`))
  // The id is trimmed and the empty one skipped. N-5 moves to the front instead of entering twice,
  // so nothing else drops out.
  addDismissedNotificationIds([' N-5 ', ''])
  expect(getDismissedNotificationIds()).toHaveLength(100)
  expect(getDismissedNotificationIds()[0]?.id).toBe('N-5')
  expect([isNotificationDismissed('N-0'), isNotificationDismissed('N-100')]).toEqual([false, true])
})

test('the waiting notice goes when it is about the approval, else it stays', () => {
  store.set('kalvio_workorders_notice', { title: '审批', record_id: 'R-2', category: 'approval' })
  clearMatchingStoredNotice({ recordId: 'R-1' })
  expect(store.get('kalvio_workorders_notice')).toBeDefined()
  // The action is blanked before matching. With "approve" kept, the title "审批" would hold none of
  // that action's words and the notice would stay.
  clearMatchingStoredNotice({ recordId: 'R-2', action: 'approve' })
  expect(store.get('kalvio_workorders_notice')).toBeUndefined()
})
