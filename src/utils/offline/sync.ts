/** Sends what waits, one write after another, and none twice. */
import { inOneTab } from '@/platform/storage/one-tab'
import type { OfflineRequest, Owner } from '@/types'
import { storedUser } from '../session/current-user'
import { isRefusal, kindOf, statusOf } from '../server/failure'
import { path } from '../server/address'
import { writeLog } from '../log'
import { hasArrived, isEqualWrite } from './arrival'
import { findFile, sendPictures, type PhotosSent } from './pictures'
import {
  changeRequest,
  completeRequest,
  endAttempt,
  getPendingRequests,
  grace,
  newAttempt,
  holdRequest,
  readQueue,
  readSentWrites,
  reasonOf,
  sendTimeout,
  timeLeft,
} from './requests'
import { currentOwner, isAtWork } from '../session/owner'
import { firstText, readList } from '../server/replies'

const maxRetries = 3
const none: PhotosSent = { missing: 0, waiting: 0 }

const log = (level: 'log' | 'error', text: string, ...parts: unknown[]) =>
  writeLog(level, 'utils/offline-storage', `[OfflineStorage] ${text}`, ...parts)

interface Sender {
  request(
    path: string,
    options?: { method: string; data: string; header: Record<string, string>; timeout: number },
  ): Promise<unknown>
}

/** With the pictures that the server doesn't have, if there are any. */
export interface SyncResult extends Partial<PhotosSent> {
  successCount: number
  failCount: number
  /** Left alone: a try of theirs may still arrive, or another tab is sending them. */
  waitCount: number
}

/** What was asked for last: the others wait for those before them. */
let latest: { only?: readonly string[]; result: Promise<SyncResult> } | null = null

/**
 * Sends the user's waiting writes, or only those with these ids. What is under way already for others goes first: it
 * knows nothing of these.
 */
export function syncOfflineRequests(auth: Sender, only?: readonly string[]): Promise<SyncResult> {
  const before = latest
  if (before && !before.only && !only) return before.result
  const work = async () => {
    await before?.result.catch(() => {})
    const sent = await inOneTab('kalvio-queue', () => sendWaiting(auth, only))
    return sent ?? { successCount: 0, failCount: 0, waitCount: (await getPendingRequests()).length }
  }
  const result = work().finally(() => {
    if (latest === own) latest = null
  })
  const own = { only, result }
  latest = own
  return result
}

async function sendWaiting(auth: Sender, only?: readonly string[]): Promise<SyncResult> {
  const waiting = (await getPendingRequests()).filter(({ id }) => !only || only.includes(id))
  const owner = currentOwner()
  const result: SyncResult = { successCount: 0, failCount: 0, waitCount: 0 }
  log('log', '开始同步离线请求, 待同步数量:', waiting.length)
  for (const { id } of waiting) {
    // Somebody else may have signed in meanwhile: they would send it in their name.
    if (!isAtWork(owner)) break
    try {
      const outcome = await sendOne(id, auth, owner)
      if (outcome === 'later') result.waitCount++
      if (typeof outcome === 'string') continue
      if (!outcome.isEmpty) result.successCount++
      for (const kind of ['missing', 'waiting'] as const) {
        result.failCount += outcome[kind]
        if (outcome[kind]) result[kind] = (result[kind] ?? 0) + outcome[kind]
      }
      log('log', '同步成功:', id)
    } catch (error) {
      result.failCount++
      await noteFailure(id, error, owner)
      // Signed out, the others would go out without a token; and each would wait a minute for a silent server.
      if (statusOf(error) === 401 || kindOf(error) === 'timeout') break
    }
  }
  log('log', `同步完成: 成功 ${result.successCount} 个, 失败 ${result.failCount} 个`)
  return result
}

interface Done extends PhotosSent {
  /** None of its pictures has arrived. */
  isEmpty?: boolean
}
type Outcome = Done | 'later' | 'gone'

/** Rejects when the write has to wait for another time. */
async function sendOne(id: string, auth: Sender, owner: Owner): Promise<Outcome> {
  const found = await look(id, owner)
  if (!found) return 'gone'
  if (found.left > grace) return 'later'
  if (found.left) await new Promise((resolve) => setTimeout(resolve, found.left))
  if (!isAtWork(owner)) return 'later'

  const { attempt, fields, url, metadata } = found.entry
  if (attempt && (await isRated(found.entry, auth))) {
    await completeRequest(id, owner)
    return none
  }
  // Before its pictures it hasn't left.
  if (attempt && fields && !metadata.files?.length) {
    const records = readList<Record<string, unknown>>(await auth.request(url))
    // Meanwhile an equal one may have been sent from a screen: one of the records is then its.
    const now = await look(id, owner)
    if (!now) return 'gone'
    if (now.left) return 'later'
    const sent = await readSentWrites(owner)
    if (hasArrived(now.entry, records, { user: storedUser() ?? {}, sent })) {
      await completeRequest(id, owner)
      return none
    }
  }
  const { body, missing, waiting } = await sendFiles(found.entry, auth, owner)
  if (metadata.type === 'photo') {
    await completeRequest(id, owner)
    return { missing, waiting, isEmpty: missing + waiting === metadata.files?.length }
  }
  return (await send({ ...found.entry, body }, auth, owner)) ? { missing, waiting } : 'later'
}

/** A picture that was tried without an answer is looked for among the files of its order. */
async function sendFiles(entry: OfflineRequest, auth: Sender, owner: Owner) {
  const { id, metadata } = entry
  const [first] = metadata.files ?? []
  if (!first) return { body: entry.body, ...none }
  const found = entry.attempt && findFile(await readFiles(metadata.workOrderId, auth), first.file)
  const note = (fields: Partial<OfflineRequest>) => changeRequest(id, () => fields, owner).catch(() => {})
  await note({ attempt: newAttempt() })
  const keep = async (done: Partial<OfflineRequest>) => {
    await note({ ...done, attempt: done.metadata?.files?.length ? newAttempt() : undefined })
    if (!isAtWork(owner)) throw new Error('the user has changed')
  }
  try {
    return await sendPictures(entry, keep, found)
  } catch (error) {
    await endAttempt(id, error, owner)
    throw error
  }
}

const readFiles = (order: string, auth: Sender): Promise<unknown> =>
  auth.request(path`/api/v1/work-orders/${order}/attachments`).catch((error: unknown) => {
    // Whoever may send files needn't be allowed to list them.
    if (!isRefusal(statusOf(error))) throw error
  })

/** Ratings stand in no list: the order itself tells whether one has arrived. Sent again it would be refused. */
async function isRated({ url, body, metadata }: OfflineRequest, auth: Sender): Promise<boolean> {
  if (metadata.type !== 'rating') return false
  const order = await auth.request(url.replace(/\/rate$/, ''))
  const own: unknown = JSON.parse(body)
  const holds = (field: string) => firstText(order, [field]).trim() === firstText(own, [field]).trim()
  // A colleague may have given as many stars, with other words.
  return holds('rating') && holds('feedback')
}

/** A waiting entry, and how long a try of it, or of an equal one, may still arrive. */
async function look(id: string, owner: Owner): Promise<{ entry: OfflineRequest; left: number } | null> {
  const queue = await readQueue(owner)
  const entry = queue.find((other) => other.id === id && other.status === 'pending')
  if (!entry) return null
  const trying = queue.filter((other) => other === entry || isEqualWrite(entry, other))
  return { entry, left: Math.max(...trying.map(timeLeft)) }
}

/** False when another tab is sending it. */
async function send(entry: OfflineRequest, auth: Sender, owner: Owner): Promise<boolean> {
  const { id, url, method, headers, body } = entry
  const attempt = newAttempt()
  const begin = (stored: OfflineRequest) =>
    stored.status === 'pending' && !timeLeft(stored) ? { attempt, lastAttempt: attempt.from } : undefined
  // A full device keeps no notes, but that is no reason to keep the write from the server.
  const isFree = await changeRequest(id, begin, owner).catch(() => true)
  if (!isFree) return false
  try {
    await auth.request(url, { method, data: body, header: headers, timeout: sendTimeout })
  } catch (error) {
    await endAttempt(id, error, owner)
    throw error
  }
  // One that the device won't let go of is at least not sent again from here.
  await completeRequest(id, owner).catch(() => holdRequest(id))
  return true
}

/** Only a refusal counts against a write: a cellar without network must not use up its tries. */
async function noteFailure(id: string, problem: unknown, owner: Owner): Promise<void> {
  const reason = reasonOf(problem)
  log('error', '同步失败:', id, reason.error)
  const refusals = isRefusal(statusOf(problem)) ? 1 : 0
  const edit = ({ retryCount }: OfflineRequest): Partial<OfflineRequest> => ({
    retryCount: retryCount + refusals,
    status: retryCount + refusals < maxRetries ? 'pending' : 'failed',
    ...reason,
    lastAttempt: Date.now(),
  })
  await changeRequest(id, edit, owner).catch(() => {})
}

/** The user has seen why the server refuses it, and wants it sent all the same. */
export async function sendAgain(id: string, auth: Sender): Promise<SyncResult> {
  // Refused once more it is back at once.
  await changeRequest(id, () => ({ status: 'pending', retryCount: maxRetries - 1, attempt: undefined }))
  return syncOfflineRequests(auth, [id])
}
