/*
 * Runs the profile composables and their text helpers with only the network module replaced, so
 * storage, the offline queue and translation are the real ones. Since those keep state between
 * tests, the tests that fill the offline storage empty it again. Each composable is started inside
 * its own effect scope and driven through what it returns. Results are read from its refs, from
 * the shared toast and question, and from the calls that reached `request`.
 */
import { mount } from '@vue/test-utils'
import { effectScope, nextTick } from 'vue'
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { failure } from '@/platform/failures'
import { openQuestion } from '@/composables/asking/confirm'
import * as pages from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import { shownToast } from '@/platform/messages/toast'
import type { OfflineRequest } from '@/types'
import { ensureTexts, initLocale } from '@/utils/i18n'
import { MobileAuth } from '@/utils/mobile-auth'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner } from '@/utils/session/owner'
import { normalizeNotificationPrefs, usePreferences } from './notification-preferences'
import { askToClearCache } from './actions'
import { describeDraft, describeRequest, describeWaiting, useOfflineData } from './offline-data'
import { mistakeIn, usePasswordChange } from './password'
import PreferencesPanel from './PreferencesPanel.vue'
import { buildUserStats, buildWorkbenchUserStats, useWorkStats } from './work-stats'

/**
 * `vi.mock` is moved above the imports, so its factory can use only a variable that is hoisted as
 * well.
 */
const request = vi.hoisted(() => vi.fn())
vi.mock('@/platform/network/http', () => ({ request }))

beforeAll(async () => {
  // The language has to be stored before `initLocale` runs, as the expectations below compare
  // Chinese texts.
  store.set('kalvio_language', 'zh-CN')
  await initLocale()
  await ensureTexts()
})
beforeEach(() => {
  // The reset also drops replies that were queued but not used, which would otherwise answer the
  // next test.
  request.mockReset()
  shownToast.value = null
})
const answer = (body: unknown, status = 200) => ({ status, body })

describe('work figures', () => {
  // The first two count as pending and the third as completed. The cancelled one is only in the
  // total, hence 4, 2 and 1.
  const orders = ['进行中', 'PENDING', '已完成', 'cancelled'].map((status) => ({ status })) as never[]

  it('come from the overview, where a 0 counts, else from the orders', () => {
    expect(buildUserStats(orders)).toEqual({ total: 4, pending: 2, completed: 1 })
    // The pending total of 0 wins over the 2 from the orders, and the null becomes 0 instead of 4.
    // Only `total_completed` is absent, so the 1 from the orders stands.
    const overview = { pending_work_orders: { total: 0 }, stats: { total_assigned: null } }
    expect(buildWorkbenchUserStats(overview as never, buildUserStats(orders))).toEqual({
      total: 0,
      pending: 0,
      completed: 1,
    })
  })

  it('are those of last time without a network', async () => {
    // These carry no user or tenant id, and `recall` takes a missing id as that of the current
    // owner.
    const before = { total: 7, pending: 2, completed: 5 }
    store.set('user_work_stats', before)
    request.mockRejectedValue(new Error('offline'))
    const { userStats, loadUserStats } = effectScope().run(useWorkStats)!
    await loadUserStats()
    expect(userStats.value).toEqual(before)
  })
})

describe('waiting work', () => {
  // The metadata comes with camelCase as well as snake_case keys, and both have to give the
  // order's id. Without content the label stands alone, and without order or part the line is just
  // the word for unknown.
  it.each([
    [{ type: 'comment', workOrderId: 'WO-7', content: '异响' }, 'WO-7 [备注: 异响]'],
    [{ type: 'comment', workOrderId: 'WO-7' }, 'WO-7 [备注]'],
    [{ type: 'extra_finding', work_order_id: 'WO-8', equipment_name: '1号梯' }, 'WO-8 - 1号梯 [额外发现]'],
    [{ type: 'material' }, '未知'],
  ])('%o', (metadata, line) => {
    expect(describeRequest({ metadata } as OfflineRequest)).toBe(line)
  })

  it('is counted whole before the cache is cleared, with the forms that are half filled in', async () => {
    // No request is queued here, so the 1 in the question can come only from this draft.
    await OfflineStorage.saveDraft('purchase_request', { remark: '急用' })
    const asking = askToClearCache(effectScope().run(useOfflineData)!)
    // The question opens after the storage has been read, so it has to be waited for before it can
    // be answered.
    await vi.waitFor(() => expect(openQuestion.value?.message).toContain('有 1 条数据尚未发送，将一并删除'))
    void openQuestion.value!.answer(false)
    await asking
    // The answer was no, so the draft has to be removed here or later tests would find it.
    await OfflineStorage.clearAll()
  })

  it('tells why the server refused it, but not that there was no network', () => {
    const entry = { metadata: { type: 'comment', workOrderId: 'WO-7' }, error: '库存不足' } as OfflineRequest
    // With `retryCount` 0 the error is left out, and with 1 it is appended after the dot.
    const lines = [0, 1].map((retryCount) => describeWaiting({ ...entry, retryCount }))
    expect(lines).toEqual(['WO-7 [备注]', 'WO-7 [备注] · 库存不足'])
    // The code before the colon picks the translated sentence, so the server's own words after it
    // do not appear.
    const coded = { ...entry, retryCount: 1, error: 'already_rated: 工单已评价' }
    expect(describeWaiting(coded)).toBe('WO-7 [备注] · 该工单已评价过')
  })

  it('shows all that was written in what the server has refused', async () => {
    // Six characters repeated 20 times make 120, while the metadata below keeps the first 50. The
    // full text in a line therefore proves that it was read from the request body.
    const text = '钢丝绳断丝，'.repeat(20)
    for (const type of ['comment', 'rating', 'material'] as const) {
      const body = JSON.stringify({ content: text, rating: 2, feedback: text, notes: text })
      const metadata = { type, workOrderId: 'WO-7', content: text.slice(0, 50), partName: '轴承' }
      const id = await OfflineStorage.addOfflineRequest(`/${type}`, 'POST', {}, body, metadata)
      await OfflineStorage.refuseRequest(id, new Error('too late'), currentOwner())
    }
    const { details, viewOfflineData } = effectScope().run(useOfflineData)!
    await viewOfflineData()
    const lines = details.value!.refused.map(({ line }) => line)
    // The body names no quantity for the material, and the line then says 1.
    expect(lines).toEqual([`WO-7 [备注: ${text}]`, `WO-7 [客户评价: ${text}]`, `WO-7 [轴承 × 1 · ${text}]`])
    await OfflineStorage.clearAll()
  })

  it('tells how far it is sent, with what still waits behind a silent server, and with what was on its way before', async () => {
    const queue = (id: string) =>
      OfflineStorage.addOfflineRequest(`/${id}`, 'POST', {}, '{}', { type: 'comment', workOrderId: id })
    const { viewOfflineData, send } = effectScope().run(useOfflineData)!
    for (const id of ['WO-1', 'WO-2', 'WO-3', 'WO-4']) await queue(id)
    await viewOfflineData()
    // WO-1 gets through and WO-2 times out. Three of four still wait, because the one that timed
    // out stays in the queue and is counted both as failed and as waiting.
    request.mockResolvedValueOnce(answer({})).mockRejectedValueOnce(failure('timeout'))
    await send()
    expect(shownToast.value?.text).toBe('同步完成: 成功1 失败1 · 还有 3 条待同步')

    await OfflineStorage.clearAll()
    const first = await queue('WO-1')
    await viewOfflineData()
    request.mockResolvedValue(answer({}))
    // Deliberately not awaited: WO-1 is already on its way when `send` starts, and its success
    // still has to show up in the message.
    void OfflineStorage.syncOfflineRequests(MobileAuth, [first])
    await send()
    expect(shownToast.value?.text).toBe('同步完成: 成功1 失败0')
  })

  it('shows what was entered for an order that is gone, and deletes it', async () => {
    // The checklist is empty and the answers sit in `lost`, so the draft is listed among the
    // refused entries and not counted among the drafts.
    const data = { checklist: [], lost: [{ text: '吊钩：异常', photos: [] }] }
    await OfflineStorage.saveDraft('inspection', data, 'inspection_WO-4')
    const { details, viewOfflineData, remove, isOpen } = effectScope().run(useOfflineData)!
    await viewOfflineData()
    const [line] = details.value!.refused
    expect(line).toMatchObject({ reason: '工单不存在或已删除', answers: data.lost, isLost: true })
    expect(details.value!.drafts.total).toBe(0)
    // Awaiting this at once would hang, since `remove` settles only after the question is
    // answered. The next line also relies on the question being open as soon as `remove` has been
    // called.
    const removing = remove(line!)
    await openQuestion.value!.answer(true)
    await removing
    // With the last entry deleted, the view closes by itself.
    expect([await OfflineStorage.getUnsyncedDrafts(), isOpen.value]).toEqual([[], false])
  })

  it('names drafts by their order, else by their own id', () => {
    // Months count from 0, so 11 is December and the line shows 12/20. The drafts below with
    // timestamp 0 get no time at all.
    const timestamp = new Date(2025, 11, 20, 16, 25).getTime()
    const data = { workOrder: { work_order_id: 'WO-9', equipment_name: '1号梯' } }
    expect(describeDraft({ id: 'inspection_x', data, timestamp })).toBe('WO-9 - 1号梯 (12/20 16:25)')
    expect(describeDraft({ id: 'finding_WO-9', data, timestamp: 0 })).toBe('WO-9 - 1号梯 [额外发现]')
    // Without any data the name is what follows the prefix of the id.
    expect(describeDraft({ id: 'inspection_WO-3', data: {}, timestamp: 0 })).toBe('WO-3')
    const report = { title: '吊钩晃动', equipment: { name: '1号吊' } }
    expect(describeDraft({ id: 'repair_1', data: report, timestamp: 0 })).toBe('吊钩晃动 - 1号吊')
    const comment = { record_id: 'APR-1', business_title: '大修备件' }
    expect(describeDraft({ id: 'approval_APR-1', data: comment, timestamp: 0 })).toBe('大修备件 [审批]')
  })
})

describe('notification preferences', () => {
  it('keep what only the server knows', () => {
    // Channels left out of the reply are filled in, for example `wechat` as false, while `sms` is
    // passed through as it came.
    const { channels, quiet_hours_start } = normalizeNotificationPrefs({
      channels: { email: true, sms: true },
    })
    expect(channels).toEqual({
      in_app: true,
      websocket: true,
      email: true,
      wechat: false,
      push: true,
      sms: true,
    })
    expect(quiet_hours_start).toBeNull()
  })

  it('have both ends of the quiet hours as soon as one is set', async () => {
    request.mockResolvedValue(answer({}))
    const settings = effectScope().run(usePreferences)!
    await settings.openNotificationSettings()
    const panel = mount(PreferencesPanel, { props: { settings } })
    const tap = async (name: string) => {
      const buttons = [...document.querySelectorAll('button')]
      // The panel is mounted without being attached, so the search finds what it renders directly
      // into the document. Where a label occurs more than once the last one is taken, and for "20"
      // that has to be the minute.
      buttons.findLast((button) => button.textContent!.trim() === name)!.click()
      await nextTick()
    }
    // The end is not touched: choosing 22:20 as the start is enough to set it to 08:00.
    for (const name of ['22:00', '20', '确认']) await tap(name)
    const { quiet_hours_start, quiet_hours_end } = settings.notifPrefs.value
    expect([quiet_hours_start, quiet_hours_end]).toEqual(['22:20', '08:00'])
    // Takes the panel's elements out of the document, where a later search by label could find
    // them.
    panel.unmount()
  })

  // The third reply has status 200 but a string as its body, and that must count as a failure too.
  // Either the settings open or a toast appears, not both.
  it.each([
    ['an answer', answer({}), true],
    ['a failure', answer({}, 500), false],
    ['a page of something in between', answer('<html>'), false],
  ])('open only with the saved ones: %s', async (_, reply, isOpen) => {
    request.mockResolvedValue(reply)
    const preferences = effectScope().run(usePreferences)!
    await preferences.openNotificationSettings()
    expect([preferences.isOpen.value, shownToast.value !== null]).toEqual([isOpen, !isOpen])
  })

  it('stay closed for who has opened something else meanwhile', async () => {
    request.mockResolvedValue(answer({}))
    const covered = vi.spyOn(pages, 'isCovered').mockReturnValue(true)
    const preferences = effectScope().run(usePreferences)!
    await preferences.openNotificationSettings()
    expect(preferences.isOpen.value).toBe(false)
    // The reset before each test covers `request` only, so this spy has to be undone here.
    covered.mockRestore()
  })
})

describe('the password', () => {
  // The rows follow the order of the checks. "12345" is repeated correctly and still fails for its
  // length, and "123457" is long enough but differs.
  it.each([
    ['', '', '', 'profile.enterOldPassword'],
    ['old', '', '', 'profile.enterNewPassword'],
    ['old', '12345', '12345', 'profile.passwordMinLength'],
    ['old', '123456', '123457', 'profile.passwordMismatch'],
    ['old', '123456', '123456', ''],
  ])('"%s" to "%s", again "%s"', (oldPassword, newPassword, confirmPassword, mistake) => {
    expect(mistakeIn({ oldPassword, newPassword, confirmPassword })).toBe(mistake)
  })

  // With 200 the new password opens the account, so the form closes without an error. With 401 the
  // change is not confirmed, and the timeout of the first call is what the user reads.
  it.each([
    [200, ['', false]],
    [401, ['请求超时，请稍后重试', true]],
  ])('holds although no answer came, when it opens the account (%i)', async (status, told) => {
    // `isChanged` needs the username from here, without it no verification would be sent.
    store.set('kalvio_user', JSON.stringify({ user_id: 'U-1', username: 'li' }))
    // The first call is the change itself, which times out. The reply after it goes to the
    // verification.
    request.mockRejectedValueOnce(failure('timeout')).mockResolvedValue(answer({}, status))
    const password = effectScope().run(usePasswordChange)!
    password.showChangePassword()
    Object.assign(password.entered, { oldPassword: 'old', newPassword: 'secret', confirmPassword: 'secret' })
    await password.handleChangePassword()
    expect([password.error.value, password.isOpen.value]).toEqual(told)
    expect(request.mock.lastCall![0]).toMatchObject({ body: '{"username":"li","password":"secret"}' })
  })

  it('goes out again when the account still has the old one', async () => {
    store.set('kalvio_user', JSON.stringify({ user_id: 'U-1', username: 'li' }))
    const password = effectScope().run(usePasswordChange)!
    password.showChangePassword()
    Object.assign(password.entered, { oldPassword: 'old', newPassword: 'secret', confirmPassword: 'secret' })
    // Both the change and the check after it time out, so whether the password holds is still
    // unknown.
    request.mockRejectedValue(failure('timeout'))
    await password.handleChangePassword()
    // The second attempt asks first: 401 says the old password still holds, and only then is the
    // change sent again. The last call being the change confirms that order.
    request.mockResolvedValueOnce(answer({}, 401)).mockResolvedValueOnce(answer({}))
    await password.handleChangePassword()
    expect([password.error.value, password.isOpen.value]).toEqual(['', false])
    expect(request.mock.lastCall![0].url).toContain('change-password')
  })

  it('never reaches the log, though the server sends it back', async () => {
    const lines = (['log', 'info', 'warn', 'error'] as const).map((level) => vi.spyOn(console, level))
    // The reply repeats the old password in `input`, beside a message that is fit to be shown.
    request.mockResolvedValue(answer({ message: '当前密码不正确', input: 'hunter22' }, 400))
    const password = effectScope().run(usePasswordChange)!
    password.showChangePassword()
    Object.assign(password.entered, {
      oldPassword: 'hunter22',
      newPassword: 'secret',
      confirmPassword: 'secret',
    })
    await password.handleChangePassword()
    expect([password.error.value, password.isOpen.value]).toEqual(['当前密码不正确', true])
    // The calls of all four console levels are joined into one string. The check for the log's own
    // words proves that something was written, so the absence of the passwords means something.
    const logged = JSON.stringify(lines.flatMap((line) => line.mock.calls))
    expect(logged).toContain('修改密码失败')
    expect(logged).not.toMatch(/hunter22|secret/)
  })
})
