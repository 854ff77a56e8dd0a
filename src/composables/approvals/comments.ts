/** Comments on an approval that are written but not sent: they stay on the phone as long as the request waits. */
import { currentReader, mayDecide } from '@/records/approvals'
import { getApproval } from '@/utils/api'
import { writeLog } from '@/utils/log'
import { OfflineStorage } from '@/utils/offline-storage'
import { isGone } from '@/utils/server/failure'

const kind = 'approval'
const failed = (error: unknown) => writeLog('warn', 'composables/approvals', '[Comment]', error)

/** The request is decided: what was meant for it is of no use any more. */
export const forgetComment = (recordId: string): Promise<void> =>
  OfflineStorage.deleteDraft(`${kind}_${recordId}`).catch(failed)

async function isDecided(recordId: string): Promise<boolean> {
  try {
    const record = await getApproval(recordId)
    return record !== null && !mayDecide(record, currentReader())
  } catch (error) {
    return isGone(error)
  }
}

/** Forgets the comments on requests that others have decided meanwhile. Answers whether there were any. */
export async function forgetDecidedComments(): Promise<boolean> {
  const drafts = await OfflineStorage.getDraftsByType(kind)
  const ids = drafts.map(({ id }) => id.slice(kind.length + 1))
  const decided = await Promise.all(ids.map(isDecided))
  const gone = ids.filter((_, position) => decided[position])
  await Promise.all(gone.map(forgetComment))
  return gone.length > 0
}
