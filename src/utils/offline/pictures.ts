/** Files that go out one after another, and those of a queued write: before the write itself. */
import { failure } from '@/platform/failures'
import { nameOf } from '@/platform/device/files'
import type { OfflineRequest, QueuedFile } from '@/types'
import { isRefusal, kindOf, statusOf } from '../server/failure'
import { writeLog } from '../log'
import { refusePicture } from './requests'
import { attachmentLists, firstText, readList, uploadedAddress } from '../server/replies'
import { uploadWorkOrderFile } from '../server/request'
import { resolveFileUrl } from '../session/server-address'

/** The server refuses the file, or the phone has lost it. */
const isLost = (error: unknown) => isRefusal(statusOf(error)) || kindOf(error) === 'unavailable'

/** How many photos the server doesn't have. */
export interface PhotosSent {
  /** Gone from the phone, or refused and not kept. */
  missing: number
  /** On the phone, and still to be sent: by themselves, or from the profile, which says what was refused. */
  waiting: number
}

/**
 * Sends files one after the other: together they would be too much for a weak network. One that will never arrive is left
 * out and counted, and the others go. Rejects when one gets no answer: it and those behind it wait. `next` hears after
 * each which are left, so that the next try goes on from there. `keep` may save one that the server refuses.
 */
export async function sendEach<T>(
  files: readonly T[],
  send: (file: T) => Promise<unknown>,
  next: (left: T[]) => unknown = () => {},
  keep: (file: T, error: unknown) => Promise<boolean> = async () => false,
): Promise<PhotosSent> {
  const left = [...files]
  const lost = { missing: 0, waiting: 0 }
  while (left.length) {
    try {
      await send(left[0]!)
    } catch (error) {
      if (!isLost(error)) throw error
      writeLog('warn', 'utils/offline-storage', '[OfflineStorage] a file is missing:', error)
      const isKept = isRefusal(statusOf(error)) && (await keep(left[0]!, error))
      lost[isKept ? 'waiting' : 'missing']++
    }
    left.shift()
    await next([...left])
  }
  return lost
}

/** Whether a file has arrived although its answer got lost: pictures have names that no other has. */
export const findFile = (listed: unknown, file: string): object | undefined =>
  readList<object>(listed, attachmentLists).find(
    (each) => firstText(each, ['filename', 'file_name', 'name', 'original_name']) === nameOf(file),
  )

type Write = Pick<OfflineRequest, 'body' | 'metadata'>

/** The write without a picture that has gone out. Its body gets the address, if it has a place for it. */
function without({ body, metadata }: Write, { file, field }: QueuedFile, address: string): Write {
  const values = JSON.parse(body) as Record<string, unknown>
  const list = field && address && [...readList(values[field]), address]
  const files = metadata.files?.filter((other) => other.file !== file)
  return {
    body: list ? JSON.stringify({ ...values, [field]: list }) : body,
    metadata: { ...metadata, files },
  }
}

/**
 * Sends the pictures of a write and puts their addresses into its body. Answers that body, and how many haven't arrived.
 * `keep` stores how far it got. `found` is the first picture on the server, when an earlier try has arrived.
 */
export async function sendPictures(
  write: Write,
  keep: (fields: Write) => Promise<unknown>,
  found?: object,
): Promise<PhotosSent & { body: string }> {
  const { files = [], workOrderId } = write.metadata
  let now = write
  const lost = await sendEach(
    files,
    async (picture) => {
      const isThere = found && picture === files[0]
      now = without(now, picture, '')
      const reply = isThere ? found : await uploadWorkOrderFile(workOrderId, picture.file, picture.kind)
      const address = uploadedAddress(reply)
      // Without its address the write can't name it.
      if (picture.field && !address) throw failure('unavailable')
      now = without(now, picture, address && resolveFileUrl(address))
    },
    () => keep(now),
    (picture, error) => refusePicture(workOrderId, picture, error),
  )
  return { body: now.body, ...lost }
}
