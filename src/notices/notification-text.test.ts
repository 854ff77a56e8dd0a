/*
 * Checks how a notification becomes text in the user's language. `deriveNotificationKeys` finds
 * message keys by business type and reads the parameters out of the server's Chinese sentences;
 * `notificationTexts` turns what `withNotificationKeys` returns into the shown title and body. The
 * language is shared state that some tests change, so each begins by asking for zh-CN again.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import * as store from '@/platform/storage/store'
import { setLocale } from '@/utils/i18n'
import {
  deriveNotificationKeys,
  formatDispatchNote,
  notificationTexts,
  withNotificationKeys,
} from './notification-text'

beforeEach(() => setLocale('zh-CN'))

describe('keys by business type', () => {
  // The type alone doesn't settle the key. For approval_returned the body tells whether the
  // request went to the submitter or to a step, and a dispatch counts as a batch by an id like
  // "BD-7" or a title that begins with "组合派单".
  test.each([
    [{ business_type: 'approval_returned', body: '请修改后重新提交' }, 'approval.returned_to_submitter'],
    [{ business_type: 'APPROVAL_RETURNED', body: '审批步骤' }, 'approval.returned_to_node'],
    [{ business_type: 'approval_return_to_node' }, 'approval.returned'],
    [{ business_type: 'dispatch_accepted', business_id: 'BD-7' }, 'dispatch.batchAccepted'],
    [{ business_type: 'dispatch_created', title: '组合派单：三号吊' }, 'dispatch.batchCreated'],
    [{ business_type: 'work_order_assign' }, 'workOrder.assigned'],
    [{ business_type: 'approval_cancelled' }, 'approval.cancelled'],
  ])('%o', (notification, stem) => {
    const keys = deriveNotificationKeys(notification)
    expect([keys.title_key, keys.body_key]).toEqual([
      `notification.${stem}.title`,
      `notification.${stem}.body`,
    ])
  })

  test('an unknown type has none, and a sent key stays', () => {
    // The capital D is enough to make this type unknown.
    expect(deriveNotificationKeys({ business_type: 'Dispatch_created' }).title_key).toBeNull()
    // Title and body are settled separately: the sent title key stays while the missing body key
    // is still derived.
    const keys = deriveNotificationKeys({ business_type: 'approval_submit', title_key: 'mine.title' })
    expect([keys.title_key, keys.body_key]).toEqual(['mine.title', 'notification.approval.submitted.body'])
  })
})

describe('parameters read from the text', () => {
  test('operator and comments of an approval', () => {
    // The title divides at its colon into status and subject. In the body the name stands before
    // "已审批通过", and what follows the full stop becomes the comments, without the space.
    const keys = deriveNotificationKeys({
      business_type: 'approval_approved',
      title: '审批通过：工单审批 HT-03',
      body: '王敏 已审批通过。 尽快安排',
    })
    expect(keys.title_params).toMatchObject({ title: '工单审批 HT-03', status: '审批通过' })
    expect(keys.body_params).toMatchObject({ name: '王敏', comments: '尽快安排' })
  })

  test('the numbers of a batch', () => {
    const keys = deriveNotificationKeys({
      business_type: 'work_order_batch_assigned',
      title: '您被分配了 2 个组合工单',
      body: '季度保养，共 6 个子工单 (HG-1)',
    })
    expect(keys.title_params).toMatchObject({ group_count: 2 })
    // The body speaks of 6 children only. The 2 groups come from the title, and the code from the
    // brackets.
    expect(keys.body_params).toMatchObject({
      child_count: 6,
      group_count: 2,
      codes: 'HG-1',
      head: '组合工单',
    })
  })

  test('parameters that are no record count as empty', () => {
    // "{" is a string, not a record. It must neither throw nor keep the derived id out.
    const keys = deriveNotificationKeys({
      business_type: 'dispatch_accepted',
      business_id: 'D-1',
      title_params: '{',
    })
    expect(keys.title_params).toMatchObject({ id: 'D-1' })
  })
})

// Each body is taken apart and put together again from the Chinese message, and must come out
// unchanged. That guards the name, the reason with its line breaks and numbering, and the count:
// where the server gave none, as in the second "季度保养" dispatch, none may appear.
test.each([
  ['approval_rejected', '王敏 拒绝了您的审批申请。价格太高'],
  ['approval_returned', '王敏 已将审批退回给申请人，请修改后重新提交。原因: 价格太高'],
  ['approval_returned', '王敏 将审批退回到您的审批步骤，请重新审批。原因: 价格太高'],
  [
    'approval_returned',
    '王敏 已将审批退回给申请人，请修改后重新提交。原因: 1. 价格太高\n2. 缺少现场照片\n\n请在周五前改好',
  ],
  [
    'dispatch_rejected',
    '组合派单「季度保养」已被目标租户拒绝。原因: 人手不足\n下周再派\n工单: HG-202512-001',
    'BD-7',
  ],
  ['dispatch_created', '工单 WO-7 已派发至贵方，请及时处理。派单备注：带安全带', 'WO-7'],
  ['dispatch_created', '上级租户派发了组合工单「季度保养」（共3个子工单），请及时处理。', 'BD-7'],
  ['dispatch_created', '上级租户派发了组合工单「季度保养」，请及时处理。', 'BD-7'],
  ['work_order_batch_assigned', '季度保养已分配给您'],
])('who, why and how many stay in a text of %s: %s', (business_type, body, business_id = '') => {
  expect(notificationTexts(withNotificationKeys({ business_type, business_id, body })).body).toBe(body)
})

test('a title is shown in the language of the user, else as the server wrote it', async () => {
  // The sent title names no subject, so "QD-1" can only come from `business_title`, whose leading
  // words are translated as well.
  const sent = {
    business_type: 'approval_submit',
    title: '新的审批',
    body: '李雷 提交了审批申请',
    business_title: '组合工单审批 QD-1',
  }
  await setLocale('en')
  expect(store.get('kalvio_language')).toBe('en')
  const shown = notificationTexts(withNotificationKeys(sent))
  expect(shown.title).toContain('Grouped Work Order Approval QD-1')
  expect(shown.body).toContain('李雷')
  // A key without a message falls back to the server's title instead of showing the key.
  expect(notificationTexts({ title_key: 'notification.nowhere', title: '原文' }).title).toBe('原文')
})

test.each([
  ['zh-CN', '您的审批申请审批通过: 工单审批：DT-01'],
  ['en', 'Your approval request was approved: Work Order Approval: DT-01'],
  ['ja', '承認申請が承認されました: 作業指示承認：DT-01'],
])('an approved request is told in one sentence: %s', async (locale, title) => {
  await setLocale(locale)
  // Two colons: the first ends the status, the second belongs to the subject "工单审批：DT-01" and
  // takes the form of the language.
  const sent = { business_type: 'approval_approved', title: '审批通过：工单审批：DT-01' }
  expect(notificationTexts(withNotificationKeys(sent)).title).toBe(title)
})

test('a dispatch note carries the label of the language, once', async () => {
  // Brackets and the label that came along are removed before the label of the language is set,
  // else it would stand there twice. A label with nothing behind it gives an empty text.
  expect(formatDispatchNote('[派单备注：带安全带]')).toBe('派单备注：带安全带')
  await setLocale('en')
  expect(formatDispatchNote('备注: bring a harness')).toBe('Note: bring a harness')
  expect(formatDispatchNote('[备注：]')).toBe('')
})
