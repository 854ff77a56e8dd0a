/** What the order cost: the server's sums, and the lines that people add. */
import { computed } from 'vue'
import { useCostForm, useCostOptions, withLine } from '@/components/cost-form/cost'
import { useLoad } from '@/composables/reading/load'
import { path } from '@/utils/server/address'
import { apiRequest, getWorkOrderCostItems } from '@/utils/api'
import { noneWhenForbidden } from './order'

/**
 * Each name is also the start of a key in the server's reply: labor is read from labor_cost. The
 * figures keep this order.
 */
export const sums = ['material', 'labor', 'outsource', 'other', 'total'] as const

export function useCosts(orderId: string) {
  const options = useCostOptions()

  // A 403 gives null and then an empty list, so the lines count as read; other errors go on to
  // useLoad as failures.
  const lines = useLoad(async () => (await getWorkOrderCostItems(orderId).catch(noneWhenForbidden)) ?? [], {
    kept: () => orderId && `costs of ${orderId}`,
  })
  const summary = useLoad(
    () =>
      apiRequest<Record<string, unknown> | null>(path`/api/v1/cost/work-orders/${orderId}/summary`).catch(
        noneWhenForbidden,
      ),
    { kept: () => orderId && `cost sums of ${orderId}` },
  )
  const load = async () => void (await Promise.all([lines.load(), summary.load()]))
  const renew = async () => void (await Promise.all([lines.renew(), summary.renew()]))

  const form = useCostForm(
    () => orderId,
    (line) => {
      // Before the lines have been read there is nothing to add to: a list of this one line would
      // pass for the whole.
      if (lines.value.value) lines.set(withLine(lines.value.value, line))
    },
  )

  // One failed reading is enough for failed. An amount of '12.50' becomes 12.5, and one that is
  // missing or no number becomes 0.
  return {
    form,
    options,
    lines,
    failed: computed(() => lines.failed.value || summary.failed.value),
    figures: computed(() =>
      sums.map((name) => ({ name, amount: Number(summary.value.value?.[`${name}_cost`]) || 0 })),
    ),
    load,
    renew,
  }
}
