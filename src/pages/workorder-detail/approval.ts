/** What the submitter of an order can do about its approval. */
import { ref } from 'vue'
import { approvalBehind, resubmit, submitAnew, withdraw } from '@/composables/approvals/actions'
import { openApproval } from '@/composables/approvals/approvals'
import { useBusy } from '@/composables/screen/busy'
import { confirm, isOvertaken } from '@/composables/asking/confirm'
import { failureWords } from '@/composables/writing/failure-words'
import { toast } from '@/platform/messages/toast'
import { statusOf } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import type { ShownOrder } from './order'

/**
 * Withdrawing and resubmitting take the same way: a question is asked, its answer runs act, and
 * the boolean from act tells the question whether it is settled. The actions share one busy state
 * through run. What the server has confirmed is written back into the shown order.
 */
export function useApproval(shown: ShownOrder) {
  const { busy, run } = useBusy()
  /** Typed for a resubmission; it survives closing the question. */
  const comment = ref('')

  // Needs a loaded order: the exclamation mark quiets the type checker and checks nothing at run
  // time.
  const behind = () => approvalBehind(shown.order.value!)

  async function open(): Promise<void> {
    try {
      if (!(await openApproval(shown.order.value))) toast(t('approval.notFound'))
    } catch (error) {
      writeLog('warn', 'pages/workorder-detail', '[Approval] not found:', error)
      // A 404 means that there is no such approval; after another failure it is merely unknown,
      // and the words say so.
      const isGone = statusOf(error) === 404
      toast(isGone ? t('approval.notFound') : t('orderDrawer.approvalLookupFailed'))
    }
  }

  /** Acts on the record, tells how it ended, and shows what the server has confirmed. */
  async function act(work: () => Promise<boolean>, done: string, failed: string, status: string) {
    // Remembered before the work starts, to be compared with the approval as it is read after a
    // failure.
    const before = shown.approval.value
    const say = failureWords()
    try {
      if (!(await work())) {
        toast(t('approval.notFound'))
        return false
      }
    } catch (error) {
      writeLog('error', 'pages/workorder-detail', '[Approval]', failed, error)
      toast(say(error, t(failed)), { duration: 3000 })
      // The reading starts at once and is awaited when isOvertaken asks. With pending before and
      // approved after a 409, somebody else was faster and the question closes; with pending again
      // it stays for another try.
      const reading = shown.renew()
      return isOvertaken(error, async () => {
        await reading
        return shown.approval.value !== before
      })
    }
    toast(t(done), { icon: 'success' })
    // Emptied after success alone, so a failed try keeps what was typed.
    comment.value = ''
    shown.confirm({ approval_status: status })
    return true
  }

  // A missing record gives false and not an error, which act tells as not found.
  async function withdrawRecord(): Promise<boolean> {
    const approval = await behind()
    return approval !== null && withdraw(approval)
  }

  // A returned approval goes on in its own record and takes the note along. In any other state a
  // new one is submitted, without the note. Its type is the first that isn't empty: with
  // approval_business_type '' and no business_type it becomes work_order_create.
  async function resubmitRecord(note: string): Promise<boolean> {
    if (shown.approval.value === 'returned_to_submitter') {
      const approval = await behind()
      return approval !== null && resubmit(approval, note)
    }
    const order = shown.order.value!
    return submitAnew({
      type: String(order.approval_business_type || order.business_type || 'work_order_create'),
      id: shown.id,
      title: order.title || order.equipment_name || shown.id,
    })
  }

  return {
    busy,
    open: () => run(open),
    // The approval of a group isn't withdrawn from a single order, so it is opened instead.
    withdraw: () =>
      shown.isGroupApproval.value
        ? run(open)
        : run(() =>
            confirm({
              title: t('workorderDetail.cancelApprovalModal.title'),
              message: t('workorderDetail.cancelApprovalModal.content'),
              busyText: t('common.submitting'),
              leaveAtOnce: true,
              run: () => act(withdrawRecord, 'approval.cancelSuccess', 'approval.cancelFailed', 'cancelled'),
            }),
          ),
    resubmit() {
      const modal = (key: string) => t(`workorderDetail.resubmitApprovalModal.${key}`)
      // Decides on the wording and on whether a comment is asked for, since the note is passed on
      // for a returned approval alone.
      const returned = shown.approval.value === 'returned_to_submitter'
      return run(() =>
        confirm({
          title: modal('title'),
          message: modal(returned ? 'returnedContent' : 'content'),
          ok: modal('confirm'),
          busyText: t('common.submitting'),
          leaveAtOnce: true,
          input: returned ? { placeholder: modal('commentPlaceholder'), max: 200, text: comment } : undefined,
          run: (note) =>
            act(() => resubmitRecord(note), 'approval.resubmitSuccess', 'approval.resubmitFailed', 'pending'),
        }),
      )
    },
  }
}
export type Approval = ReturnType<typeof useApproval>
