/** What an inspection showed last, so that it opens without a network. */
import type { Owner, WorkOrder } from '@/types'
import { OfflineStorage } from '@/utils/offline-storage'
import type { ChecklistItem } from '../checklist/item'
import { log } from '../log'

export interface InspectionSnapshot {
  workOrderId: string
  workOrder: WorkOrder | null
  checklist: ChecklistItem[]
  savedAt: string
  /** Lists of the other concerns, by their name. */
  [part: string]: unknown
}

/** Answers nothing when the phone has no room: the draft is what counts. */
export async function saveInspectionSnapshot(snapshot: InspectionSnapshot, owner: Owner): Promise<void> {
  if (!snapshot.checklist.length) return
  await OfflineStorage.saveSnapshot(snapshot.workOrderId, snapshot, owner).catch((error: unknown) =>
    log('snapshot not stored:', snapshot.workOrderId, error),
  )
}

export const getInspectionSnapshot = (id: string, owner: Owner): Promise<InspectionSnapshot | null> =>
  OfflineStorage.getSnapshot<InspectionSnapshot>(id, owner).catch((error: unknown) => {
    log('snapshot not read:', id, error)
    return null
  })
