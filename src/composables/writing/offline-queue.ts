/** Writes that must not get lost without a network. */
import { patience } from '@/platform/patience'
import type { Off, OfflineRequest, OfflineRequestType, Owner, QueuedFile } from '@/types'
import { readJson } from '@/utils/read-json'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { isRecord, readList } from '@/utils/server/replies'
import { hasArrived } from '@/utils/offline/arrival'
import { sendPictures, type PhotosSent } from '@/utils/offline/pictures'
import { OfflineStorage } from '@/utils/offline-storage'
import { storedUser } from '@/utils/session/current-user'
import { currentOwner, isAtWork } from '@/utils/session/owner'
import { storedToken } from '@/utils/session/session-headers'

export interface QueuedWrite {
  /** Server path, for the later replay. */
  url: string
  body: Record<string, unknown>
  type: OfflineRequestType
  workOrderId: string
  /** What the rows of waiting writes show, beyond the body. */
  meta?: Record<string, unknown>
  /** Pictures that are still on this device: they go out first, and `send` gets the body with their addresses. */
  files?: QueuedFile[]
  /**
   * For a server that lists what was written under the same address: the fields that tell one record from another, the
   * first of which no record lacks. With them a write that arrived although its reply got lost isn't sent again.
   */
  fields?: string[]
  /** Who was signed in when a series of writes began; without it this moment counts. */
  owner?: Owner
  /** The phone has it: from now on the form needs no copy of its own, unless the server refuses it. */
  kept?(): unknown
}

/** With the pictures that haven't arrived. */
type Arrived<R> = { sent: R } & Partial<PhotosSent>

export type Sent<R> =
  | Arrived<R>
  /** `ending`: it is still on its way, and this is how that ends. */
  | { queued: string; ending?: Promise<Sent<R>> }
  | { refused: unknown }

/**
 * Sends a write; without an answer it waits in the offline queue of this user and tenant, also when the session ends on
 * the way. What the server refuses, and what nobody signed in has sent, is the caller's to tell. Rejects when it was
 * neither sent nor stored. After a few seconds of silence it counts as queued, and goes on by itself. `null` only stores
 * it: for the rest of a series, once the network is known to be gone.
 */
export async function sendOrQueue<R>(
  send: ((body: Record<string, unknown>) => Promise<R>) | null,
  write: QueuedWrite,
): Promise<Sent<R>> {
  const { url, body, type, workOrderId, meta, files, fields } = write
  const { owner = currentOwner() } = write
  const signedIn = Boolean(write.owner ?? storedToken())
  const attempt = send ? OfflineStorage.newAttempt() : undefined
  const keep = () =>
    OfflineStorage.addOfflineRequest(
      url,
      'POST',
      { 'Content-Type': 'application/json' },
      JSON.stringify(body),
      { ...meta, type, workOrderId, files },
      { attempt, fields },
      owner,
    )
  if (!send) return { queued: await keep() }

  // Stored before it goes out: the phone may close the app in the middle. A full device needn't keep it from going.
  const id = await keep().catch(() => '')
  if (id) write.kept?.()
  const release = OfflineStorage.holdRequest(id)
  const entry: Entry = { id, owner, signedIn, keep, release, isLeft: false }
  const sending = files?.length
    ? sendWithPictures(send, write, entry)
    : send(body).then((reply) => ({ sent: reply }))
  const ending = end(sending, entry)
  if (!id || !signedIn) return ending
  let timer: ReturnType<typeof setTimeout> | undefined
  const silence = new Promise<Sent<R>>((resolve) => {
    timer = setTimeout(() => {
      entry.isLeft = true
      release()
      resolve({ queued: id, ending })
    }, patience)
  })
  return Promise.race([ending, silence]).finally(() => clearTimeout(timer))
}

interface Entry {
  /** '' for one that could not be stored. */
  id: string
  owner: Owner
  signedIn: boolean
  keep(): Promise<string>
  release: Off
  /** Its form has been told that it waits: whatever happens now shows in the profile. */
  isLeft: boolean
}

async function sendWithPictures<R>(
  send: (body: Record<string, unknown>) => Promise<R>,
  { body, type, workOrderId, meta, files }: QueuedWrite,
  { id, owner }: Entry,
): Promise<Arrived<R>> {
  const request = { body: JSON.stringify(body), metadata: { ...meta, type, workOrderId, files } }
  const { body: complete, ...lost } = await sendPictures(request, async (done) => {
    // With each step the time begins anew in which nobody else may send it.
    const edit = () => ({ ...done, attempt: OfflineStorage.newAttempt() })
    await OfflineStorage.changeRequest(id, edit, owner).catch(() => {})
    if (!isAtWork(owner)) throw new Error('the user has changed')
  })
  const sent = await send(JSON.parse(complete) as Record<string, unknown>)
  return { sent, ...lost }
}

async function end<R>(sending: Promise<Arrived<R>>, entry: Entry): Promise<Sent<R>> {
  const { id, owner, release } = entry
  try {
    const arrived = await sending
    // One that the device won't let go of is at least not sent again from here.
    if (id) await OfflineStorage.completeRequest(id, owner).then(release, () => {})
    return arrived
  } catch (error) {
    if (!entry.signedIn || isRefusal(statusOf(error))) {
      if (entry.isLeft) await OfflineStorage.refuseRequest(id, error, owner)
      else if (id) await OfflineStorage.removeRequest(id, owner).catch(() => {})
      return { refused: error }
    }
    const queued = id || (await entry.keep())
    await OfflineStorage.endAttempt(queued, error, owner)
    release()
    return { queued }
  }
}

/** Rows for the writes of this user and tenant that still wait, in the order in which they were made. */
export async function pendingRows<Row>(
  type: OfflineRequestType,
  workOrderIds: readonly string[],
  build: (entry: OfflineRequest, body: Record<string, unknown>) => Row,
): Promise<Row[]> {
  const entries = await OfflineStorage.getPendingRequests()
  return entries
    .filter(({ metadata }) => metadata.type === type && workOrderIds.includes(metadata.workOrderId))
    .map((entry) => build(entry, bodyOf(entry)))
}

/**
 * Strikes off the writes that an order's list, just read from the server, shows to have arrived: their answers got lost,
 * and each would stand there twice.
 */
export async function strikeArrived(
  type: OfflineRequestType,
  orderId: string,
  listed: unknown,
): Promise<void> {
  const owner = currentOwner()
  const records = readList<Record<string, unknown>>(listed)
  const entries = (await OfflineStorage.getPendingRequests()).filter(
    ({ metadata, attempt, fields }) =>
      metadata.type === type &&
      metadata.workOrderId === orderId &&
      attempt &&
      fields &&
      !metadata.files?.length,
  )
  for (const entry of entries) {
    // One after the other: of two equal writes the first may be the only one that has arrived.
    const sent = await OfflineStorage.readSentWrites(owner)
    if (!hasArrived(entry, records, { user: storedUser() ?? {}, sent })) continue
    await OfflineStorage.completeRequest(entry.id, owner)
  }
}

/** A body that can't be read counts as empty: the entry is still shown, and still sent. */
function bodyOf({ body }: OfflineRequest): Record<string, unknown> {
  const values = readJson(body)
  return isRecord(values) ? values : {}
}
