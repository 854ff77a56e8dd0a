/** One request with its approval and its receipts: each shows as soon as it is there. */
import { useLoad } from '@/composables/reading/load'
import { noReceipts } from '@/components/purchase-request/purchase'
import { getApprovalHistory, getPurchaseRequest, getPurchaseRequestReceipts } from '@/utils/api'
import { orNull } from '@/utils/server/failure'
import { RequestError } from '@/utils/server/request-error'

export function useRequest(id: () => string) {
  const request = useLoad(
    async () => {
      const found = await getPurchaseRequest(id())
      // An empty reply is no answer.
      if (!found) throw new RequestError('')
      return found
    },
    { about: id },
  )
  // A draft may have neither.
  const receipts = useLoad(async () => (await orNull(getPurchaseRequestReceipts(id()))) ?? noReceipts, {
    about: id,
  })
  const steps = useLoad(async () => (await orNull(getApprovalHistory('purchase_request', id()))) ?? [], {
    about: id,
  })
  const all = [request, receipts, steps]
  return {
    request,
    receipts,
    steps,
    load: () => Promise.all(all.map((one) => one.load())),
    /** Whoever wants to act on the request doesn't wait for what stands beside it. */
    renew: () => all.map((one) => one.renew())[0],
    clear: () => all.forEach((one) => one.clear()),
  }
}
export type ShownRequest = ReturnType<typeof useRequest>
