/** Writes that must not get lost without a network. */
import type { Off, OfflineRequest, OfflineRequestType, Owner, QueuedFile } from '@/types'
import { statusOf } from '@/utils/failure'
import { isRefusal } from '@/utils/offline-replay'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner } from '@/utils/owner'
import { storedToken } from '@/utils/session-headers'

export interface QueuedWrite {
  /** Server path, for the later replay. */
  url: string
  body: Record<string, unknown>
  type: OfflineRequestType
  workOrderId: string
  /** What the rows of waiting writes show, beyond the body. */
  meta?: Record<string, unknown>
  /** Pictures that are still on this device: the replay sends them first. */
  files?: QueuedFile[]
  /**
   * For a server that lists what was written under the same address: the fields that tell one record from another, the
   * first of which no record lacks. With them a write that arrived although its reply got lost isn't sent again.
   */
  fields?: string[]
  /** Whether somebody was signed in when a series of writes began; without it this moment counts. */
  signedIn?: boolean
}

export type Sent<R> = { sent: R } | { queued: string } | { refused: unknown }

/** Nobody waits longer in front of a form whose entry is safe already. */
const patience = 8000

/**
 * Sends a write; without an answer it waits in the offline queue of this user and tenant, also when the session ends on
 * the way. What the server refuses, and what nobody signed in has sent, is the caller's to tell. Rejects when it was
 * neither sent nor stored. After a few seconds of silence it counts as queued, and goes on by itself. `null` only stores
 * it: for the rest of a series, once the network is known to be gone.
 */
export async function sendOrQueue<R>(send: (() => Promise<R>) | null, write: QueuedWrite): Promise<Sent<R>> {
  const { url, body, type, workOrderId, meta, files, fields } = write
  const owner = currentOwner()
  const signedIn = write.signedIn ?? Boolean(storedToken())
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
  const release = OfflineStorage.holdRequest(id)
  const entry: Entry = { id, owner, signedIn, keep, release, isLeft: false }
  const ending = end(send(), entry)
  if (!id || !signedIn) return ending
  let timer: ReturnType<typeof setTimeout> | undefined
  const silence = new Promise<Sent<R>>((resolve) => {
    timer = setTimeout(() => {
      entry.isLeft = true
      release()
      resolve({ queued: id })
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

async function end<R>(sending: Promise<R>, entry: Entry): Promise<Sent<R>> {
  const { id, owner, release } = entry
  try {
    const sent = await sending
    // One that the device won't let go of is at least not sent again from here.
    if (id) await OfflineStorage.completeRequest(id, owner).then(release, () => {})
    return { sent }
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

/** A body that can't be read counts as empty: the entry is still shown, and still sent. */
function bodyOf(entry: OfflineRequest): Record<string, unknown> {
  try {
    const body: unknown = JSON.parse(entry.body)
    return typeof body === 'object' && body !== null ? (body as Record<string, unknown>) : {}
  } catch {
    return {}
  }
}
