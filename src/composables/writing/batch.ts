/** Work on several records in a row, above all on the orders of a group. */
import { loading } from '@/platform/messages/loading'
import { patience } from '@/platform/patience'
import { push } from '@/platform/screens/pages'
import type { WorkOrder } from '@/types'
import { updateWorkOrderStatus } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { within } from '@/utils/within'
import { isWaitingChild } from '@/vocabulary/order-status'

export interface EachOptions<T> {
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

export interface BatchInspection {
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
const notStarted = (order: WorkOrder, error: unknown) =>
  writeLog('warn', 'composables/writing/batch', '[Inspection] not started:', order.work_order_id, error)

/** Until they are read again, nobody knows which of them were finished there: none is put back in progress. */
const inspected = new WeakSet<WorkOrder>()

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
  const waiting = orders.filter((order) => !inspected.has(order) && isWaiting(order.status))
  if (waiting.length) {
    const end = loading(translate('home.preparing'))
    const starting: Promise<unknown> = atOnce
      ? Promise.all(waiting.map((order) => start(order).catch((error: unknown) => notStarted(order, error))))
      : runEach(waiting, start, { stopOnError: true, onFailed: notStarted })
    await within(patience, starting).catch(() => {})
    end()
  }
  for (const order of orders) inspected.add(order)
  const ids = isPart ? undefined : orders.map((order) => order.work_order_id).join(',')
  await push('inspection', { batch: 'true', groupId, groupName, ids, from, focus })
}
