/** What the buttons of the order drawer lead to; each screen hands in those that it needs. */
import { openBatchInspection } from '@/composables/writing/batch'
import { loading } from '@/platform/messages/loading'
import * as pages from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import type { WorkOrder } from '@/types'
import { getWorkOrder, setWorkOrderInProgress } from '@/utils/api'
import { failureText } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { switchToMainTab } from '@/utils/main-tab'
import { putOnce } from '@/utils/navigation/markers'
import { OfflineStorage } from '@/utils/offline-storage'
import { soon } from '@/utils/within'
import { childrenOf, firstChild, isGroup, type OrderRecord } from '@/records/orders'
import { isStartInspection } from '@/vocabulary/inspection-types'
import { canStartOrder } from '@/vocabulary/order-status'

/**
 * Answers whether it led to another screen: the drawer then closes. `isPart`: the record is what its card knows, which
 * names only some orders of a group. `focus`: the order of a group to begin with.
 */
export type StartAction = (record: OrderRecord, isPart?: boolean, focus?: string) => Promise<boolean>

export const openDetail = (order: WorkOrder) => pages.push('workorder-detail', { id: order.work_order_id })

/** The task center in its grouped view. */
export function openGroupList(): void {
  putOnce('workorders_view_mode', 'hierarchy')
  switchToMainTab(pages.routePath('workorders'))
}

async function putInProgress(id: string): Promise<void> {
  try {
    await setWorkOrderInProgress(id)
  } catch (error) {
    // It may have arrived all the same, or somebody else was quicker. In a cellar, this phone may know that it was started.
    const now =
      (await soon(getWorkOrder(id))) ?? (await OfflineStorage.getCachedWorkOrder(id).catch(() => null))
    if (!now || canStartOrder(now.status)) throw error
  }
}

/** An inspection that waits is put in progress first. Answers whether the order may be opened. */
async function startOrder(order: WorkOrder): Promise<boolean> {
  if (!isStartInspection(order.type) || !canStartOrder(order.status)) return true
  const end = loading(translate('home.processing'))
  try {
    await putInProgress(order.work_order_id)
    order.status = 'in-progress'
    return true
  } catch (error) {
    writeLog('error', 'composables/overlay-host', '[Overlay] not started:', error)
    toast(failureText(error, translate('home.processFailed')))
    return false
  } finally {
    end()
  }
}

/**
 * Starts the work itself: an order opens its detail, a group its inspection. `from` names the screen to it, and
 * `isWaiting` tells which orders of the group are put in progress.
 */
export function startWork(from: string, isWaiting?: (status: unknown) => boolean): StartAction {
  return async (record, isPart, focus) => {
    if (isGroup(record)) {
      await openBatchInspection({
        groupId: record.hierarchy_group_id,
        groupName: record.hierarchy_plan_name ?? '',
        orders: childrenOf(record),
        isPart,
        isWaiting,
        from,
        focus,
      })
      return true
    }
    if (!(await startOrder(record))) return false
    await openDetail(record)
    return true
  }
}

/** Only shows the work: an order's detail, and for a group that of its first order or the list of groups. */
export function showWork(groups: 'firstOrder' | 'list' = 'firstOrder'): StartAction {
  return async (record) => {
    const order = isGroup(record) ? firstChild(record) : record
    if (isGroup(record) && groups === 'list') openGroupList()
    else if (order) await openDetail(order)
    return true
  }
}
