/*
 * Mounts the approval screen for the record R-1 and plays what its user does: deciding, returning,
 * submitting again and coming back to it. The server's functions and the navigation are stubs,
 * while the drafts on the phone, the questions and the messages are the real ones. Many tests hold
 * a promise open and settle it by hand, to look at the screen while a request is still on its way.
 * Others change the stubs' answers and then call comeBack(), which makes the screen read again.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { confirm, openQuestion } from '@/composables/asking/confirm'
import { emit } from '@/platform/bus'
import { push, redirect } from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import { mountScreen, type TestScreen } from '@/platform/test-screen'
import { shownToast } from '@/platform/messages/toast'
import * as api from '@/utils/api'
import { setLocale } from '@/utils/i18n'
import { OfflineStorage } from '@/utils/offline-storage'
import { RequestError } from '@/utils/server/request-error'
import approvalDetail from './approval-detail.vue'

vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(),
  decideApproval: vi.fn(),
  getAggregateReport: vi.fn(),
  getApproval: vi.fn(),
  getApprovalByBusiness: vi.fn(),
  getApprovalHistory: vi.fn(),
  getGroupWorkOrders: vi.fn(),
  getNotifications: vi.fn(),
  getPurchaseRequest: vi.fn(),
  getPurchaseRequestReceipts: vi.fn(),
  getQuotation: vi.fn(),
  getReturnTargets: vi.fn(),
  getWorkOrder: vi.fn(),
  updateWorkOrderStatus: vi.fn(),
  getUnreadNotificationCount: vi.fn(),
}))
// No other screen is opened; the tests look at the calls instead.
vi.mock('@/platform/screens/pages', async (original) => ({
  ...(await original<object>()),
  push: vi.fn(),
  redirect: vi.fn(),
}))
const mocked = vi.mocked(api)

let shown: TestScreen
/**
 * Compares the whole text. A button that isn't there comes out as undefined in spite of the "!",
 * and some tests below rely on that.
 */
const button = (text: string) => shown.wrapper.findAll('button').find((one) => one.text() === text)!
const drafts = async () => (await OfflineStorage.getAllDrafts()).map(({ data }) => data)

beforeAll(() => setLocale('zh-CN'))
beforeEach(async () => {
  // Drops the answers and calls of the test before. All that the screen reads on mounting has to
  // be set again below, before mountScreen().
  vi.resetAllMocks()
  store.set('kalvio_user', '{"user_id":"U-1"}')
  store.set('kalvio_permissions', '["approval:approve"]')
  // The pending step waits for U-1, the user stored above, and somebody else has made the request.
  // So the buttons for a decision are there.
  mocked.getApproval.mockResolvedValue({
    record_id: 'R-1',
    status: 'pending',
    created_by: 'U-2',
    current_step: 1,
    steps: [{ step_number: 1, approver_id: 'U-1', status: 'pending' }],
  })
  mocked.getNotifications.mockResolvedValue({ items: [] })
  mocked.getUnreadNotificationCount.mockResolvedValue({ count: 0 })
  shown = mountScreen(approvalDetail, 'approval-detail', { id: 'R-1' })
  await flushPromises()
})
afterEach(async () => {
  shown.close()
  // Drafts outlive the screen, and one left behind would turn up in the next test.
  await OfflineStorage.clearAll()
})

it('has a comment on the phone while it is sent, and no longer', async () => {
  let answer = (_: { targets?: { value: string }[] }) => {}
  // Keeps the request open until answer() is called, which gives time to look at the draft.
  mocked.decideApproval.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await button('通过').trigger('click')
  openQuestion.value!.text.value = '同意'
  // Not awaited, because the decision can't end before answer() is called further down.
  void openQuestion.value!.answer(true)
  await expect.poll(drafts).toMatchObject([{ record_id: 'R-1', action: 'approve', comments: '同意' }])
  answer({})
  await expect.poll(drafts).toEqual([])
})

it('says that a decision is being sent when its record is opened again, and offers nothing else', async () => {
  let answer = (_: { id?: string }) => {}
  mocked.decideApproval.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await button('通过').trigger('click')
  openQuestion.value!.text.value = '同意'
  void openQuestion.value!.answer(true)
  void openQuestion.value!.answer(false)
  await expect.poll(drafts).toHaveLength(1)
  shown.close()
  // A second screen for the same record. It shows the sending as busy although the press was made
  // on the first one, so this can't be known from the component's own state.
  shown = mountScreen(approvalDetail, 'approval-detail', { id: 'R-1' })
  await flushPromises()
  expect(button('提交中...').attributes('aria-busy')).toBe('true')
  expect(button('拒绝').attributes('disabled')).toBeDefined()
  answer({})
  await expect.poll(() => shown.wrapper.text()).toContain('审批操作已完成')
  expect(shownToast.value?.text).not.toContain('草稿')
})

// The same notice is tapped twice. Before the user has decided, it leads nowhere; afterwards it
// opens R-1 anew, as the request has come back to them.
it('opens a request anew that comes back to who has decided it, and stays where nobody has', async () => {
  const tapNotice = async () => {
    emit('top-notice-received', { title: '审批已退回', category: 'approval', record_id: 'R-1' })
    await flushPromises()
    await shown.wrapper.find('.top-notice button').trigger('click')
    await flushPromises()
  }
  await tapNotice()
  expect(redirect).not.toHaveBeenCalled()
  mocked.decideApproval.mockResolvedValue({})
  await button('通过').trigger('click')
  await openQuestion.value!.answer(true)
  await tapNotice()
  expect(redirect).toHaveBeenCalledWith('approval-detail', { id: 'R-1' })
})

it('lets people decide while it is asked where to send a request back', async () => {
  let answer = (_: { targets?: { value: string }[] }) => {}
  mocked.getReturnTargets.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await button('退回').trigger('click')
  await button('通过').trigger('click')
  expect(openQuestion.value?.title).toBe('通过审批')
  // The targets arrive when the question of the approval is open already. The dialog for the
  // return must not come up over it.
  answer({ targets: [{ value: 'submitter' }] })
  await flushPromises()
  expect(document.body.textContent).not.toContain('退回审批')
})

it('has the reason and the target of a return still when a stray tap has closed them', async () => {
  mocked.getReturnTargets.mockResolvedValue({ targets: [{ value: 'submitter' }, { value: 'node:1' }] })
  // Looks through the whole document, since the dialog isn't searched for inside the screen's
  // wrapper.
  const find = <E extends Element>(selector: string) => document.querySelector<E>(`[role=dialog] ${selector}`)
  await button('退回').trigger('click')
  await flushPromises()
  find<HTMLElement>('li:last-child button')!.click()
  const field = find<HTMLTextAreaElement>('textarea')!
  field.value = '缺少照片'
  // Setting the value alone tells Vue nothing; the event does.
  field.dispatchEvent(new Event('input'))
  find<HTMLElement>('footer button')!.click()
  await expect.poll(() => find('textarea')).toBeNull()
  await button('退回').trigger('click')
  await expect.poll(() => find<HTMLTextAreaElement>('textarea')?.value).toBe('缺少照片')
  // The last target, node:1, is still marked as the chosen one, so the choice is kept along with
  // the reason.
  expect(find('li:last-child [aria-current]')).not.toBeNull()
})

it('closes no question of the screen to which its user has gone on', async () => {
  let refuse = (_: Error) => {}
  mocked.decideApproval.mockReturnValue(new Promise((_, reject) => (refuse = reject)))
  await button('通过').trigger('click')
  void openQuestion.value!.answer(true)
  void openQuestion.value!.answer(false)
  shown.cover()
  // Stands for a question of the screen on top. The refusal that arrives below has to renew the
  // approval without touching this one.
  void confirm({ title: 'another one' })
  mocked.getApproval.mockResolvedValue({ record_id: 'R-1', status: 'approved' })
  refuse(new RequestError('已由他人审批', 409))
  await expect.poll(() => shown.wrapper.text()).toContain('审批通过')
  expect(openQuestion.value?.title).toBe('another one')
  // openQuestion is shared by all tests, so the question is answered before the next one starts.
  void openQuestion.value?.answer(false)
})

it('tells why a decision is refused though the request went from the screen below the question', async () => {
  await button('通过').trigger('click')
  const gone = new RequestError('审批不存在', 404)
  mocked.getApproval.mockRejectedValue(gone)
  mocked.decideApproval.mockRejectedValue(gone)
  // Coming back makes the screen read an approval that is gone, while the question is still open.
  // The decision then fails with the same 404, and its reason has to be told all the same.
  shown.cover()
  shown.uncover()
  await flushPromises()
  await openQuestion.value!.answer(true)
  await flushPromises()
  expect([shownToast.value?.text, openQuestion.value]).toEqual(['审批不存在', null])
})

it.each([
  ['quotation', ['quotation-create', { id: 'B-1' }]],
  ['purchase_request', ['purchase-request', { id: 'B-1', edit: 'true' }]],
])('hands in no %s whose changes are still on the phone, but leads to its form', async (type, form) => {
  // The draft's key is made of the type and the business id, such as quotation_B-1. Its content
  // doesn't matter here, as it is empty.
  await OfflineStorage.saveDraft(type, {}, `${type}_B-1`)
  mocked.getApproval.mockResolvedValue({
    business_type: type,
    business_id: 'B-1',
    status: 'returned_to_submitter',
    created_by: 'U-1',
  })
  await comeBack()
  await button('修改后重新提交').trigger('click')
  await vi.waitFor(() => expect(push).toHaveBeenCalledWith(...form))
  expect(openQuestion.value).toBeNull()
})

it('offers a withdrawn approval again only while no other one has followed it', async () => {
  const withdrawn = { record_id: 'R-1', status: 'cancelled', created_by: 'U-1', business_id: 'B-1' }
  const isOffered = async (business_type = 'work_order_create') => {
    mocked.getApproval.mockResolvedValue({ ...withdrawn, business_type })
    await comeBack()
    return button('重新提交') !== undefined
  }
  let answer = (_: { record_id: string }) => {}
  // While it is still being asked which approval is the latest, nothing is offered. The answer R-1
  // is this very record, so the button appears.
  mocked.getApprovalByBusiness.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  expect(await isOffered()).toBe(false)
  answer({ record_id: 'R-1' })
  await flushPromises()
  expect(button('重新提交')).toBeDefined()
  // R-2 comes first in the list, so another approval has followed and R-1 is no longer offered.
  mocked.getApprovalByBusiness.mockResolvedValue([{ record_id: 'R-2' }, { record_id: 'R-1' }])
  expect(await isOffered()).toBe(false)
  // Each of an equipment's approvals is about something else.
  expect(await isOffered('equipment')).toBe(true)
})

it('offers a withdrawn approval again while nobody can tell whether another one has followed it', async () => {
  // A failed request differs from one still open: the button is shown, since the question won't be
  // settled by waiting.
  mocked.getApprovalByBusiness.mockRejectedValue(new RequestError('no answer'))
  mocked.getApproval.mockResolvedValue({
    status: 'cancelled',
    created_by: 'U-1',
    business_type: 'quotation',
    business_id: 'Q-1',
  })
  await comeBack()
  expect(button('重新提交')).toBeDefined()
})

it('forgets the price of a request that comes back, also when the new one can not be read', async () => {
  const bought = { business_type: 'purchase_request', business_id: 'PR-1' }
  mocked.getPurchaseRequest.mockResolvedValue({ request_id: 'PR-1', total_amount: 272 })
  mocked.getApproval.mockResolvedValue({ ...bought, status: 'returned_to_submitter' })
  await comeBack()
  expect(shown.wrapper.text()).toContain('¥272.00')
  // The approval is as before, so the price that was read stays although it can't be read again.
  mocked.getPurchaseRequest.mockRejectedValue(new RequestError('no answer'))
  await comeBack()
  expect(shown.wrapper.text()).toContain('¥272.00')
  // Now the request is pending again and its price may have changed. The old one disappears, and
  // the failure is shown in its place.
  mocked.getApproval.mockResolvedValue({ ...bought, status: 'pending' })
  await comeBack()
  expect(shown.wrapper.text()).not.toContain('¥272.00')
  expect(shown.wrapper.text()).toContain('加载失败')
})

it('shows a report as it is now, which may have been withdrawn and counted anew meanwhile', async () => {
  mocked.getApproval.mockResolvedValue({ business_type: 'aggregate_report', business_id: 'AR-1' })
  await comeBack()
  const view = async () => {
    await button('查看汇总报告').trigger('click')
    await flushPromises()
    return document.querySelector('[role=dialog]')?.textContent
  }
  mocked.getAggregateReport.mockResolvedValue({ title: '三月' })
  expect(await view()).toContain('三月')
  mocked.getAggregateReport.mockResolvedValue({ title: '三月（重算）' })
  await comeBack()
  expect(await view()).toContain('重算')
  // One reading for each of the two views. Without the second, the title from before the return
  // would still be shown.
  expect(mocked.getAggregateReport).toHaveBeenCalledTimes(2)
})

/**
 * An approved group with a single order, from which the two tests below set out.
 */
async function showGroup() {
  mocked.getWorkOrder.mockResolvedValue({ work_order_id: 'WO-1', title: '制动器检查', status: 'pending' })
  mocked.getApproval.mockResolvedValue({
    business_type: 'work_order_group',
    business_id: 'HG-1',
    status: 'approved',
    extra_data: { work_order_ids: ['WO-1'] },
  })
  await comeBack()
}
/**
 * Covers and uncovers the screen, as if its user had gone on and returned. Answers set before the
 * call are the ones that the screen reads.
 */
async function comeBack() {
  shown.cover()
  shown.uncover()
  await flushPromises()
}

it('keeps the orders of a group that a weak network holds back on return, unless they are gone', async () => {
  await showGroup()
  // Without an answer nothing is known about the order, so it stays on the screen. The 404 further
  // down says that it is gone, and then it has to go.
  mocked.getWorkOrder.mockRejectedValue(new RequestError('no answer'))
  await comeBack()
  expect(shown.wrapper.text()).toContain('制动器检查')
  mocked.getWorkOrder.mockRejectedValue(new RequestError('deleted', 404))
  await comeBack()
  expect(shown.wrapper.text()).toContain('无法加载')
})

it('puts no order back in progress that may be finished by now', async () => {
  mocked.updateWorkOrderStatus.mockResolvedValue({})
  await showGroup()
  const inspect = async (status: string) => {
    // The status that the server gives at the moment of the press, which may differ from the one
    // on the screen.
    mocked.getGroupWorkOrders.mockResolvedValue([{ work_order_id: 'WO-1', status }])
    await button('开始点检').trigger('click')
    await flushPromises()
  }
  await inspect('pending')
  shown.cover()
  // This reading doesn't end, so the screen still shows the group as it was. The second press
  // therefore has to go by the fresh status, completed, and the one update remains that of the
  // first press.
  mocked.getApproval.mockReturnValue(new Promise(() => {}))
  shown.uncover()
  await inspect('completed')
  expect(mocked.updateWorkOrderStatus).toHaveBeenCalledTimes(1)
})
