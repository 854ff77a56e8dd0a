/** How many orders the user has, waits for and has done. */
import { shallowRef } from 'vue'
import { useLatest } from '@/composables/reading/latest'
import { useBus } from '@/platform/bus'
import * as store from '@/platform/storage/store'
import type { Stored, WorkOrder } from '@/types'
import {
  canonicalWorkOrderStatus,
  getWorkbenchOverview,
  getWorkOrders,
  type WorkbenchOverview,
} from '@/utils/api'
import { writeLog } from '@/utils/log'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner } from '@/utils/session/owner'

export type UserWorkStats = Omit<Stored['user_work_stats'], 'user_id' | 'tenant_id'>

const log = (text: string, error: unknown) =>
  writeLog('warn', 'pages/profile/profile', `[Profile] ${text}`, error)

const none: UserWorkStats = { total: 0, pending: 0, completed: 0 }
const counted = 60

/** The first that is a number, as the server's null is: 0. */
const figure = (...values: unknown[]): number =>
  values.map((value) => (value === undefined ? NaN : Number(value))).find(Number.isFinite) ?? 0

export function buildWorkbenchUserStats(overview: WorkbenchOverview | null, otherwise = none): UserWorkStats {
  const { stats, pending_work_orders: pending } = overview ?? {}
  return {
    total: figure(stats?.total_assigned, otherwise.total),
    pending: figure(pending?.total, stats?.total_pending, otherwise.pending),
    completed: figure(stats?.total_completed, otherwise.completed),
  }
}

export function buildUserStats(orders: readonly WorkOrder[]): UserWorkStats {
  const statuses = orders.map(({ status }) => canonicalWorkOrderStatus(status))
  const count = (...wanted: string[]) => statuses.filter((status) => wanted.includes(status)).length
  return { total: orders.length, pending: count('pending', 'in-progress'), completed: count('completed') }
}

async function askServer(): Promise<UserWorkStats> {
  const overview = await getWorkbenchOverview()
  const told = buildWorkbenchUserStats(overview)
  if (Object.values(told).some((number) => number > 0)) return told
  const { rows } = await getWorkOrders({ page: 1, page_size: counted })
  return buildWorkbenchUserStats(overview, buildUserStats(rows))
}

/** What this device still knows of the user, undefined when it knows nothing. */
async function recall(): Promise<UserWorkStats | undefined> {
  const kept = store.get('user_work_stats')
  const { userId, tenantId } = currentOwner()
  // On a shared phone they may be somebody else's, or those of another company.
  const isOther = (kept?.user_id ?? userId) !== userId || (kept?.tenant_id ?? tenantId) !== tenantId
  if (kept && !isOther) return kept
  // Only those that were inspected with this device.
  const orders = await OfflineStorage.getCachedWorkOrders()
  return orders.length ? buildUserStats(orders.slice(0, counted)) : undefined
}

export function useWorkStats() {
  /** Undefined as long as nobody could tell. */
  const userStats = shallowRef<UserWorkStats>()
  const latest = useLatest()
  // Those of another company would stand as this one's where nobody can be asked.
  useBus('tenant-changed', () => (userStats.value = undefined))
  async function loadUserStats(): Promise<void> {
    const isCurrent = latest.start()
    try {
      const fresh = await askServer()
      if (!isCurrent()) return
      userStats.value = fresh
      const { userId, tenantId } = currentOwner()
      store.set('user_work_stats', { ...fresh, user_id: userId || undefined, tenant_id: tenantId })
    } catch (error) {
      log('加载用户统计失败，尝试使用缓存:', error)
      if (userStats.value) return
      const kept = await recall().catch((failed: unknown) => log('读取用户统计缓存失败:', failed))
      if (kept && isCurrent()) userStats.value = kept
    }
  }
  return { userStats, loadUserStats }
}
