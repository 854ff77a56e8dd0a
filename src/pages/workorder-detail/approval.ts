/** What the submitter of an order can do about its approval. */
import { ref } from 'vue'
import { resolveRecordId, submitAgain } from '@/composables/approvals/approvals'
import { useBusy } from '@/composables/screen/busy'
import { confirm } from '@/composables/asking/confirm'
import { useSureWrite } from '@/composables/writing/sure-write'
import * as pages from '@/platform/pages'
import { toast } from '@/platform/toast'
import { cancelApproval, getWorkOrder } from '@/utils/api'
import { failureText } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { detailApproval } from '@/vocabulary/approval-status'
import type { ShownOrder } from './order'

export function useApproval(shown: ShownOrder) {
  const { busy, run } = useBusy()
  const write = useSureWrite<boolean>()
  /** Typed for a resubmission; it survives closing the question. */
  const comment = ref('')

  async function open(): Promise<void> {
    const id = await resolveRecordId(shown.order.value).catch((error: unknown) => {
      writeLog('warn', 'pages/workorder-detail', '[Approval] not found:', error)
      return ''
    })
    if (id) await pages.push('approval-detail', { id })
    else toast(t('approval.notFound'))
  }

  /** Acts on the record, tells how it ended, and shows what the server has confirmed. */
  async function act(work: () => Promise<boolean>, done: string, failed: string, status: string) {
    const arrived = async () =>
      detailApproval.read((await getWorkOrder(shown.id))?.approval_status) === status || undefined
    try {
      if (!(await write(status, work, arrived))) {
        toast(t('approval.notFound'))
        return false
      }
    } catch (error) {
      writeLog('error', 'pages/workorder-detail', '[Approval]', failed, error)
      toast(failureText(error, { server: true, fallback: t(failed) })!, { duration: 3000 })
      void shown.renew()
      return false
    }
    toast(t(done), { icon: 'success' })
    comment.value = ''
    shown.confirm({ approval_status: status })
    void shown.renew()
    return true
  }

  async function withdrawRecord(): Promise<boolean> {
    const id = await resolveRecordId(shown.order.value)
    if (id) await cancelApproval(id)
    return id !== ''
  }

  async function resubmitRecord(note: string): Promise<boolean> {
    const order = shown.order.value!
    const returned = shown.approval.value === 'returned_to_submitter'
    const recordId = returned ? await resolveRecordId(order) : ''
    if (returned && !recordId) return false
    await submitAgain({
      recordId,
      returned,
      note,
      business: {
        type: String(order.approval_business_type || order.business_type || 'work_order_create'),
        id: shown.id,
        title: order.title || order.equipment_name || shown.id,
      },
    })
    return true
  }

  return {
    busy,
    open: () => run(open),
    withdraw: () =>
      shown.isGroupApproval.value
        ? run(open)
        : run(() =>
            confirm({
              title: t('workorderDetail.cancelApprovalModal.title'),
              message: t('workorderDetail.cancelApprovalModal.content'),
              busyText: t('common.submitting'),
              leavable: true,
              run: () => act(withdrawRecord, 'approval.cancelSuccess', 'approval.cancelFailed', 'cancelled'),
            }),
          ),
    resubmit() {
      const modal = (key: string) => t(`workorderDetail.resubmitApprovalModal.${key}`)
      const returned = shown.approval.value === 'returned_to_submitter'
      return run(() =>
        confirm({
          title: modal('title'),
          message: modal(returned ? 'returnedContent' : 'content'),
          ok: modal('confirm'),
          busyText: t('common.submitting'),
          leavable: true,
          input: returned ? { placeholder: modal('commentPlaceholder'), max: 200, text: comment } : undefined,
          run: (note) =>
            act(() => resubmitRecord(note), 'approval.resubmitSuccess', 'approval.resubmitFailed', 'pending'),
        }),
      )
    },
  }
}
export type Approval = ReturnType<typeof useApproval>
