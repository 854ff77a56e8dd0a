/** Brings the draft of an order to the server: its pictures first, then its answers beside those of others. */
import type { Owner } from '@/types'
import { getChecklistDraft, saveChecklistDraft } from '@/utils/api'
import { statusOf } from '@/utils/server/failure'
import { firstOf } from '@/utils/server/replies'
import { isItemCompleted } from '../checklist/completeness'
import { itemKeys, type ChecklistItem } from '../checklist/item'
import { buildSubmitChecklistPayload } from '../checklist/payload'
import { hasLocalPictures } from '../checklist/photo'
import { noteSent, type InspectionDraft, type StoredDraft } from './draft-store'
import { isSameEntry, type Entry } from '../checklist/entry'
import { lacksAnswers, type Draft } from './merge'
import { readServerDraft, type DraftItem, type ServerDraft } from './reading'
import { uploadWaiting } from './uploading'

/** Files of this phone mean nothing elsewhere: of photos only the uploaded ones go. */
export function buildServerDraftPayload({ workOrder, checklist, savedAt }: InspectionDraft) {
  const items = checklist as ChecklistItem[]
  const sent = buildSubmitChecklistPayload(items, { forServerDraft: true })
  return {
    workOrder: {
      work_order_id: workOrder?.work_order_id ?? '',
      equipment_id: workOrder?.equipment_id ?? '',
      equipment_name: workOrder?.equipment_name ?? '',
      template_id: firstOf(workOrder, ['template_id', 'checklist_template_id'], 'filled') ?? '',
      is_completed: Boolean(workOrder?.is_completed),
    },
    checklist: items.map((item, index) => ({
      ...item,
      ...sent[index],
      photos: sent[index]!.photos ?? [],
      photos_json: sent[index]!.photos_json ?? [],
      photo_urls: sent[index]!.photo_urls ?? [],
      photo: '',
      signature_url: sent[index]!.signature_url ?? null,
      completed: isItemCompleted(item),
      _sent: true,
    })),
    savedAt,
  }
}

/** What others have entered; null when there is nothing, which some servers tell by a 404. */
export const askServerDraft = (id: string): Promise<ServerDraft | null> =>
  getChecklistDraft(id).then(readServerDraft, (error: unknown) => {
    if (statusOf(error) === 404) return null
    throw error
  })

/** 'same': the server had all of it already. 'waiting': pictures are still on this phone. */
export type Sending = 'sent' | 'same' | 'waiting' | 'nothing'

const photosWait = 'pending photos not uploaded'

/** An open checklist. */
export interface Draftable {
  id: string
  owner: Owner
  items: readonly ChecklistItem[]
  /** Whether nothing has changed here or there since this phone and the server held the same. */
  isUnchanged(server: ServerDraft | null): Promise<boolean>
  /** Takes over what others have entered. */
  merge(draft: Draft): void
  /** Stores the present state. It is answered too when the phone has no room for it. */
  store(): Promise<StoredDraft>
}

/** What was changed while it was on its way is still to be sent. */
function noteAnswersSent(items: readonly ChecklistItem[], sent: readonly DraftItem[]): void {
  const keys = itemKeys(sent)
  const entries = new Map(sent.map((item, at) => [keys[at]!, item._entered as Entry | undefined]))
  itemKeys(items).forEach((key, at) => {
    const item = items[at]!
    item._sent = isSameEntry(entries.get(key), item._entered) && !hasLocalPictures([item])
  })
}

/**
 * Brings phone and server to the same state: each gets what the other has. Rejects when the server can't be reached or
 * refuses. What was entered is on the phone all the same.
 */
export async function sendDraft(order: Draftable): Promise<Sending> {
  const { id, owner } = order
  const { failed } = await uploadWaiting(id, order.items)
  if (failed) {
    await noteSent(id, owner, await order.store(), photosWait)
    return 'waiting'
  }
  // What it replaces is read first: nobody's answers may vanish under those of this phone.
  const server = await askServerDraft(id)
  if (await order.isUnchanged(server)) return 'same'
  if (server) order.merge({ ...server, synced: true })
  const stored = await order.store()
  // A draft whose reply got lost has arrived all the same.
  const isNews = lacksAnswers(server, stored.draft.checklist)
  try {
    if (isNews) await saveChecklistDraft(id, buildServerDraftPayload(stored.draft))
  } catch (error) {
    await noteSent(id, owner, stored, error instanceof Error ? error.message : String(error))
    throw error
  }
  noteAnswersSent(order.items, stored.draft.checklist)
  // Refused ones, now or before, and those that were taken meanwhile: they are on this phone alone.
  const waits = hasLocalPictures(order.items)
  await noteSent(id, owner, stored, waits ? photosWait : undefined)
  return waits ? 'waiting' : isNews ? 'sent' : 'same'
}
