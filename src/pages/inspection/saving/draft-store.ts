/**
 * What was entered for an order, kept on this phone until the server has accepted the order. It belongs to the user and
 * the tenant for whom the screen was opened.
 */
import * as store from '@/platform/storage/store'
import type { Owner, WorkOrder } from '@/types'
import { OfflineStorage } from '@/utils/offline-storage'
import { enforceCompletionState } from '../checklist/completeness'
import type { ChecklistItem } from '../checklist/item'
import { clearNaFromCurrentChecklist } from '../checklist/not-reached'
import { log } from '../log'
import { lacksAnswers, mergeDraft } from './merge'
import type { DraftItem } from './reading'

export interface InspectionDraft {
  workOrder: WorkOrder | null
  checklist: DraftItem[]
  /** It tells this state of the draft from others. */
  savedAt: string
  /** Why nobody could get to the equipment. The items are as they were before. */
  na?: string
  /** When it was marked so, or when the mark was taken away, in ms. */
  naAt?: number
  /** The checks on site that were passed. */
  passed?: { gps?: boolean; distance?: number; qr?: boolean }
}

/** A copy of the checklist that the draft was entered in. Answers to items that it has lost are no items. */
export const itemsOf = ({ checklist }: InspectionDraft): ChecklistItem[] =>
  structuredClone(checklist.filter((item) => item.check_type && item.photos) as ChecklistItem[])

export interface StoredDraft {
  draft: InspectionDraft
  /** The server has all of it. */
  synced: boolean
  /** Names the state when it is sent; none for one that stands outside the database. */
  timestamp?: number
}

const idOf = (orderId: string) => `inspection_${orderId}`
const keyOf = (orderId: string) => `inspection_draft_${orderId}` as const

let last = 0
/** No two saves have the same time. */
export function newSavedAt(): string {
  last = Math.max(Date.now(), last + 1)
  return new Date(last).toISOString()
}

/** Earlier releases have stored the items of a marked order with the mark on them. */
function readable(draft: InspectionDraft): InspectionDraft {
  const items = (draft.checklist as ChecklistItem[]).filter((item) => item._before_na)
  clearNaFromCurrentChecklist(items)
  items.forEach(enforceCompletionState)
  return draft
}

type SpareCopy = InspectionDraft & Owner

const isOf =
  ({ userId, tenantId }: Owner) =>
  (copy: SpareCopy) =>
    copy.userId === userId && copy.tenantId === tenantId

/** They stand in for the database when that has refused a draft, or had no time for it: one for each user. */
function spareCopies(orderId: string): SpareCopy[] {
  const stored: unknown = store.get(keyOf(orderId))
  try {
    return [typeof stored === 'string' ? JSON.parse(stored) : (stored ?? [])].flat()
  } catch {
    return []
  }
}

function spareCopy(orderId: string, owner: Owner): InspectionDraft | null {
  const copy = spareCopies(orderId).find(isOf(owner))
  return copy ? readable(copy) : null
}

/** False when there is no room for it. */
function setSpareCopy(orderId: string, owner: Owner, draft: InspectionDraft | null): boolean {
  const others = spareCopies(orderId).filter((copy) => !isOf(owner)(copy))
  const copies = draft ? [...others, { ...draft, ...owner }] : others
  if (copies.length) return store.set(keyOf(orderId), JSON.stringify(copies))
  store.remove(keyOf(orderId))
  return true
}

/** Tabs may have written one each: they meet item by item. */
function joined(kept: InspectionDraft, copy: InspectionDraft): InspectionDraft {
  const checklist = structuredClone(kept.checklist) as ChecklistItem[]
  const { left } = mergeDraft(checklist, copy)
  const { na, naAt } = (copy.naAt ?? 0) > (kept.naAt ?? 0) ? copy : kept
  const passed = { ...kept.passed, ...copy.passed }
  return { ...kept, checklist: [...checklist, ...left], na, naAt, passed, savedAt: newSavedAt() }
}

export async function loadDraft(orderId: string, owner: Owner): Promise<StoredDraft | null> {
  const copy = spareCopy(orderId, owner)
  const kept = await OfflineStorage.getDraft<InspectionDraft>(idOf(orderId), owner).catch(
    (error: unknown) => {
      log('draft not read:', orderId, error)
      return null
    },
  )
  if (copy) return { draft: kept ? joined(readable(kept.data), copy) : copy, synced: false }
  return kept && { draft: readable(kept.data), synced: kept.syncedToServer, timestamp: kept.timestamp }
}

/** Changes the copy at once. Null when there is no room for it. */
export function changeSpareCopy(
  orderId: string,
  owner: Owner,
  edit: (copy: InspectionDraft | undefined) => InspectionDraft,
): InspectionDraft | null {
  const draft = edit(spareCopy(orderId, owner) ?? undefined)
  return setSpareCopy(orderId, owner, draft) ? draft : null
}

/**
 * Changes the draft by what is stored of it, and answers the state that is stored now. Rejects when the phone can't keep
 * it in any way.
 */
export async function changeDraft(
  orderId: string,
  owner: Owner,
  edit: (stored: InspectionDraft | undefined) => InspectionDraft,
): Promise<StoredDraft> {
  const copy = spareCopy(orderId, owner)
  try {
    const { data, timestamp } = await OfflineStorage.changeDraft<InspectionDraft>(
      'inspection',
      idOf(orderId),
      (stored) =>
        edit(copy && stored ? joined(readable(stored), copy) : (copy ?? (stored && readable(stored)))),
      owner,
    )
    // Another tab may have written a newer one meanwhile.
    if (copy && spareCopy(orderId, owner)?.savedAt === copy.savedAt) setSpareCopy(orderId, owner, null)
    return { draft: data, synced: false, timestamp }
  } catch (error) {
    log('draft refused by the database:', orderId, error)
    const draft = changeSpareCopy(orderId, owner, edit)
    if (!draft) throw error
    return { draft, synced: false }
  }
}

/** Notes how the sending of that state went; what has been entered since counts as unsent. */
export async function noteSent(
  orderId: string,
  owner: Owner,
  { timestamp }: StoredDraft,
  error?: string,
): Promise<void> {
  if (timestamp === undefined) return
  await OfflineStorage.markDraftSyncStatus(idOf(orderId), error === undefined, timestamp, error, owner).catch(
    (reason: unknown) => log('state of the draft not noted:', orderId, reason),
  )
}

async function removeDraft(orderId: string, owner: Owner): Promise<void> {
  if (spareCopy(orderId, owner)) setSpareCopy(orderId, owner, null)
  await OfflineStorage.deleteDraft(idOf(orderId), owner)
}

/** Marks an order that isn't open as one that nobody could get to, or takes the mark away. */
export async function changeMark(
  orderId: string,
  owner: Owner,
  na: string,
  workOrder: WorkOrder | null,
): Promise<void> {
  const before = await loadDraft(orderId, owner)
  if (!na && !before?.draft.checklist.length) return removeDraft(orderId, owner)
  const marked = await changeDraft(orderId, owner, (stored) => ({
    ...(stored ?? { workOrder, checklist: [] }),
    na: na || undefined,
    naAt: Date.now(),
    savedAt: newSavedAt(),
  }))
  // A mark makes no old answers new: those of others may have come since.
  if (before?.synced) await noteSent(orderId, owner, marked)
}

/**
 * Somebody has completed the order. What never got into it stays on the phone, and its draft tells by the order that it
 * can't be sent any more.
 */
export async function settleDraft(
  orderId: string,
  owner: Owner,
  workOrder: WorkOrder | null,
  submitted: readonly DraftItem[],
): Promise<void> {
  const stored = await loadDraft(orderId, owner)
  if (!stored) return
  const entered = stored.draft.checklist.filter((item) => !item._auto)
  const isLost = !stored.synced && lacksAnswers({ checklist: submitted, savedAt: '' }, entered)
  if (!isLost) await removeDraft(orderId, owner)
  else if (stored.draft.workOrder?.status !== workOrder?.status)
    await changeDraft(orderId, owner, (draft) => ({ ...(draft ?? stored.draft), workOrder }))
}

/** The server has accepted the order: nothing of it stays on the phone. */
export async function forgetOrder(orderId: string, owner: Owner): Promise<void> {
  const steps = [removeDraft(orderId, owner), OfflineStorage.deleteSnapshot(orderId, owner)]
  for (const result of await Promise.allSettled(steps)) {
    if (result.status === 'rejected') log('not removed:', orderId, result.reason)
  }
}
