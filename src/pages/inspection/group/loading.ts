/** The orders of a group, from the server or, without a network, as the phone saw them last. */
import type { Owner, WorkOrder } from '@/types'
import { inPlanOrder } from '@/records/plan-order'
import { getGroupWorkOrders, getWorkOrder, getWorkOrderChecklist } from '@/utils/api'
import { isGone, isRefusal, statusOf } from '@/utils/server/failure'
import { OfflineStorage } from '@/utils/offline-storage'
import { within } from '@/utils/within'
import { reasonOf } from '../checklist/not-reached'
import { readChecklist } from '../checklist/reading'
import { openingTime } from '../opening'
import { isFinishedOrder } from '../order'
import { loadDraft } from '../saving/draft-store'
import { askServerDraft } from '../saving/sending'
import { log } from '../log'
import { getInspectionSnapshot, saveInspectionSnapshot } from '../saving/snapshot'
import { isBatchWorkOrderServerDone, newChild, statusFromDraft, type Child } from './child'

export const keepCopies = (orders: WorkOrder[]) =>
  OfflineStorage.cacheWorkOrders(orders).catch((error: unknown) => log('orders not cached:', error))

/**
 * What the server says, or after a few seconds without an answer what the phone has. `late` then gets what comes after
 * all. Only where the phone has nothing is the server waited for.
 */
async function inTime<T>(
  asked: Promise<T>,
  fromPhone: () => Promise<T | null>,
  late: (found: T) => unknown,
): Promise<T> {
  try {
    return await within(openingTime, asked)
  } catch (error) {
    const kept = isRefusal(statusOf(error)) ? null : await fromPhone().catch(() => null)
    if (!kept) return asked
    asked.then(late, () => {})
    return kept
  }
}

/** One that can't be loaded stays in the group, without a record. */
export async function loadChild(id: string, late: (found: Child) => unknown = () => {}): Promise<Child> {
  const ask = async () => {
    const order = await getWorkOrder(id)
    if (order) void keepCopies([{ ...order, work_order_id: id }])
    return newChild(id, order)
  }
  const fromPhone = async () => {
    const order = await OfflineStorage.getCachedWorkOrder(id)
    return order && newChild(id, order)
  }
  try {
    return await inTime(ask(), fromPhone, late)
  } catch (error) {
    log('order of the group not loaded:', id, error)
    if (isGone(error)) void OfflineStorage.dropCachedWorkOrder(id).catch(() => {})
    return newChild(id, null)
  }
}

export async function askGroup(groupId: string): Promise<Child[]> {
  const orders = await getGroupWorkOrders(groupId)
  void keepCopies(orders)
  return orders.map((order) => newChild(order.work_order_id, order))
}

/**
 * Rejects when nobody can tell which orders belong to the group. `isPart`: those that this phone has seen may not be all.
 */
export async function loadGroup(
  groupId: string,
  late: (found: Child[]) => unknown,
): Promise<{ found: Child[]; isPart: boolean }> {
  let isPart = false
  const fromPhone = async () => {
    const orders = (await OfflineStorage.getCachedWorkOrders()).filter(
      (order) => order.hierarchy_group_id === groupId,
    )
    isPart = orders.length > 0
    return isPart ? inPlanOrder(orders).map((order) => newChild(order.work_order_id, order)) : null
  }
  return { found: await inTime(askGroup(groupId), fromPhone, late), isPart }
}

/** What was entered for an order that isn't open. The server is asked only when the phone knows less. */
export async function readDraftState(child: Child, owner: Owner): Promise<Partial<Child>> {
  const stored = await loadDraft(child.id, owner)
  const own = stored?.draft.checklist ?? []
  const na = reasonOf(stored?.draft.mark, own)
  if (isBatchWorkOrderServerDone(child.record)) return { na }
  // Where the server knows that everything is answered, its draft tells what was found.
  const isKnown = (state: Pick<Child, 'complete'>) => state.complete || !child.complete
  const state = statusFromDraft(own)
  if (own.length && isKnown(state)) return { na, ...state }
  const theirs = await askServerDraft(child.id).catch((error: unknown) =>
    log('draft of the server not read:', child.id, error),
  )
  const found = statusFromDraft(theirs?.checklist ?? null)
  return { na, ...(isKnown(found) && found) }
}

const day = 86_400_000

/** Fetches a checklist ahead: in the cellar there may be no network. */
export async function prefetchSnapshot({ id, record }: Child, owner: Owner): Promise<void> {
  const kept = await getInspectionSnapshot(id, owner)
  // Whoever opened it as it was before somebody submitted it would inspect it once more.
  const isSubmitted = isFinishedOrder(record) && !isFinishedOrder(kept?.workOrder ?? null)
  if (!record || (kept && !isSubmitted && Date.now() - Date.parse(kept.savedAt) < day)) return
  const checklist = readChecklist(await getWorkOrderChecklist(id))
  const savedAt = new Date().toISOString()
  await saveInspectionSnapshot(
    {
      ...kept,
      workOrder: { ...kept?.workOrder, ...record },
      workOrderId: id,
      checklist,
      savedAt,
      prefetched: true,
    },
    owner,
  )
}
