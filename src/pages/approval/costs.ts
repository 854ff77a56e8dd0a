/** What requests would cost: their list doesn't say it, and nobody should approve without. */
import { watch } from 'vue'
import { recordIdOf } from '@/composables/approvals/approvals'
import { known } from '@/composables/reading/known'
import type { Load } from '@/composables/reading/load'
import type { ApprovalRecord } from '@/types'
import { getPurchaseRequest, getQuotation } from '@/utils/api'
import { RequestError } from '@/utils/server/request-error'
import { money } from '@/utils/text/format'

const priced: Partial<Record<string, (id: string) => Promise<{ total_amount?: unknown } | null>>> = {
  purchase_request: getPurchaseRequest,
  quotation: getQuotation,
}
const fiveMinutes = 300_000

/** Undefined for what has no price. */
export function costOf({ business_type = '', business_id }: ApprovalRecord): Load<string> | undefined {
  const ask = priced[business_type]
  if (!ask || !business_id) return undefined
  return known(`cost ${business_type} ${business_id}`, async () => {
    const found = await ask(business_id)
    if (!found) throw new RequestError('')
    return money(found.total_amount)
  })
}

/** Asks with the list. What comes back to it may cost something else by now: its old price goes. */
export function readCosts(rows: () => readonly ApprovalRecord[]) {
  let listed: Set<string> | undefined
  watch(rows, (shown) => {
    for (const row of shown) {
      const cost = costOf(row)
      const isNew = !listed?.has(recordIdOf(row))
      if (listed && isNew) cost?.set('')
      void cost?.read(isNew || cost.failed.value ? 0 : fiveMinutes)
    }
    listed = new Set(shown.map(recordIdOf))
  })
}
