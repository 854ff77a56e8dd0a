/** Writes that wait for the server, each for its user and tenant. */
import * as database from '@/platform/storage/database'
import { serverAhead } from '@/platform/network/server-clock'
import type { Attempt, Off, OfflineRequest, Owner, QueuedFile, SentWrite } from '@/types'
import { mayHaveArrived } from '../server/failure'
import { writeLog } from '../log'
import { path } from '../server/address'
import { isEqualWrite } from './arrival'
import { firstText } from '../server/replies'
import { currentOwner } from '../session/owner'

const kind = 'kalvio_offline_queue'

/** Until then a server that is silent may still answer. */
export const sendTimeout = 60_000
/** What the server has received it may save a moment later. */
export const grace = 5000

const letters = '0123456789abcdefghijklmnopqrstuvwxyz'
const randomText = () => Array.from({ length: 9 }, () => letters[Math.floor(Math.random() * 36)]).join('')

/** A try that begins now. Whoever finds it, after the app was closed or in another tab, leaves it alone until its end. */
export const newAttempt = (): Attempt => ({
  from: Date.now(),
  to: Date.now() + sendTimeout + grace,
  ahead: serverAhead(),
})

/** How many ms its last try still has. A clock that was set back doesn't make them more. */
export function timeLeft({ attempt }: Pick<OfflineRequest, 'attempt'>): number {
  const now = Date.now()
  return !attempt || now < attempt.from ? 0 : Math.max(0, attempt.to - now)
}

const newId = () => `req_${Date.now()}_${randomText()}`

/** Answers the entry's id. Rejects when it could not be kept. */
export async function addOfflineRequest(
  url: string,
  method: string,
  headers: Record<string, string>,
  body: string,
  metadata: OfflineRequest['metadata'],
  more: Pick<OfflineRequest, 'attempt' | 'fields'> = {},
  owner: Owner = currentOwner(),
): Promise<string> {
  const now = Date.now()
  const entry: OfflineRequest = {
    id: newId(),
    url,
    method,
    headers: Object.fromEntries(
      Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'authorization'),
    ),
    body,
    metadata,
    timestamp: now,
    status: 'pending',
    retryCount: 0,
    ...more,
  }
  await database.change((open) => open(kind, owner).put(entry.id, entry))
  writeLog('log', 'utils/offline-storage', '[OfflineStorage] 添加离线请求:', entry.id)
  return entry.id
}

/** On their way from a screen, which tells how they ended. */
const onTheirWay = new Set<string>()

export function holdRequest(id: string): Off {
  onTheirWay.add(id)
  return () => void onTheirWay.delete(id)
}

/** All of them, in the order in which they were made. */
export const readQueue = (owner: Owner): Promise<OfflineRequest[]> =>
  database.read((open) => open(kind, owner).list())

const withStatus = async (status: OfflineRequest['status']): Promise<OfflineRequest[]> =>
  (await readQueue(currentOwner())).filter((entry) => entry.status === status && !onTheirWay.has(entry.id))

/** What the current user still has to send in the current tenant. */
export const getPendingRequests = () => withStatus('pending')

/** What the server has refused three times: the user decides. */
export const getFailedRequests = () => withStatus('failed')

/** Changes an entry by what is stored of it. `undefined` leaves it as it is; so does an entry that is gone. */
export const changeRequest = (
  id: string,
  edit: (entry: OfflineRequest) => Partial<OfflineRequest> | undefined,
  owner: Owner = currentOwner(),
): Promise<OfflineRequest | undefined> =>
  database.change(async (open) => {
    const queue = open(kind, owner)
    const entry = await queue.get(id)
    const fields = entry && edit(entry)
    if (!fields) return undefined
    const next = { ...entry, ...fields }
    await queue.put(id, next)
    return next
  })

/**
 * What is left of a try that has failed: nothing when it was refused. Without an answer it may have arrived, also when
 * the phone says that it has no network, and until the server has had time to save it nobody can tell.
 */
function attemptAfter(attempt: Attempt | undefined, error: unknown): Attempt | undefined {
  if (!mayHaveArrived(error) || !attempt) return undefined
  return { ...attempt, to: Math.min(attempt.to, Date.now() + grace) }
}

export async function endAttempt(id: string, error: unknown, owner: Owner): Promise<void> {
  const edit = ({ attempt }: OfflineRequest) => ({ attempt: attemptAfter(attempt, error) })
  await changeRequest(id, edit, owner).catch(() => {})
}

/** Why a try has failed, for whoever looks at what waits. */
export const reasonOf = (problem: unknown): Pick<OfflineRequest, 'error' | 'code'> => ({
  // Of a file, the message tells only that it was refused.
  error:
    firstText(problem, ['detail.message']) || (problem instanceof Error ? problem.message : String(problem)),
  code: firstText(problem, ['detail.detail']) || undefined,
})

/** The server refuses a write whose form nobody looks at any more: the profile tells it, with the reason. */
export async function refuseRequest(id: string, problem: unknown, owner: Owner): Promise<void> {
  const edit = () =>
    ({ status: 'failed', ...reasonOf(problem), lastAttempt: Date.now(), attempt: undefined }) as const
  await changeRequest(id, edit, owner).catch(() => {})
}

/**
 * The server refuses a picture of an order: nobody could take it again. It stays beside the others of that order, and the
 * profile tells why. False when the phone has no room for that.
 */
export const refusePicture = (
  workOrderId: string,
  { file, kind: sort }: QueuedFile,
  problem: unknown,
): Promise<boolean> =>
  database
    .change(async (open) => {
      const queue = open(kind, currentOwner())
      const before = (await queue.list()).find(
        ({ status, metadata }) =>
          status === 'failed' && metadata.type === 'photo' && metadata.workOrderId === workOrderId,
      )
      const files = [...(before?.metadata.files ?? []), { file, kind: sort }]
      const now = Date.now()
      const entry: OfflineRequest = {
        id: newId(),
        url: path`/api/v1/work-orders/${workOrderId}/attachments`,
        method: 'POST',
        headers: {},
        body: '{}',
        timestamp: now,
        retryCount: 0,
        ...before,
        ...reasonOf(problem),
        metadata: { type: 'photo', workOrderId, files },
        status: 'failed',
        lastAttempt: now,
      }
      await queue.put(entry.id, entry)
      return true
    })
    .catch(() => false)

export async function updateRequestStatus(
  id: string,
  status: OfflineRequest['status'],
  error: string | null = null,
): Promise<void> {
  await changeRequest(id, () => ({ status, error, lastAttempt: Date.now() }))
}

export const removeRequest = (id: string, owner: Owner = currentOwner()): Promise<void> =>
  database.change((open) => open(kind, owner).remove(id))

export const clearOfflineQueue = (): Promise<void> =>
  database.change((open) => open(kind, currentOwner()).clear())

const remembered = 600_000

/** The server has it. For a while it is remembered, so that an equal write that waits doesn't take its record. */
export const completeRequest = (id: string, owner: Owner = currentOwner()): Promise<void> =>
  database
    .change(async (open) => {
      const queue = open(kind, owner)
      const sent = open('sent_writes', owner)
      const done = await queue.get(id)
      await queue.remove(id)
      if (!done?.attempt || !done.fields) return
      const { url, body, fields, attempt } = done
      const now = Date.now()
      await sent.put(id, { id, url, body, fields, attempt: { ...attempt, to: Math.min(attempt.to, now) } })
      const waiting = await queue.list()
      const old = (await sent.list()).filter(
        (write) =>
          write.attempt.to < now - remembered && !waiting.some((entry) => isEqualWrite(entry, write)),
      )
      await Promise.all(old.map((write) => sent.remove(write.id)))
    })
    // A full device has no room to remember, but the removal needs none.
    .catch(() => removeRequest(id, owner))

export const readSentWrites = (owner: Owner): Promise<SentWrite[]> =>
  database.read((open) => open('sent_writes', owner).list())
