/** Writes that wait for the server, each for its user and tenant. */
import * as database from '@/platform/database'
import type { Off, OfflineRequest, Owner } from '@/types'
import { kindOf, statusOf } from './failure'
import { writeLog } from './log'
import { isRefusal, replay, withSameValues, type Sender } from './offline-replay'
import { currentOwner } from './owner'

const kind = 'kalvio_offline_queue'
const maxRetries = 3

const log = (level: 'log' | 'error', text: string, ...parts: unknown[]) =>
  writeLog(level, 'utils/offline-storage', `[OfflineStorage] ${text}`, ...parts)

const letters = '0123456789abcdefghijklmnopqrstuvwxyz'
const randomText = () => Array.from({ length: 9 }, () => letters[Math.floor(Math.random() * 36)]).join('')

/** Answers the entry's id. Rejects when it could not be kept. */
export async function addOfflineRequest(
  url: string,
  method: string,
  headers: Record<string, string>,
  body: string,
  metadata: OfflineRequest['metadata'],
  owner: Owner = currentOwner(),
): Promise<string> {
  const now = Date.now()
  const entry: OfflineRequest = {
    id: `req_${now}_${randomText()}`,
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
  }
  await database.change((open) => open(kind, owner).put(entry.id, entry))
  log('log', '添加离线请求:', entry.id)
  return entry.id
}

/** Not to be sent from the queue: on their way already, or done with though the device won't let go of them. */
const held = new Set<string>()

/** What the current user still has to send in the current tenant, in the order in which it was made. */
export async function getPendingRequests(): Promise<OfflineRequest[]> {
  const queue = await database.read((open) => open(kind, currentOwner()).list())
  return queue.filter((entry) => entry.status === 'pending' && !held.has(entry.id))
}

/** Keeps a write that is being sent by itself from going out with the queue, until it is released. */
export function holdRequest(id: string): Off {
  held.add(id)
  return () => void held.delete(id)
}

const updateRequest = (id: string, fields: Partial<OfflineRequest>, owner: Owner): Promise<void> =>
  database.change(async (open) => {
    const entry = await open(kind, owner).get(id)
    if (entry) await open(kind, owner).put(id, { ...entry, ...fields })
  })

export const updateRequestStatus = (
  id: string,
  status: OfflineRequest['status'],
  error: string | null = null,
) => updateRequest(id, { status, error, lastAttempt: Date.now() }, currentOwner())

export function removeRequest(id: string, owner: Owner = currentOwner()): Promise<void> {
  held.add(id)
  return database.change((open) => open(kind, owner).remove(id))
}

export const clearOfflineQueue = (): Promise<void> =>
  database.change((open) => open(kind, currentOwner()).clear())

export interface SyncResult {
  successCount: number
  failCount: number
}

let running: Promise<SyncResult> | null = null

/** Sends what waits, one after another. Asked for again meanwhile, it sends nothing twice. */
export function syncOfflineRequests(auth: Sender): Promise<SyncResult> {
  running ??= sendWaiting(auth).finally(() => {
    running = null
  })
  return running
}

async function sendWaiting(auth: Sender): Promise<SyncResult> {
  const waiting = await getPendingRequests()
  log('log', '开始同步离线请求, 待同步数量:', waiting.length)
  let successCount = 0
  let failCount = 0
  for (const { id } of waiting) {
    // Meanwhile somebody else may have signed in, the queue been emptied, or another tab have sent it.
    const owner = currentOwner()
    const entry = (await getPendingRequests()).find((other) => other.id === id)
    if (!entry) continue
    try {
      failCount += await replay(entry, auth, (fields) => note(id, fields, owner))
    } catch (error) {
      failCount++
      const status = statusOf(error)
      const message = error instanceof Error ? error.message : String(error)
      log('error', '同步失败:', id, message)
      await noteFailure(entry, isRefusal(status), message, owner)
      // Signed out, the others would go out without a token; and each would wait a minute for a silent server.
      if (status === 401 || kindOf(error) === 'timeout') break
      continue
    }
    successCount++
    await completeRequest(id, owner)
    log('log', '同步成功:', id)
  }
  log('log', `同步完成: 成功 ${successCount} 个, 失败 ${failCount} 个`)
  return { successCount, failCount }
}

/** A full device keeps no notes, but that is no reason to keep the writes from the server. */
const note = (id: string, fields: Partial<OfflineRequest>, owner: Owner) =>
  updateRequest(id, fields, owner).catch(() => {})

/** Only a refusal counts against a write: a cellar without network must not use up its tries. */
async function noteFailure({ id, ...entry }: OfflineRequest, refused: boolean, error: string, owner: Owner) {
  const retryCount = entry.retryCount + (refused ? 1 : 0)
  const status = retryCount >= maxRetries ? 'failed' : 'pending'
  await note(id, { retryCount, status, error, lastAttempt: Date.now() }, owner)
}

/** Removes what the server has. It lists one more such record now, which is none of those that still wait. */
export async function completeRequest(id: string, owner: Owner = currentOwner()): Promise<void> {
  held.add(id)
  await database
    .change(async (open) => {
      const queue = open(kind, owner)
      const done = await queue.get(id)
      if (!done) return
      await queue.remove(id)
      const others = await queue.list()
      await Promise.all(
        others.map((entry) => {
          const next = countedIn(entry, done)
          return next === entry ? undefined : queue.put(entry.id, next)
        }),
      )
    })
    .catch(() => {})
}

function countedIn(entry: OfflineRequest, done: OfflineRequest): OfflineRequest {
  const { arrival } = entry.metadata ?? {}
  if (!arrival || !done.metadata.arrival || entry.url !== done.url) return entry
  if (!withSameValues([JSON.parse(entry.body)], JSON.parse(done.body), arrival.fields).length) return entry
  return { ...entry, metadata: { ...entry.metadata, arrival: { ...arrival, before: arrival.before + 1 } } }
}
