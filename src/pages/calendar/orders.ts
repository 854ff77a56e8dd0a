/** The user's work orders by their days. */
import { computed } from 'vue'
import { useLoad } from '@/composables/reading/load'
import { toast } from '@/platform/messages/toast'
import { foldGroups, type FoldedOrder } from '@/records/fold-groups'
import type { WorkOrder } from '@/types'
import { getWorkOrders } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileTenant } from '@/utils/mobile-tenant'
import { can, requirePermission } from '@/utils/permissions'
import { storedToken } from '@/utils/session/session-headers'
import { groupInOrder } from '@/utils/text/group-in-order'
import { calendarCount } from '@/vocabulary/order-status'
import { firstDate } from './days'

const right = 'mobile:workorder:view'
const dateFields = [
  'plan_date',
  'scheduled_start',
  'scheduled_date',
  'scheduledStart',
  'scheduledDate',
  'created_at',
  'createdAt',
]

/** '' for an order that lies on no day. */
export const dateOf = (order: WorkOrder): string => firstDate(dateFields.map((field) => order[field]))

/** A group counts once on each day on which one of its orders lies. */
export function countByDay(orders: readonly WorkOrder[]): Map<string, number> {
  return new Map(groupInOrder(orders, dateOf).map(({ key, rows }) => [key, cardsOf(rows).length]))
}

const cardsOf = (orders: readonly WorkOrder[]): FoldedOrder[] =>
  foldGroups(orders, { status: calendarCount.read })

const told = { duration: 2500 }

/** An empty calendar may come from the tenant, the rights or the dates: support asks for this line. */
function logOrders(orders: readonly WorkOrder[], total?: number): void {
  const { tenantId, tenantName } = MobileTenant.getTenantInfo()
  const first = orders
    .slice(0, 3)
    .map(({ work_order_id, title, equipment_name, tenant_id }) => [
      work_order_id,
      title,
      equipment_name,
      tenant_id,
    ])
  writeLog('log', 'pages/calendar', '[Calendar] orders:', orders.length, {
    tenant: [tenantId, tenantName],
    hasToken: Boolean(storedToken()),
    total,
    first,
    dates: dateFields.map((field) => [field, orders[0]?.[field]]),
    days: Object.fromEntries(countByDay(orders)),
  })
}

export function useOrders() {
  const orders = useLoad(
    async () => {
      const { rows, total } = await getWorkOrders({ page: 1, page_size: 200 })
      logOrders(rows, total)
      return rows
    },
    {
      kept: () => 'calendar',
      failed: (error) => writeLog('error', 'pages/calendar', '[Calendar] orders not loaded:', error),
    },
  )
  const rows = computed(() => orders.value.value ?? [])
  const days = computed(() => countByDay(rows.value))

  return {
    countOn: (date: string): number => days.value.get(date) ?? 0,
    cardsOn: (date: string): FoldedOrder[] => cardsOf(rows.value.filter((order) => dateOf(order) === date)),
    stateOn: () => ({
      refused: !can(right),
      known: orders.value.value !== undefined,
      failed: orders.failed.value,
      error: orders.error.value,
      older: orders.older.value,
    }),
    failed: orders.failed,
    async load(): Promise<void> {
      if (!requirePermission(right, 'common.noPermission')) return orders.clear()
      const found = await orders.load()
      if (found?.length !== 0) return
      toast(translate(MobileTenant.isValidTenant() ? 'calendar.noOrders' : 'calendar.noOrdersTenant'), told)
    },
    async renew(): Promise<void> {
      if (can(right)) await orders.renew()
    },
  }
}
