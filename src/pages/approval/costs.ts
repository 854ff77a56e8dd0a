/** What requests would cost: their lists don't say it, and nobody should approve without. */
import { reactive, watch } from 'vue'
import { recordIdOf } from '@/composables/approvals/approvals'
import type { ApprovalRecord } from '@/types'
import { getPurchaseRequest, getQuotation } from '@/utils/api'
import { money } from '@/utils/text/format'
import { firstOf, readRecord } from '@/utils/server/replies'

const priced: Record<string, (id: string) => Promise<unknown>> = {
  purchase_request: getPurchaseRequest,
  quotation: getQuotation,
}
const atOnce = 4

/** 'unknown' when nobody could tell. */
export type Cost = 'asked' | 'unknown' | { amount: string }

export function useCosts(rows: () => readonly ApprovalRecord[]) {
  const costs = reactive(new Map<string, Cost>())
  const waiting: ApprovalRecord[] = []
  let running = 0

  async function ask(row: ApprovalRecord) {
    running++
    const found = await priced[row.business_type!]!(row.business_id!).catch(() => null)
    running--
    const id = recordIdOf(row)
    const amount = firstOf(readRecord(found), ['total_amount'], 'present')
    // The request may be off the list by now.
    if (costs.has(id)) costs.set(id, found ? { amount: money(amount) } : 'unknown')
    next()
  }
  function next() {
    while (running < atOnce && waiting.length) void ask(waiting.shift()!)
  }

  watch(
    rows,
    (shown) => {
      const ids = new Set(shown.map(recordIdOf))
      // One that comes back was changed meanwhile.
      for (const id of costs.keys()) if (!ids.has(id)) costs.delete(id)
      for (const row of shown) {
        const id = recordIdOf(row)
        const isPriced = row.business_id && Object.hasOwn(priced, row.business_type ?? '')
        // What nobody could tell is asked again whenever the list was read.
        if (!isPriced || (costs.has(id) && costs.get(id) !== 'unknown')) continue
        costs.set(id, 'asked')
        waiting.push(row)
      }
      next()
    },
    { immediate: true },
  )
  /** Undefined for what has no price. */
  return (row: ApprovalRecord): Cost | undefined => costs.get(recordIdOf(row))
}
