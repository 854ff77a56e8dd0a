/** Writes that must not get lost without a network. */
import * as store from '@/platform/store'
import type { OfflineRequest, OfflineRequestType, QueuedFile } from '@/types'
import { withSameValues } from '@/utils/offline-replay'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner } from '@/utils/owner'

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
   * What the server lists under the same address, and the fields by which a record is this write's. Given, a write
   * that arrived although its reply got lost isn't sent again.
   */
  listed?: { records: readonly object[]; fields: string[] }
  /** Whether somebody was signed in when a series of writes began; without it the moment of the failure counts. */
  signedIn?: boolean
}

export type Sent<R> = { sent: R } | { queued: string } | { refused: unknown }

const refusals = [400, 403, 422]

/**
 * Sends a write; without an answer it waits in the offline queue of this user and tenant. What the server refuses,
 * and what nobody signed in has sent, is the caller's to tell. Rejects when it was neither sent nor stored.
 */
export async function sendOrQueue<R>(send: () => Promise<R>, write: QueuedWrite): Promise<Sent<R>> {
  const { url, body, type, workOrderId, meta, files, listed } = write
  const arrival = listed && {
    fields: listed.fields,
    before: withSameValues(listed.records, body, listed.fields).length,
  }
  const metadata = { ...meta, type, workOrderId, files, arrival }
  const owner = currentOwner()
  const headers = { 'Content-Type': 'application/json' }
  const keep = () =>
    OfflineStorage.addOfflineRequest(url, 'POST', headers, JSON.stringify(body), metadata, owner)

  // Stored before it goes out: the phone may close the app in the middle. A full device needn't keep it from going.
  const id = await keep().catch(() => '')
  const release = OfflineStorage.holdRequest(id)
  let reply: R
  try {
    reply = await send()
  } catch (error) {
    const status = (error as { status?: unknown } | null)?.status
    const signedIn = write.signedIn ?? Boolean(store.get('kalvio_token'))
    if (!signedIn || refusals.includes(Number(status))) {
      if (id) await OfflineStorage.removeRequest(id, owner).catch(() => {})
      return { refused: error }
    }
    release()
    return { queued: id || (await keep()) }
  }
  if (id) await OfflineStorage.completeRequest(id, owner)
  return { sent: reply }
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
