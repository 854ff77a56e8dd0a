/** Work on several records in a row, above all on the orders of a group. */
import { loading } from '@/platform/messages/loading'
import { patience } from '@/platform/patience'
import { push } from '@/platform/screens/pages'
import type { WorkOrder } from '@/types'
import { getGroupWorkOrders, updateWorkOrderStatus } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { within } from '@/utils/within'
import { isWaitingChild } from '@/vocabulary/order-status'

interface EachOptions<T> {
  stopOnError?: boolean
  onFailed?(item: T, error: unknown): void
}

/** Calls one after another, never side by side. With `stopOnError` the items after a failure are in neither list. */
export async function runEach<T>(
  items: readonly T[],
  call: (item: T) => Promise<unknown>,
  { stopOnError = false, onFailed }: EachOptions<T> = {},
): Promise<{ done: T[]; failed: T[] }> {
  const done: T[] = []
  const failed: T[] = []
  for (const item of items) {
    try {
      await call(item)
      done.push(item)
    } catch (error) {
      failed.push(item)
      onFailed?.(item, error)
      if (stopOnError) break
    }
  }
  return { done, failed }
}

interface BatchInspection {
  groupId: string
  orders: readonly WorkOrder[]
  /** The group may have more orders than these: the inspection finds them out. */
  isPart?: boolean
  groupName?: string
  /** Orders to put in progress first; by default those that are pending. */
  isWaiting?(status: unknown): boolean
  /** Starts them side by side and passes over failures; else the first failure ends the starting. */
  atOnce?: boolean
  from?: string
  /** The order to begin with. */
  focus?: string
}

const start = (order: WorkOrder) => updateWorkOrderStatus(order.work_order_id, 'in-progress')
const notStarted = (id: string, error: unknown) =>
  writeLog('warn', 'composables/writing/batch', '[Inspection] not started:', id, error)

/** Starts the waiting orders of a group and opens its inspection, whatever failed. */
export async function openBatchInspection(inspection: BatchInspection): Promise<void> {
  const {
    groupId,
    orders,
    isPart,
    groupName,
    isWaiting = isWaitingChild,
    atOnce = false,
    from,
    focus,
  } = inspection
  const ids = orders.map((order) => order.work_order_id)
  async function startWaiting(): Promise<void> {
    // As they are now: none that a colleague has finished is put back in progress.
    const now = await getGroupWorkOrders(groupId)
    const waiting = now.filter((order) => ids.includes(order.work_order_id) && isWaiting(order.status))
    const log = (order: WorkOrder, error: unknown) => notStarted(order.work_order_id, error)
    if (atOnce) await Promise.all(waiting.map((order) => start(order).catch((error) => log(order, error))))
    else await runEach(waiting, start, { stopOnError: true, onFailed: log })
  }
  if (orders.some((order) => isWaiting(order.status))) {
    const end = loading(translate('home.preparing'))
    await within(patience, startWaiting()).catch((error: unknown) => notStarted(groupId, error))
    end()
  }
  await push('inspection', {
    batch: 'true',
    groupId,
    groupName,
    ids: isPart ? undefined : ids.join(','),
    from,
    focus,
  })
}
