/** Work in progress, kept on the phone until the server has it. */
import * as database from '@/platform/storage/database'
import type { OfflineDraft, Owner } from '@/types'
import { writeLog } from '../log'
import { currentOwner } from '../session/owner'
import { cleanDataForStorage } from './storable'

const kind = 'kalvio_drafts'
const log = (...parts: unknown[]) => writeLog('log', 'utils/offline-storage', ...parts)

/**
 * Changes a draft by what is stored of it, so that two tabs that have it open both keep what was entered in them. Answers
 * the new state. Rejects when it could not be kept. A screen that saves while it closes hands in the owner whom it
 * opened for: by then somebody else may be signed in.
 */
export async function changeDraft<T>(
  type: string,
  id: string,
  edit: (stored: T | undefined) => T,
  owner: Owner = currentOwner(),
): Promise<OfflineDraft<T>> {
  return database.change(async (open) => {
    const drafts = open(kind, owner)
    const before = (await drafts.get(id)) as OfflineDraft<T> | undefined
    const draft: OfflineDraft<T> = {
      id,
      type,
      data: cleanDataForStorage(edit(before?.data)),
      // It names this state: no two have the same.
      timestamp: Math.max(Date.now(), (before?.timestamp ?? 0) + 1),
      syncedToServer: false,
      syncedAt: null,
      lastSyncError: before?.lastSyncError ?? null,
    }
    await drafts.put(id, draft)
    return draft
  })
}

/** Stores the draft, whatever was there, and answers its id. */
export async function saveDraft(
  type: string,
  data: unknown,
  id?: string | null,
  owner?: Owner,
): Promise<string> {
  const draftId = id || `${type}_${Date.now()}`
  const content = cleanDataForStorage(data)
  await changeDraft(type, draftId, () => content, owner)
  log('[OfflineStorage] 草稿已保存:', draftId)
  return draftId
}

export async function getDraft<T = unknown>(
  id: string,
  owner: Owner = currentOwner(),
): Promise<OfflineDraft<T> | null> {
  const draft = await database.read((open) => open(kind, owner).get(id))
  return (draft as OfflineDraft<T> | undefined) ?? null
}

export const getAllDrafts = (): Promise<OfflineDraft[]> =>
  database.read((open) => open(kind, currentOwner()).list())

export const getDraftsByType = async (type: string): Promise<OfflineDraft[]> =>
  (await getAllDrafts()).filter((draft) => draft.type === type)

export const getUnsyncedDrafts = async (): Promise<OfflineDraft[]> =>
  (await getAllDrafts()).filter((draft) => draft.syncedToServer !== true)

/**
 * Notes whether the server has a draft. `sent` is the `timestamp` of the state that was sent: when another has taken its
 * place, that one stays as it is and the answer is false.
 */
export function markDraftSyncStatus(
  id: string,
  synced: boolean,
  sent: number,
  error: string | null = null,
  owner: Owner = currentOwner(),
): Promise<boolean> {
  return database.change(async (open) => {
    const drafts = open(kind, owner)
    const draft = await drafts.get(id)
    if (draft?.timestamp !== sent) return false
    await drafts.put(id, {
      ...draft,
      syncedToServer: synced,
      syncedAt: synced ? Date.now() : null,
      lastSyncError: synced ? null : (error ?? draft.lastSyncError ?? null),
    })
    return true
  })
}

/** Changes what a draft holds, as long as it is there. */
export const changeKept = <T>(id: string, edit: (data: T) => T, owner: Owner): Promise<void> =>
  database.change(async (open) => {
    const drafts = open(kind, owner)
    const draft = await drafts.get(id)
    if (!draft) return
    const data = edit(draft.data as T)
    // What stays the same needs no room.
    if (data !== draft.data) await drafts.put(id, { ...draft, data: cleanDataForStorage(data) })
  })

export async function deleteDraft(id: string, owner: Owner = currentOwner()): Promise<void> {
  await database.change((open) => open(kind, owner).remove(id))
  log('[OfflineStorage] 草稿已删除:', id)
}
