/** How many dispatches from other tenants wait for an answer. */
import { readonly, ref } from 'vue'
import { useLatest } from '@/composables/reading/latest'
import { useBus } from '@/platform/bus'
import { getPendingCrossTenantDispatches } from '@/utils/api'
import { writeLog } from '@/utils/log'

interface Dispatch {
  is_hierarchy?: boolean
  status_summary?: { pending?: number }
  dispatch_status?: string
}

/** A grouped dispatch counts as many as it holds. */
export const countWaiting = (dispatches: readonly Dispatch[]): number =>
  dispatches.reduce(
    (sum, { is_hierarchy, status_summary, dispatch_status }) =>
      sum + (is_hierarchy ? Number(status_summary?.pending) || 0 : Number(dispatch_status === 'pending')),
    0,
  )

export function useDispatchCount() {
  const count = ref(0)
  const latest = useLatest()
  // Those of another tenant would stand as this one's where nobody can be asked.
  useBus('tenant-changed', () => (count.value = 0))
  return {
    count: readonly(count),
    async load(): Promise<void> {
      const isCurrent = latest.start()
      try {
        const dispatches = await getPendingCrossTenantDispatches<Dispatch>()
        if (isCurrent()) count.value = countWaiting(dispatches)
      } catch (error) {
        writeLog('warn', 'pages/index', '[Home] 加载派单计数失败:', error)
      }
    },
  }
}
