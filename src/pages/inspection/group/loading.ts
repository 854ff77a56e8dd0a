/** The orders of a group, from the server or, without a network, as the phone saw them last. */
import type { Owner, WorkOrder } from '@/types'
import { getGroupWorkOrders, getWorkOrder, getWorkOrderChecklist } from '@/utils/api'
import { isGone, isRefusal, statusOf } from '@/utils/server/failure'
import { OfflineStorage } from '@/utils/offline-storage'
import { reasonOf } from '../checklist/not-reached'
import { readChecklist } from '../checklist/reading'
import { loadDraft } from '../saving/draft-store'
import { askServerDraft } from '../saving/sending'
import { log } from '../log'
import { saveInspectionSnapshot } from '../saving/snapshot'
import { newChild, statusFromDraft, type Child } from './child'

const keepCopies = (orders: WorkOrder[]) =>
  OfflineStorage.cacheWorkOrders(orders).catch((error: unknown) => log('orders not cached:', error))

/** One that can't be loaded stays in the group, without a record. */
export async function loadChild(id: string): Promise<Child> {
  try {
    const order = await getWorkOrder(id)
    if (order) void keepCopies([{ ...order, work_order_id: id }])
    return newChild(id, order)
  } catch (error) {
    log('order of the group not loaded:', id, error)
    if (isGone(error)) void OfflineStorage.dropCachedWorkOrder(id).catch(() => {})
    const cached = isRefusal(statusOf(error))
      ? null
      : await OfflineStorage.getCachedWorkOrder(id).catch(() => null)
    return newChild(id, cached)
  }
}

export async function askGroup(groupId: string): Promise<Child[]> {
  const orders = await getGroupWorkOrders(groupId)
  void keepCopies(orders)
  return orders.map((order) => newChild(order.work_order_id, order))
}

/**
 * Rejects when nobody can tell which orders belong to the group. Without a network `isPart`: those that this phone has
 * seen may not be all.
 */
export async function loadGroup(groupId: string): Promise<{ found: Child[]; isPart: boolean }> {
  try {
    return { found: await askGroup(groupId), isPart: false }
  } catch (error) {
    const cached = isRefusal(statusOf(error))
      ? []
      : await OfflineStorage.getCachedWorkOrders().catch(() => [])
    const orders = cached.filter((order) => order.hierarchy_group_id === groupId)
    if (!orders.length) throw error
    return { found: orders.map((order) => newChild(order.work_order_id, order)), isPart: true }
  }
}

/** What was entered for an order that isn't open. The server is asked only when the phone has nothing. */
export async function readDraftState(child: Child, owner: Owner): Promise<Partial<Child>> {
  const stored = await loadDraft(child.id, owner)
  const own = stored?.draft.checklist ?? []
  const na = reasonOf(stored?.draft.mark, own)
  if (child.complete) return { na }
  if (own.length) return { na, ...statusFromDraft(own) }
  const theirs = await askServerDraft(child.id).catch((error: unknown) =>
    log('draft of the server not read:', child.id, error),
  )
  return { na, ...statusFromDraft(theirs?.checklist ?? null) }
}

/** Fetches a checklist ahead: in the cellar there may be no network. */
export async function prefetchSnapshot({ id, record }: Child, owner: Owner): Promise<void> {
  if (!record || (await OfflineStorage.hasSnapshot(id, owner))) return
  const checklist = readChecklist(await getWorkOrderChecklist(id))
  const savedAt = new Date().toISOString()
  await saveInspectionSnapshot(
    { workOrderId: id, workOrder: record, checklist, savedAt, prefetched: true },
    owner,
  )
}
