/** What the buttons of an order drawer do about the approval of the record that it shows. */
import { watch, type Ref } from 'vue'
import {
  approvalBehind,
  businessOf,
  resubmit,
  submitAnew,
  withdraw,
  type Approval,
} from '@/composables/approvals/actions'
import { openApproval } from '@/composables/approvals/approvals'
import { useBusy } from '@/composables/screen/busy'
import { loading } from '@/platform/messages/loading'
import { toast } from '@/platform/messages/toast'
import { approvalStateOf, isGroup, type OrderRecord } from '@/records/orders'
import { failureText } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'

/**
 * The keys also serve as arguments: each action names its success and failure text by key.
 */
export interface ApprovalTexts {
  notFound: string
  noRecord: string
  lookupFailed: string
  withdrawn: string
  withdrawFailed: string
  resubmitted: string
  resubmitFailed: string
}
/**
 * Called for each message, so the translation is looked up when the toast is shown.
 */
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

/** False when there is no approval. */
const toApproval = (act: (approval: Approval) => Promise<unknown>) => async (shown: OrderRecord) => {
  const approval = await approvalBehind(shown)
  if (approval) await act(approval)
  return approval !== null
}
const withdrawRecord = toApproval(withdraw)
const resubmitRecord = toApproval((approval) => resubmit(approval))
/** A withdrawn group is handed in as a group. */
const handInAgain = (shown: OrderRecord): Promise<boolean> =>
  isGroup(shown) && approvalStateOf(shown).status === 'cancelled'
    ? submitAnew(businessOf(shown))
    : resubmitRecord(shown)

/** `settled` hears of a record that was withdrawn or submitted again; another one may be shown by then. */
export function useDrawerApproval(
  record: Readonly<Ref<OrderRecord | null>>,
  settled: (of: OrderRecord) => void,
  texts = usualTexts,
) {
  const { run, whenFree } = useBusy()
  let leave = () => {}
  // Sync, so that `leave` runs in the same step in which the record becomes null. A change
  // straight to another record doesn't call it.
  watch(record, (shown) => !shown && leave(), { flush: 'sync' })

  /** A failure is told and leaves the drawer as it is. */
  const approve = (failed: keyof ApprovalTexts, act: (shown: OrderRecord) => Promise<unknown>) =>
    run(async () => {
      // Read once: the drawer may close or show another record during the awaits, and `act` and
      // `settled` must still mean this one.
      const shown = record.value
      if (!shown) return
      const end = loading(translate('common.loading'))
      try {
        await act(shown)
      } catch (error) {
        writeLog('warn', 'composables/overlay-host', `[Overlay] ${failed}:`, error)
        toast(failureText(error, texts()[failed]))
      } finally {
        // Also after a failure, or the loading notice would stay.
        end()
      }
    })

  // There are two ways to fail. `act` resolves with false when there is no approval, which is told
  // here without calling `settled`; an error passes through to `approve`, which logs and tells it.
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
    viewApproval: whenFree(() =>
      approve('lookupFailed', async (shown) => {
        // The executor runs at once, so `leave` belongs to this promise before `openApproval`
        // starts. It resolves with null when the drawer closes, and calling it again later does
        // nothing.
        const left = new Promise<null>((resolve) => (leave = () => resolve(null)))
        if (!(await openApproval(shown, left))) toast(texts().notFound)
      }),
    ),
    withdrawApproval: whenFree(() => settle(withdrawRecord, 'withdrawn', 'withdrawFailed')),
    resubmitApproval: whenFree(() => settle(handInAgain, 'resubmitted', 'resubmitFailed')),
  }
}
