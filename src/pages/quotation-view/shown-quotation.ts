/** The quotation that the screen shows, and what is read beside it: each part fills in when it is there. */
import { computed } from 'vue'
import { usePaperApproval } from '@/components/paper-approval/paper-approval'
import { readFindings } from '@/components/quotation/findings'
import type { Quotation } from '@/components/quotation/quotation'
import { useLoad } from '@/composables/reading/load'
import { getQuotation, getWorkOrderAttachments } from '@/utils/api'
import { writeLog } from '@/utils/log'
import { isRefusal, orNull, statusOf } from '@/utils/server/failure'
import { groupItems, withOrders, type PhotoSources } from './groups'

export const log = (what: string, error: unknown) =>
  writeLog('warn', 'pages/quotation-view', `[Quotation] ${what}:`, error)

/** Null: there is no such quotation. */
export const readQuotation = async (id: string): Promise<Quotation | null> =>
  id ? orNull(getQuotation(id)) : null

/** Remembers what each id brought: a later failure takes no photo away. */
function useEach<T>(ask: (id: string) => Promise<T[]>) {
  // Lives as long as the function returned below, so answers outlast a single reading.
  const known = new Map<string, T[]>()
  return async (ids: readonly (string | null | undefined)[]) => {
    // Asks once for each id and skips empty ones: ['WO-1', null, 'WO-1'] becomes ['WO-1'].
    const wanted = [...new Set(ids)].flatMap((id) => id || [])
    await Promise.all(
      wanted.map(async (id) => {
        // Each failure is caught here, so one id that can't be read doesn't lose the answers for
        // the others.
        try {
          known.set(id, await ask(id))
        } catch (error) {
          log(id, error)
          // Who isn't shown a report or an order doesn't see its photos either.
          if (isRefusal(statusOf(error))) known.set(id, [])
        }
      }),
    )
    // An id that failed without an earlier answer gets an empty list and makes isWhole false.
    // After a refusal the empty list counts as known, so isWhole can still be true.
    return {
      found: new Map(wanted.map((id) => [id, known.get(id) ?? []])),
      isWhole: wanted.every((id) => known.has(id)),
    }
  }
}

/**
 * Holds three loads: the quotation, its approval, and the sources of photos, which depend on the
 * items of the first.
 */
export function useShownQuotation(id: string) {
  const quotation = useLoad(() => readQuotation(id), { failed: (error) => log('quotation', error) })
  const approval = usePaperApproval({ type: 'quotation', resource: 'quotations', id })

  const items = () => quotation.value.value?.items ?? []
  const reports = useEach(readFindings)
  const orders = useEach(getWorkOrderAttachments)
  // In two steps, because the orders of older items are only found through the findings of their
  // reports.
  const sources = useLoad(async (): Promise<PhotoSources> => {
    const reported = await reports(items().map((item) => item.source_report_id))
    const findings = [...reported.found.values()].flat()
    const filed = await orders(withOrders(items(), findings).map((item) => item.source_work_order_id))
    return { findings, files: filed.found, isWhole: reported.isWhole && filed.isWhole }
  })

  // The approval needs nothing but the id and runs alongside. The sources start only once the
  // quotation's load has reported success, as they take their ids from its items. Neither is
  // awaited, so the promise settles with the quotation.
  async function read(how: 'load' | 'renew'): Promise<void> {
    if (id) void approval[how]()
    if (await quotation[how]()) void sources[how]()
  }
  return {
    id,
    quotation,
    approval,
    sources,
    groups: computed(() => groupItems(items(), sources.value.value)),
    failed: computed(
      () => quotation.failed.value || approval.failed.value || sources.value.value?.isWhole === false,
    ),
    load: () => read('load'),
    renew: () => read('renew'),
    /** Its photos stay known. */
    clear: () => [quotation, approval.state, approval.history].forEach((one) => one.clear()),
  }
}
export type ShownQuotation = ReturnType<typeof useShownQuotation>
