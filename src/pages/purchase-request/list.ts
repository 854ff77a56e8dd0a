/** The requests by state, and how many of them wait for goods. */
import { computed, ref } from 'vue'
import { useLoad } from '@/composables/reading/load'
import { usePagedList } from '@/composables/reading/paged-list'
import type { PurchaseRequest } from '@/types'
import { getPurchaseRequests } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { firstOf } from '@/utils/server/replies'
import { t } from './texts'

/**
 * Filters both the first tab and the count on it, so that the number and the rows below it speak
 * of the same states.
 */
const waitsForGoods = 'approved,ordered,partially_received'

/** Each tab with the states that it shows. */
const tabs = {
  pending_receipt: ['pendingReceiptTab', waitsForGoods],
  all: ['tabAll', ''],
  draft: ['tabDraft', 'draft'],
  pending_approval: ['tabPendingApproval', 'pending_approval'],
  completed: ['tabCompleted', 'received,completed'],
} as const
type Tab = keyof typeof tabs

export function useRequests() {
  const tab = ref<Tab>('pending_receipt')

  const list = usePagedList<PurchaseRequest>({
    id: (request) => request.request_id,
    about: () => tab.value,
    kept: () => `purchase requests ${tab.value}`,
    load: (page) => getPurchaseRequests({ page, page_size: 20, status: tabs[tab.value][1] }),
    failed: () => translate('common.loadFailed'),
  })

  const waiting = useLoad(async () => {
    // Only the total is wanted, so one row is enough. Where the total is 0 or absent, the rows
    // that came are counted instead.
    const { rows, total } = await getPurchaseRequests({ page: 1, page_size: 1, status: waitsForGoods })
    return total || rows.length
  })

  /** None is no news. */
  const waitingCount = () =>
    waiting.value.value || (waiting.value.value === undefined && !waiting.failed.value ? null : undefined)

  return {
    tab,
    list,
    tabs: computed(() =>
      (Object.keys(tabs) as Tab[]).map((value) => ({
        value,
        label: t(tabs[value][0]),
        count: value === 'pending_receipt' ? waitingCount() : undefined,
      })),
    ),
    show(next: Tab) {
      // The tab has to change before the load: `about`, `kept` and the status filter all read
      // `tab.value` when they are called.
      tab.value = next
      void list.load()
    },
    load: () => Promise.all([list.load(), waiting.renew()]),
    refresh: () => Promise.all([list.refresh(), waiting.renew()]),
    renew: () => Promise.all([list.renew(), waiting.renew()]),
  }
}

export function itemCount(request: PurchaseRequest): number {
  // A list counts even when it is empty: `[]` gives 0, whatever the count fields say.
  if (Array.isArray(request.items)) return request.items.length
  return Number(firstOf(request, ['item_count', 'items_count', 'total_items'], 'filled')) || 0
}

/** How much has come, in percent. */
export function receivedPercent({ received_quantity, total_quantity }: PurchaseRequest): number {
  // 5 of 8 is 62.5 and shows as 63; 12 of 10 is 120 and is cut to 100. A total of 0 or a missing
  // one gives Infinity or NaN, which the next line turns into 0.
  const percent = Math.round((Number(received_quantity) / Number(total_quantity)) * 100)
  return Number.isFinite(percent) ? Math.min(100, Math.max(0, percent)) : 0
}
