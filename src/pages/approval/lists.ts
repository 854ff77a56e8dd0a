/** What waits for the user, what they have decided, and what they asked for themselves. */
import { computed, reactive, ref } from 'vue'
import { recordIdOf } from '@/composables/approvals/approvals'
import { useConfirmed } from '@/composables/reading/confirmed'
import { useLoad } from '@/composables/reading/load'
import { usePagedList, type PagedList } from '@/composables/reading/paged-list'
import { useBus } from '@/platform/bus'
import type { ApprovalRecord } from '@/types'
import { apiRequest, getMyApprovedApprovals, getMySubmissions, getPendingApprovals } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { statusOf } from '@/utils/server/failure'

const calls = {
  pending: getPendingApprovals,
  approved: getMyApprovedApprovals,
  submitted: getMySubmissions,
}
export type Tab = keyof typeof calls
export const tabs = Object.keys(calls) as Tab[]

function useApprovals(
  tab: Tab,
  decided = useConfirmed<ApprovalRecord>(recordIdOf),
): PagedList<ApprovalRecord> {
  return usePagedList<ApprovalRecord>({
    id: (row) => recordIdOf(row) || row.business_id || '',
    kept: () => `approvals ${tab}`,
    async load(page) {
      const upToDate = decided.asking()
      try {
        const read = await calls[tab]({ page, page_size: 20 })
        return { ...read, rows: upToDate(read.rows) }
      } catch (error) {
        // Whoever may not approve has nothing to approve.
        if (page === 1 && statusOf(error) === 403) return { rows: [], total: 0, more: false }
        throw error
      }
    },
    failed(error) {
      writeLog('error', 'pages/approval', `[Approval] ${tab}`, error)
      return translate('common.loadFailed')
    },
  })
}

interface Stats {
  pending_count?: number
  approved_count?: number
}

export function useApprovalLists() {
  const decided = useConfirmed<ApprovalRecord>(recordIdOf)
  const lists = {
    pending: useApprovals('pending', decided),
    approved: useApprovals('approved'),
    submitted: useApprovals('submitted'),
  }
  const stats = useLoad(() => apiRequest<Stats>('/api/v1/approvals/stats'), { gone: () => false })
  const tab = ref<Tab>('pending')
  const current = () => lists[tab.value]
  /** Something was decided since these were read. */
  const outdated = reactive(new Set<Tab>())

  async function open(next: Tab) {
    tab.value = next
    const list = current()
    if (!outdated.has(next) && !list.failed.value) return
    const before = list.rows.value
    await (before.length ? list.renew() : list.load())
    // Without an answer, or when its user has gone on, it is asked again the next time.
    if (list.rows.value !== before && tab.value === next) outdated.delete(next)
  }
  /** What the user sees, unasked; the others when they are opened. */
  function renew() {
    tabs.forEach((one) => one !== tab.value && outdated.add(one))
    void stats.renew()
    return current().renew()
  }
  const all = (how: 'load' | 'refresh') => {
    outdated.clear()
    void stats.renew()
    return Promise.all(tabs.map((one) => lists[one][one === tab.value ? how : 'load']()))
  }

  // What is decided leaves at once, also while another screen lies above.
  useBus('approvals-acted', (ids) => decided.change(lists.pending, ids, null))

  const told = computed((): Partial<Record<Tab, number>> => ({
    pending: stats.value.value?.pending_count,
    approved: stats.value.value?.approved_count,
  }))
  return {
    lists,
    tab,
    open,
    renew,
    load: () => all('load'),
    refresh: () => all('refresh'),
    failed: computed(() => current().failed.value),
    /** Undefined as long as nobody knows. */
    count(one: Tab): number | undefined {
      const { total, rows } = lists[one]
      const counted = Number(told.value[one])
      // It is the newer one when something was decided since the list was read.
      if (Number.isFinite(counted) && outdated.has(one)) return counted
      return total.value || counted || (total.value === undefined ? undefined : rows.value.length)
    },
  }
}
