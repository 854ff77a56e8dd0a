/** What the buttons of an order drawer do about the approval of the record that it shows. */
import type { Ref } from 'vue'
import { resolveRecordId, resubmit, withdraw } from '@/composables/approvals/approvals'
import { useBusy } from '@/composables/screen/busy'
import { loading } from '@/platform/loading'
import * as pages from '@/platform/pages'
import { toast } from '@/platform/toast'
import type { OrderRecord } from '@/records/orders'
import { failureText } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'

export interface ApprovalTexts {
  notFound: string
  noRecord: string
  lookupFailed: string
  withdrawn: string
  withdrawFailed: string
  resubmitted: string
  resubmitFailed: string
}
const usualTexts = (): ApprovalTexts => {
  const t = (key: string) => translate(`orderDrawer.${key}`)
  return {
    notFound: t('approvalNotFound'),
    noRecord: t('noApprovalRecord'),
    lookupFailed: t('approvalLookupFailed'),
    withdrawn: t('approvalWithdrawn'),
    withdrawFailed: t('withdrawFailed'),
    resubmitted: t('resubmitted'),
    resubmitFailed: t('resubmitFailed'),
  }
}

/** `settled` hears of a record that was withdrawn or submitted again; another one may be shown by then. */
export function useDrawerApproval(
  record: Readonly<Ref<OrderRecord | null>>,
  settled: (of: OrderRecord) => void,
  texts = usualTexts,
) {
  const { run } = useBusy()

  /** A failure is told and leaves the drawer as it is. */
  const approve = (failed: keyof ApprovalTexts, act: (shown: OrderRecord) => Promise<unknown>) =>
    run(async () => {
      const shown = record.value
      if (!shown) return
      const end = loading(translate('common.loading'))
      try {
        await act(shown)
      } catch (error) {
        writeLog('warn', 'composables/overlay-host', `[Overlay] ${failed}:`, error)
        toast(failureText(error, { server: true, fallback: texts()[failed] })!)
      } finally {
        end()
      }
    })

  const settle = (
    act: (shown: OrderRecord) => Promise<boolean>,
    done: keyof ApprovalTexts,
    failed: keyof ApprovalTexts,
  ) =>
    approve(failed, async (shown) => {
      if (!(await act(shown))) {
        toast(texts().noRecord)
        return
      }
      toast(texts()[done], { icon: 'success' })
      settled(shown)
    })

  return {
    viewApproval: () =>
      approve('lookupFailed', async (shown) => {
        const id = await resolveRecordId(shown)
        if (id) await pages.push('approval-detail', { id })
        else toast(texts().notFound)
      }),
    withdrawApproval: () => settle(withdraw, 'withdrawn', 'withdrawFailed'),
    resubmitApproval: () => settle(resubmit, 'resubmitted', 'resubmitFailed'),
  }
}
