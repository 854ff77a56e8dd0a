/** The user's work orders by their days. */
import { computed } from 'vue'
import { useLatest } from '@/composables/reading/latest'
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
import { todayYmd } from '@/utils/text/format'
import { groupInOrder } from '@/utils/text/group-in-order'
import { calendarCount } from '@/vocabulary/order-status'
import { firstDate, writtenDate } from './days'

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

interface Known {
  rows: WorkOrder[]
  /** All orders that were made later than on this day are there; '' when none is missing. */
  after: string
  /** So are all that lie on this day or later, '' when nobody knows: what is still to be done was read whole. */
  from?: string
}

/** What is planned for a day was made up to a month before. */
const month = 31 * 86_400_000
const reaches = ({ after }: Known, date: string) => !after || Date.parse(date) - Date.parse(after) >= month

/** 2,000 orders. */
const mostPages = 10

/** Page by page, the newest first, until they reach the day; without one, all. `goesOn` hears of each page. */
async function readPages(goesOn: (known: Known) => boolean, date: string, status?: string): Promise<Known> {
  const known: Known = { rows: [], after: '' }
  for (let page = 1; page <= mostPages; page++) {
    const { rows, total, more } = await getWorkOrders({ page, page_size: 200, status })
    logOrders(rows, total)
    known.rows.push(...rows)
    known.after = more ? writtenDate(rows.at(-1)!.created_at) : ''
    if (!goesOn(known) || reaches(known, date)) break
  }
  return known
}

/** `first` tells the earliest day in sight. */
export function useOrders(first: () => string) {
  const latest = useLatest()
  async function read(): Promise<Known> {
    const isWanted = latest.start()
    /** Nobody waits for the last page to see today. */
    const showFirst = (known: Known) => {
      if (!isWanted()) return false
      if (known.after && !orders.value.value) orders.set({ ...known, rows: [...known.rows] })
      return true
    }
    const newest = await readPages(showFirst, first())
    // What is still to be done may be older.
    const open = newest.after && isWanted() ? ['pending', 'in-progress'] : []
    const older = await Promise.all(open.map((status) => readPages(isWanted, '', status)))
    const all = [newest, ...older].flatMap(({ rows }) => rows)
    const from = older.every(({ after }) => !after) ? todayYmd() : ''
    return { ...newest, from, rows: [...new Map(all.map((order) => [order.work_order_id, order])).values()] }
  }
  const orders = useLoad(read, {
    kept: () => 'calendar orders',
    failed: (error) => writeLog('error', 'pages/calendar', '[Calendar] orders not loaded:', error),
  })
  const rows = computed(() => orders.value.value?.rows ?? [])
  const days = computed(() => countByDay(rows.value))
  const isWhole = (date: string) => {
    const known = orders.value.value
    return known !== undefined && (reaches(known, date) || Boolean(known.from && date >= known.from))
  }

  return {
    countOn: (date: string): number => days.value.get(date) ?? 0,
    cardsOn: (date: string): FoldedOrder[] => cardsOf(rows.value.filter((order) => dateOf(order) === date)),
    /** Nothing that lies on the day is missing. */
    isWhole,
    stateOn: (date: string) => ({
      refused: !can(right),
      known: isWhole(date) || days.value.has(date),
      /** Some may be missing: there are too many later ones. */
      isTooOld: orders.value.value !== undefined && !orders.loading.value && !isWhole(date),
      failed: orders.failed.value,
      error: orders.error.value,
      older: orders.older.value,
    }),
    failed: orders.failed,
    async load(): Promise<void> {
      if (!requirePermission(right, 'common.noPermission')) return orders.clear()
      const found = await orders.load()
      if (found?.rows.length !== 0) return
      toast(translate(MobileTenant.isValidTenant() ? 'calendar.noOrders' : 'calendar.noOrdersTenant'), told)
    },
    async renew(): Promise<void> {
      if (can(right)) await orders.renew()
    },
  }
}
