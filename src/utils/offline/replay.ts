/** What goes out with a queued write: its pictures first. */
import type { OfflineRequest, QueuedFile } from '@/types'
import { isRefusal, kindOf, statusOf } from '../server/failure'
import { writeLog } from '../log'
import { readList, uploadedAddress } from '../server/replies'
import { uploadWorkOrderFile } from '../server/request'
import { resolveFileUrl } from '../session/server-address'

/** The address of the sent picture; '' when the server refuses it or the device has lost it. */
async function send({ file, kind }: QueuedFile, workOrderId: string): Promise<string> {
  try {
    return resolveFileUrl(uploadedAddress(await uploadWorkOrderFile(workOrderId, file, kind)))
  } catch (error) {
    if (!isRefusal(statusOf(error)) && kindOf(error) !== 'unavailable') throw error
    writeLog('warn', 'utils/offline-replay', '[OfflineStorage] sent without a picture:', error)
    return ''
  }
}

/**
 * Sends the pictures of a write and puts their addresses into its body. Answers that body, and how many are missing.
 * `keep` stores how far it got: the next try goes on from there.
 */
export async function sendPictures(
  { body, metadata }: Pick<OfflineRequest, 'body' | 'metadata'>,
  keep: (fields: Partial<OfflineRequest>) => Promise<unknown>,
): Promise<{ body: string; missing: number }> {
  const files = [...(metadata.files ?? [])]
  let written = body
  let missing = 0
  for (let next = files.shift(); next; next = files.shift()) {
    // One after the other: together they would be too much for a weak network.
    const address = await send(next, metadata.workOrderId)
    if (address) {
      const values = JSON.parse(written) as Record<string, unknown>
      written = JSON.stringify({ ...values, [next.field]: [...readList(values[next.field]), address] })
    } else missing++
    await keep({ body: written, metadata: { ...metadata, files: [...files] } })
  }
  return { body: written, missing }
}
