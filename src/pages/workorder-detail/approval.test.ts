/*
 * Lets the server refuse a withdrawal with a 409 and looks at what becomes of the question on the
 * screen. The order that is read after the refusal decides: a changed approval closes the
 * question, an unchanged one leaves it open. The real question and the real order state are used,
 * while the approval actions and the server calls are mocked.
 */
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { approvalBehind, withdraw } from '@/composables/approvals/actions'
import { openQuestion } from '@/composables/asking/confirm'
import { getWorkOrder } from '@/utils/api'
import { RequestError } from '@/utils/server/request-error'
import { useApproval } from './approval'
import { useOrder } from './order'

vi.mock('@/composables/approvals/actions')
vi.mock('@/utils/api', async (load) => ({
  ...(await load<object>()),
  getWorkOrder: vi.fn(),
  getWorkOrderAttachments: vi.fn(async () => []),
}))

it.each([
  ['closes when the approver was faster', 'approved', false],
  ['stays for another try when nothing has changed', 'pending', true],
])('the question whether to withdraw %s', async (_, approval_status, stays) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.mocked(approvalBehind).mockResolvedValue({ recordId: 'A-1', business: { type: '', id: '', title: '' } })
  vi.mocked(withdraw).mockRejectedValue(new RequestError('not now', 409))
  vi.mocked(getWorkOrder).mockResolvedValue({ work_order_id: 'WO-1', approval_status })
  const scope = effectScope()
  const actions = scope.run(() => {
    const shown = useOrder('WO-1')
    // This is the state before the try; the mocked getWorkOrder gives the one that is read after
    // it.
    shown.load.set({ work_order_id: 'WO-1', approval_status: 'pending' })
    return useApproval(shown)
  })!
  // Not awaited, because the question it opens is answered further down.
  void actions.withdraw()
  const question = openQuestion.value!
  await question.answer(true)
  expect(Boolean(openQuestion.value)).toBe(stays)
  // The open question is shared by the module, so the one that stayed is put away here.
  await openQuestion.value?.answer(false)
  scope.stop()
})
