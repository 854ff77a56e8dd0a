/**
 * Opens the checklist of an order: as the server has it, with what this phone and others have entered. A silent server
 * is waited for only so long; then the checklist that was seen last shows, and the late one takes its place below what
 * was entered meanwhile.
 */
import type { WorkOrder } from '@/types'
import { getWorkOrder, getWorkOrderChecklist } from '@/utils/api'
import { isGone, isRefusal, statusOf } from '@/utils/server/failure'
import { OfflineStorage } from '@/utils/offline-storage'
import { isAtWork } from '@/utils/session/owner'
import { within } from '@/utils/within'
import { getDefaultChecklistTemplate } from './checklist/built-in'
import type { ChecklistItem } from './checklist/item'
import { readChecklist } from './checklist/reading'
import { forgetOrder, itemsOf, loadDraft, settleDraft, type StoredDraft } from './saving/draft-store'
import type { ServerDraft } from './saving/reading'
import { askServerDraft } from './saving/sending'
import { tellSubmittedElsewhere } from './saving/telling'
import { isFinishedOrder, type Inspection } from './order'
import { log } from './log'
import { getInspectionSnapshot, type InspectionSnapshot } from './saving/snapshot'

export const openingTime = 3000

export interface Opened {
  /** From the phone: the server hasn't answered yet, or can't be reached. */
  snapshot?: InspectionSnapshot
  /** The server has no checklist for the order. */
  builtIn?: boolean
  /** The draft whose answers are on the screen. */
  draft?: { savedAt: string }
}

/** Only a refusal is an answer. Everything else means that nobody could be asked. */
export const isOfflineSyncError = (error: unknown): boolean => !isRefusal(statusOf(error))

async function readRecord(id: string): Promise<WorkOrder | null> {
  const order = await getWorkOrder(id)
  if (!order) return null
  const record = { ...order, work_order_id: id }
  OfflineStorage.cacheWorkOrders([record]).catch((error: unknown) => log('order not cached:', id, error))
  return record
}

/** Whoever may no longer see the order finds no copy of it either, but for answers that nobody else has. */
async function dropCopies({ id, owner }: Inspection): Promise<void> {
  // To another tenant, which a second tab has chosen, the order is unknown.
  if (!isAtWork(owner)) return
  await OfflineStorage.dropCachedWorkOrder(id)
  const stored = await loadDraft(id, owner)
  if (!stored || stored.synced) await forgetOrder(id, owner)
}

interface Answer {
  order: WorkOrder | null
  items: ChecklistItem[]
  /** Undefined when it could not be read, or not yet. */
  server: ServerDraft | null | undefined
}

async function adopt(
  inspection: Inspection,
  { order, items, server }: Answer,
  isOvertaken = () => false,
): Promise<Opened> {
  const { id, owner } = inspection
  const builtIn = items.length === 0
  const checklist = builtIn ? getDefaultChecklistTemplate() : items
  await inspection.save()
  const stored: StoredDraft | null = await loadDraft(id, owner)
  if (isOvertaken()) return {}
  inspection.show(order, checklist, { stored, server })
  if (isFinishedOrder(order)) {
    const isLate = await settleDraft(id, owner, order, checklist).catch((error: unknown) =>
      log('draft not settled:', id, error),
    )
    if (isLate) tellSubmittedElsewhere()
    return { builtIn }
  }
  const isOwn = stored?.draft.checklist.length && !(stored.synced && server)
  return { builtIn, draft: isOwn ? stored.draft : (server ?? undefined) }
}

/** A phone without room for snapshots, or an app that ended too soon, still has the whole checklist in the draft. */
async function snapshotOfDraft({ id, owner }: Inspection): Promise<InspectionSnapshot | null> {
  const { draft } = (await loadDraft(id, owner)) ?? {}
  if (!draft) return null
  return { workOrderId: id, workOrder: draft.workOrder, checklist: itemsOf(draft), savedAt: draft.savedAt }
}

async function fromPhone(inspection: Inspection): Promise<Opened | null> {
  const { id, owner, state } = inspection
  // What is on the screen is newer than what was stored of it.
  if (state.phase === 'ready') return {}
  state.isOld = true
  const snapshot = (await getInspectionSnapshot(id, owner)) ?? (await snapshotOfDraft(inspection))
  if (!snapshot?.checklist.length) return null
  const answer = { order: snapshot.workOrder, items: snapshot.checklist, server: undefined }
  // The server may have answered at the last moment.
  const opened = await adopt(inspection, answer, () => state.phase === 'ready')
  return { ...opened, snapshot }
}

/** Shows it as the server has it, however long that takes. Rejects when the server doesn't tell. */
export async function readInspection(inspection: Inspection): Promise<Opened> {
  const { id } = inspection
  const draft = askServerDraft(id).catch((error: unknown) => {
    log('draft of the server not read:', id, error)
    return undefined
  })
  const [order, items, server] = await Promise.all([
    readRecord(id),
    getWorkOrderChecklist(id).then(readChecklist),
    within(openingTime, draft).catch(() => undefined),
  ])
  const opened = await adopt(inspection, { order, items, server })
  // The item in which somebody writes has stayed as it was.
  inspection.state.isOld = inspection.state.writing !== null
  // One that was too slow to be waited for still fills what is open.
  if (server === undefined) void draft.then((found) => found && inspection.merge(found))
  return opened
}

/**
 * Resolves when a checklist shows; `late` is told of one that came from the server after that. Rejects when there is
 * none to show.
 */
export async function openInspection(
  inspection: Inspection,
  late: (opened: Opened) => void = () => {},
): Promise<Opened> {
  const fresh = readInspection(inspection)
  const ended = fresh.catch((error: unknown) => ({ error }))
  const first = await within(openingTime, ended).catch(() => null)
  if (first && !('error' in first)) return first
  if (first && !isOfflineSyncError(first.error)) {
    if (isGone(first.error)) await dropCopies(inspection).catch(() => {})
    throw first.error
  }
  const kept = await fromPhone(inspection)
  if (!kept) return fresh
  fresh.then(late, (error: unknown) => log('not loaded:', inspection.id, error))
  return kept
}
