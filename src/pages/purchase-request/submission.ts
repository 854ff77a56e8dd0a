/** Hands a request in for approval, once, however often the network fails. */
import { submit } from '@/composables/approvals/actions'
import { confirm, isOvertaken } from '@/composables/asking/confirm'
import { mayHandIn } from '@/composables/writing/drafts'
import { failureWords } from '@/composables/writing/failure-words'
import { toast } from '@/platform/messages/toast'
import type { PurchaseRequest } from '@/types'
import { apiRequest, getPurchaseRequest } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { path } from '@/utils/server/address'
import { purchaseWord } from '@/vocabulary/stock'
import { isReturned } from './rules'
import { t } from './texts'

/**
 * A request that is missing or has no status proves nothing, so it counts as not handed in.
 */
const hasLeftHands = (request: PurchaseRequest | null) =>
  Boolean(request?.status) && !['draft', 'returned'].includes(purchaseWord(request!))

/**
 * The second function sends; the third reads the request again to find out whether an earlier
 * sending has arrived. It answers undefined, not false, as long as the request is still a draft or
 * returned.
 */
const send = ({ request_id, title = '' }: PurchaseRequest) =>
  submit(
    { type: 'purchase_request', id: request_id, title },
    async () => {
      await apiRequest(path`/api/v1/purchase-requests/${request_id}/submit`, { method: 'POST' })
      return true
    },
    async () => (hasLeftHands(await getPurchaseRequest(request_id)) ? true : undefined),
  )

export const submitLabel = (request: PurchaseRequest) => t(isReturned(request) ? 'resubmit' : 'submit')

/** As it is once the server has taken it, until it is read again. */
export const submitted = (request: PurchaseRequest): PurchaseRequest => ({
  ...request,
  status: 'pending_approval',
  approval_status: 'pending',
})

/** Asks first. Answers whether it was handed in; after a failure the question stays. */
export async function submitRequest(request: PurchaseRequest, edit: () => unknown): Promise<boolean> {
  // Comes before the question, so that nobody confirms a request that may not be handed in yet;
  // `edit` is passed on for that case.
  if (!(await mayHandIn('purchase_request', request.request_id, edit))) return false
  const isAgain = isReturned(request)
  // Set only after `send` has resolved: a question that is cancelled, or closed after failures,
  // leaves it false.
  let isSent = false
  await confirm({
    title: t(isAgain ? 'resubmit' : 'submitConfirmTitle'),
    about: request.title || request.request_id,
    message: t(isAgain ? 'submitConfirmReturnedContent' : 'submitConfirmContent'),
    ok: translate('common.confirm'),
    busyText: translate('common.submitting'),
    async run() {
      const say = failureWords()
      try {
        await send(request)
        isSent = true
        toast(t('submitSuccess'), { icon: 'success' })
        return true
      } catch (error) {
        toast(say(error, t('submitFailed')))
        // The request is read anew, because its status may have moved on elsewhere since the
        // question was opened; the old `request` object can't show that.
        return isOvertaken(error, async () => hasLeftHands(await getPurchaseRequest(request.request_id)))
      }
    },
  })
  return isSent
}
