/** Brings the draft of an order to the server: its pictures first, then its answers beside those of others. */
import type { Owner } from '@/types'
import { getChecklistDraft, saveChecklistDraft } from '@/utils/api'
import { statusOf } from '@/utils/server/failure'
import { firstOf } from '@/utils/server/replies'
import { isItemCompleted } from '../checklist/completeness'
import { answerOf, itemKeys, type ChecklistItem } from '../checklist/item'
import { buildSubmitChecklistPayload } from '../checklist/payload'
import { normalizePhotos } from '../checklist/reading'
import { hasLocalPictures } from '../checklist/photo'
import { uploadWaiting } from './uploading'
import {
  changeDraft,
  loadDraft,
  newSavedAt,
  noteSent,
  type InspectionDraft,
  type StoredDraft,
} from './draft-store'
import { mergeDraft } from './merge'
import { readServerDraft, type DraftItem, type ServerDraft } from './reading'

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

/** An order with its answers, on the screen or only on the phone. */
export interface Draftable {
  id: string
  owner: Owner
  items: readonly ChecklistItem[]
  /** `savedAt` of the server's draft that is known here already. */
  basis?: string
  /** Takes over the answers that others have given since. */
  fill(draft: ServerDraft): void
  /** Stores the present state; null when there is nothing to send. */
  store(): Promise<StoredDraft | null>
}

/** What others have entered; null when there is nothing, which some servers tell by a 404. */
export const askServerDraft = (id: string): Promise<ServerDraft | null> =>
  getChecklistDraft(id).then(readServerDraft, (error: unknown) => {
    if (statusOf(error) === 404) return null
    throw error
  })

/** 'waiting': pictures are still on this phone. */
export type Sending = 'sent' | 'waiting' | 'nothing'

export const photosWait = 'pending photos not uploaded'

/** What was changed while it was on its way is still to be sent. */
function noteAnswersSent(items: readonly ChecklistItem[], sent: readonly DraftItem[]): void {
  const keys = itemKeys(sent)
  const answers = new Map(sent.map((item, at) => [keys[at]!, answerOf(item)]))
  itemKeys(items).forEach((key, at) => {
    const item = items[at]!
    item._sent = answers.get(key) === answerOf(item) && !hasLocalPictures([item])
  })
}

/** Rejects when the answers didn't reach the server. They are on the phone all the same. */
export async function sendDraft(order: Draftable): Promise<Sending> {
  const { id, owner } = order
  const { failed } = await uploadWaiting(id, order.items)
  if (failed) {
    const stored = await order.store()
    if (stored) await noteSent(id, owner, stored, photosWait)
    return 'waiting'
  }
  // What it replaces is read first: nobody's answers may vanish under those of this phone.
  const server = await askServerDraft(id)
  if (server && server.savedAt !== order.basis) order.fill(server)
  const stored = await order.store()
  if (!stored) return 'nothing'
  try {
    await saveChecklistDraft(id, buildServerDraftPayload(stored.draft))
  } catch (error) {
    await noteSent(id, owner, stored, error instanceof Error ? error.message : String(error))
    throw error
  }
  order.basis = stored.draft.savedAt
  noteAnswersSent(order.items, stored.draft.checklist)
  // Refused ones, now or before, and those that were taken meanwhile: they are on this phone alone.
  const waits = hasLocalPictures(order.items)
  await noteSent(id, owner, stored, waits ? photosWait : undefined)
  return waits ? 'waiting' : 'sent'
}

/** The same for an order that isn't open. */
export async function sendStoredDraft(id: string, owner: Owner): Promise<Sending> {
  const stored = await loadDraft(id, owner)
  if (!stored || stored.synced || stored.draft.na || !stored.draft.checklist.length) return 'nothing'
  const { draft } = stored
  const items = structuredClone(draft.checklist) as ChecklistItem[]
  for (const item of items) item.photos = normalizePhotos(item.photos)
  let isOvertaken = false
  const order: Draftable = {
    id,
    owner,
    items,
    basis: draft.basis,
    fill({ checklist, savedAt }) {
      mergeDraft(items, checklist, { onlyOpen: true })
      order.basis = savedAt
    },
    // Opened meanwhile, it may have changed: then that state stays, and is sent from there.
    async store() {
      const now = await changeDraft(id, owner, (latest) => {
        isOvertaken = latest !== undefined && latest.savedAt !== draft.savedAt
        return isOvertaken
          ? latest!
          : { ...draft, checklist: items, basis: order.basis, savedAt: draft.savedAt || newSavedAt() }
      })
      return isOvertaken ? null : now
    },
  }
  const sent = await sendDraft(order)
  return isOvertaken ? 'waiting' : sent
}
