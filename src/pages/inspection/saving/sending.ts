/** The draft of an order as the server keeps it. */
import type { Owner } from '@/types'
import { getChecklistDraft, saveChecklistDraft } from '@/utils/api'
import { orNull } from '@/utils/server/failure'
import { firstOf } from '@/utils/server/replies'
import { isItemCompleted } from '../checklist/completeness'
import { sentEntries } from '../checklist/entries'
import type { ChecklistItem } from '../checklist/item'
import { buildSubmitChecklistPayload } from '../checklist/payload'
import { isWaitingSignature } from '../checklist/photo'
import { noteSent, type InspectionDraft, type StoredDraft } from './draft-store'
import { readServerDraft, type ServerDraft } from './reading'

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
      // Nobody else has a signature that is still on this phone.
      completed: isItemCompleted(item) && !isWaitingSignature(item),
      _entries: sentEntries(item._entries),
    })),
    savedAt,
  }
}

/** What others have entered; null when there is nothing, which some servers tell by a 404. */
export const askServerDraft = async (id: string): Promise<ServerDraft | null> =>
  readServerDraft(await orNull(getChecklistDraft(id)))

/**
 * 'same': the server had all of it already. 'waiting': pictures are still on this phone. 'late': somebody else has
 * completed the order, which is told.
 */
export type Sending = 'sent' | 'same' | 'waiting' | 'late' | 'nothing'

export const photosWait = 'pending photos not uploaded'

/** Rejects when the server can't be reached or refuses. What was entered is on the phone all the same. */
export async function sendServerDraft(id: string, owner: Owner, stored: StoredDraft): Promise<void> {
  try {
    await saveChecklistDraft(id, buildServerDraftPayload(stored.draft))
  } catch (error) {
    await noteSent(id, owner, stored, error instanceof Error ? error.message : String(error))
    throw error
  }
}
