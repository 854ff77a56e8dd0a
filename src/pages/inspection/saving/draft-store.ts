/**
 * What was entered for an order, kept on this phone until the server has accepted the order. It belongs to the user and
 * the tenant for whom the screen was opened.
 */
import * as store from '@/platform/storage/store'
import type { LateAnswer, Owner, WorkOrder } from '@/types'
import { OfflineStorage } from '@/utils/offline-storage'
import { answersTo } from '../checklist/entering'
import type { Entries } from '../checklist/entries'
import { itemKeys, type ChecklistItem } from '../checklist/item'
import { lateAnswer } from '../checklist/late-answer'
import { markOf, type Mark } from '../checklist/not-reached'
import { saidBy } from '../checklist/parts'
import { log } from '../log'
import type { DraftItem } from './reading'

export interface InspectionDraft {
  workOrder: WorkOrder | null
  checklist: DraftItem[]
  /** It tells this state of the draft from others. */
  savedAt: string
  /** Whether nobody could get to the equipment. The items don't show it. */
  mark?: Mark
  /** The checks on site that were passed. `code` is one that was scanned and waits for the server's answer. */
  passed?: { gps?: boolean; distance?: number; qr?: boolean; code?: string }
  /** What never got into the order. It can't be sent any more: the profile shows it. */
  late?: LateAnswer[]
  /** What was entered, while its user can't open the order any more. It goes out should the order be there again. */
  lost?: LateAnswer[]
}

/** A copy of the checklist that the draft was entered in. Answers to items that it has lost are no items. */
export const itemsOf = ({ checklist }: InspectionDraft): ChecklistItem[] =>
  JSON.parse(JSON.stringify(checklist.filter((item) => item.check_type && item.photos)))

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

export function byKey(checklist: readonly DraftItem[]): Map<string, DraftItem> {
  const keys = itemKeys(checklist)
  return new Map(checklist.map((item, index) => [keys[index]!, item]))
}

/** The checklist, and what drafts hold of answers to items that it doesn't have. */
export function withOthers(
  checklist: readonly DraftItem[],
  ...drafts: (readonly DraftItem[] | undefined)[]
): DraftItem[] {
  const all = byKey(checklist)
  for (const [key, item] of drafts.flatMap((draft) => [...byKey(draft ?? [])])) {
    const isAnswered = Object.keys({ ...saidBy(item), ...(item._entries as Entries) }).length > 0
    if (isAnswered && !all.has(key)) all.set(key, item)
  }
  return [...all.values()]
}

export const laterMark = (one: Mark | undefined, other: Mark | undefined): Mark | undefined =>
  (other?.at ?? 0) > (one?.at ?? 0) ? other : one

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
  return spareCopies(orderId).find(isOf(owner)) ?? null
}

/** False when there is no room for it. */
function setSpareCopy(orderId: string, owner: Owner, draft: InspectionDraft | null): boolean {
  const others = spareCopies(orderId).filter((copy) => !isOf(owner)(copy))
  const copies = draft ? [...others, { ...draft, ...owner }] : others
  if (copies.length) return store.set(keyOf(orderId), JSON.stringify(copies))
  store.remove(keyOf(orderId))
  return true
}

/** Tabs may have written one each. */
function joined(kept: InspectionDraft, copy: InspectionDraft): InspectionDraft {
  const theirs = byKey(copy.checklist)
  const checklist = [...byKey(kept.checklist)].map(([key, item]) => {
    const answers = answersTo({ ...item } as ChecklistItem, '')
    answers.meet((theirs.get(key)?._entries ?? {}) as Entries)
    return answers.plain()
  })
  return {
    ...kept,
    checklist: withOthers(checklist, copy.checklist),
    mark: laterMark(kept.mark, copy.mark),
    passed: { ...kept.passed, ...copy.passed },
    savedAt: newSavedAt(),
  }
}

export async function loadDraft(orderId: string, owner: Owner): Promise<StoredDraft | null> {
  const copy = spareCopy(orderId, owner)
  const kept = await OfflineStorage.getDraft<InspectionDraft>(idOf(orderId), owner).catch(
    (error: unknown) => {
      log('draft not read:', orderId, error)
      return null
    },
  )
  if (copy) return { draft: kept ? joined(kept.data, copy) : copy, synced: false }
  return kept && { draft: kept.data, synced: kept.syncedToServer, timestamp: kept.timestamp }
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
      (stored) => edit(copy && stored ? joined(stored, copy) : (copy ?? stored)),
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
  reason: string,
  workOrder: WorkOrder | null,
): Promise<void> {
  const before = await loadDraft(orderId, owner)
  if (!reason && !before?.draft.checklist.length) return removeDraft(orderId, owner)
  const marked = await changeDraft(orderId, owner, (stored) => ({
    ...(stored ?? { workOrder, checklist: [] }),
    mark: markOf(reason, stored?.checklist ?? [], stored?.mark),
    savedAt: newSavedAt(),
  }))
  // A mark makes no old answers new: those of others may have come since.
  if (before?.synced) await noteSent(orderId, owner, marked)
}

/** Notes whether its user can open the order. What was entered for one that is lost shows in the profile. */
export async function noteLost(orderId: string, owner: Owner, isLost: boolean): Promise<void> {
  const answersIn = ({ checklist, mark }: InspectionDraft): LateAnswer[] => [
    ...(mark?.reason ? [{ text: mark.reason, photos: [] }] : []),
    ...checklist.flatMap((item) => lateAnswer(item as ChecklistItem, undefined)),
  ]
  const note = (draft: InspectionDraft) =>
    isLost || draft.lost ? { ...draft, lost: isLost ? answersIn(draft) : undefined } : draft
  await OfflineStorage.changeKept(idOf(orderId), note, owner).catch((error: unknown) =>
    log('not noted whether the order is lost:', orderId, error),
  )
}

/** Somebody has completed the order. What never got into it stays on the phone. Answers whether that is news. */
export async function settleDraft(
  orderId: string,
  owner: Owner,
  workOrder: WorkOrder | null,
  submitted: readonly DraftItem[],
): Promise<boolean> {
  const stored = await loadDraft(orderId, owner)
  if (!stored) return false
  const theirs = byKey(submitted)
  const late = [...byKey(stored.synced ? [] : stored.draft.checklist)].flatMap(([key, item]) =>
    lateAnswer(item as ChecklistItem, theirs.get(key) as ChecklistItem | undefined),
  )
  const isNews = late.length > 0 && JSON.stringify(late) !== JSON.stringify(stored.draft.late)
  if (!late.length) await removeDraft(orderId, owner)
  const settled = { workOrder, late, mark: undefined }
  if (isNews) await changeDraft(orderId, owner, (draft) => ({ ...(draft ?? stored.draft), ...settled }))
  return isNews
}

/** The server has accepted the order: nothing of it stays on the phone. */
export async function forgetOrder(orderId: string, owner: Owner): Promise<void> {
  const steps = [removeDraft(orderId, owner), OfflineStorage.deleteSnapshot(orderId, owner)]
  for (const result of await Promise.allSettled(steps)) {
    if (result.status === 'rejected') log('not removed:', orderId, result.reason)
  }
}
