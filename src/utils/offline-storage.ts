/** What must outlive a lost network or a restart: queued writes, drafts, and copies of server records. */
import * as store from '@/platform/store'
import type { Equipment, Off, OfflineDraft, OfflineRequest, WorkOrder } from '@/types'
import { getWorkingUserId } from './current-user'
import { kindOf, statusOf } from './failure'
import { writeLog } from './log'
import { isRefusal, replay, withSameValues, type Sender } from './offline-replay'
import { resolveRequestTenantId } from './session-headers'

const storageKeys = {
  offlineQueue: 'kalvio_offline_queue',
  drafts: 'kalvio_drafts',
  workOrders: 'kalvio_work_orders',
  equipments: 'kalvio_equipments',
  inspectionTemplates: 'kalvio_inspection_templates',
  inspectionTasks: 'kalvio_inspection_tasks',
} as const

type ListName = keyof typeof storageKeys
type ListKey = (typeof storageKeys)[ListName]

const maxRetries = 3
const week = 604_800_000

const log = (level: 'log' | 'warn' | 'error', text: string, ...parts: unknown[]) =>
  writeLog(level, 'utils/offline-storage', `[OfflineStorage] ${text}`, ...parts)

/** The stored list, or undefined when what is stored is none. */
function parseList<T>(value: unknown): T[] | undefined {
  if (value === undefined || value === null || value === '') return []
  try {
    const list: unknown = typeof value === 'string' ? JSON.parse(value) : value
    return Array.isArray(list) ? (list as T[]) : undefined
  } catch {
    return undefined
  }
}

function readList<T>(key: ListKey): T[] {
  const list = parseList<T>(store.get(key))
  if (!list) log('error', '读取数据失败:', key)
  return list ?? []
}

/** Rejects when the device refuses to store. A damaged list is set aside first: it may hold somebody's work. */
async function change<T>(key: ListKey, edit: (list: T[]) => T[]): Promise<void> {
  const before = store.get(key)
  if (!parseList(before)) {
    log('error', '读取数据失败:', key)
    store.set(`${key}:damaged`, before)
  }
  store.update(key, (stored) => JSON.stringify(edit(parseList<T>(stored) ?? [])))
  try {
    await store.flush(key)
  } catch (error) {
    log('error', '保存数据失败:', key)
    throw error
  }
}

/** Puts the entry in the place of the one with the same id, else at the end. */
function put<T>(list: T[], entry: T, isSame: (other: T) => boolean): T[] {
  const index = list.findIndex(isSame)
  return index < 0 ? [...list, entry] : list.with(index, entry)
}

/** A copy that can be stored as JSON. What can't be written is left out, the rest survives. */
export function cleanDataForStorage<T>(value: T, above: readonly unknown[] = []): T {
  if (typeof value !== 'object' || value === null) return value
  try {
    return JSON.parse(JSON.stringify(value)) as T
  } catch (error) {
    log('error', '数据清理失败:', error)
    return salvage(value, above) as T
  }
}

/** `above` holds what leads to the value: going back to it would never end. */
function salvage(value: object, above: readonly unknown[]): unknown {
  if (above.includes(value)) return undefined
  const inside = [...above, value]
  if (Array.isArray(value)) return value.map((each) => cleanDataForStorage<unknown>(each, inside))
  const kept = Object.entries(value).flatMap(([name, field]) => {
    try {
      const text = JSON.stringify(field)
      return text === undefined ? [] : [[name, JSON.parse(text)]]
    } catch {
      return Array.isArray(field) ? [[name, salvage(field, inside)]] : []
    }
  })
  return Object.fromEntries(kept)
}

// --- Whose entry it is

export interface Owner {
  userId?: string
  tenantId?: string
}

/** Take it before a request goes out: user or tenant may be others when the write is queued. */
export const currentOwner = (): Owner => ({
  userId: getWorkingUserId() ?? undefined,
  tenantId: resolveRequestTenantId(),
})

/** Entries of somebody else wait until they are back. Those without a stamp are everybody's. */
function isOwn({ userId, tenantId }: Owner): boolean {
  const current = currentOwner()
  return (!userId || userId === current.userId) && (!tenantId || tenantId === current.tenantId)
}

// --- Queued writes

const letters = '0123456789abcdefghijklmnopqrstuvwxyz'
const randomText = () => Array.from({ length: 9 }, () => letters[Math.floor(Math.random() * 36)]).join('')

/** Answers the entry's id. Rejects when it could not be kept. */
async function addOfflineRequest(
  url: string,
  method: string,
  headers: Record<string, string>,
  body: string,
  metadata: OfflineRequest['metadata'],
): Promise<string> {
  const entry: OfflineRequest = {
    id: `req_${Date.now()}_${randomText()}`,
    url,
    method,
    headers: Object.fromEntries(
      Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'authorization'),
    ),
    body,
    metadata: { ...currentOwner(), ...metadata },
    timestamp: Date.now(),
    status: 'pending',
    retryCount: 0,
  }
  await change<OfflineRequest>(storageKeys.offlineQueue, (queue) => [...queue, entry])
  log('log', '添加离线请求:', entry.id)
  return entry.id
}

/** Not to be sent from the queue: on their way already, or done with though a full device won't let go of them. */
const held = new Set<string>()

/** What the current user still has to send in the current tenant. */
async function getPendingRequests(): Promise<OfflineRequest[]> {
  const queue = readList<OfflineRequest>(storageKeys.offlineQueue)
  return queue.filter(
    (entry) => entry.status === 'pending' && !held.has(entry.id) && isOwn(entry.metadata ?? {}),
  )
}

/** Keeps a write that is being sent by itself from going out with the queue, until it is released. */
function holdRequest(id: string): Off {
  held.add(id)
  return () => void held.delete(id)
}

const updateRequest = (id: string, fields: Partial<OfflineRequest>): Promise<void> =>
  change<OfflineRequest>(storageKeys.offlineQueue, (queue) =>
    queue.map((entry) => (entry.id === id ? { ...entry, ...fields } : entry)),
  )

const updateRequestStatus = (id: string, status: OfflineRequest['status'], error: string | null = null) =>
  updateRequest(id, { status, error, lastAttempt: Date.now() })

function removeRequest(id: string): Promise<void> {
  held.add(id)
  return change<OfflineRequest>(storageKeys.offlineQueue, (queue) => queue.filter((entry) => entry.id !== id))
}

const clearOfflineQueue = (): Promise<void> => change(storageKeys.offlineQueue, () => [])

export interface SyncResult {
  successCount: number
  failCount: number
}

let running: Promise<SyncResult> | null = null

/** Sends what waits, one after another. Asked for again meanwhile, it sends nothing twice. */
function syncOfflineRequests(auth: Sender): Promise<SyncResult> {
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
    const entry = (await getPendingRequests()).find((other) => other.id === id)
    if (!entry) continue
    try {
      failCount += await replay(entry, auth, (fields) => note(id, fields))
    } catch (error) {
      failCount++
      const status = statusOf(error)
      const message = error instanceof Error ? error.message : String(error)
      log('error', '同步失败:', id, message)
      await noteFailure(entry, isRefusal(status), message)
      // Signed out, the others would go out without a token; and each would wait a minute for a silent server.
      if (status === 401 || kindOf(error) === 'timeout') break
      continue
    }
    successCount++
    await completeRequest(id)
    log('log', '同步成功:', id)
  }
  log('log', `同步完成: 成功 ${successCount} 个, 失败 ${failCount} 个`)
  return { successCount, failCount }
}

/** A full device keeps no notes, but that is no reason to keep the writes from the server. */
const note = (id: string, fields: Partial<OfflineRequest>) => updateRequest(id, fields).catch(() => {})

/** Only a refusal counts against a write: a cellar without network must not use up its tries. */
async function noteFailure({ id, ...entry }: OfflineRequest, refused: boolean, error: string): Promise<void> {
  const retryCount = entry.retryCount + (refused ? 1 : 0)
  const status = retryCount >= maxRetries ? 'failed' : 'pending'
  await note(id, { retryCount, status, error, lastAttempt: Date.now() })
}

/** Removes what the server has. It lists one more such record now, which is none of those that still wait. */
async function completeRequest(id: string): Promise<void> {
  held.add(id)
  await change<OfflineRequest>(storageKeys.offlineQueue, (queue) => {
    const done = queue.find((entry) => entry.id === id)
    return queue.filter((entry) => entry !== done).map((entry) => (done ? countedIn(entry, done) : entry))
  }).catch(() => {})
}

function countedIn(entry: OfflineRequest, done: OfflineRequest): OfflineRequest {
  const { arrival } = entry.metadata ?? {}
  if (!arrival || !done.metadata.arrival || entry.url !== done.url) return entry
  if (!withSameValues([JSON.parse(entry.body)], JSON.parse(done.body), arrival.fields).length) return entry
  return { ...entry, metadata: { ...entry.metadata, arrival: { ...arrival, before: arrival.before + 1 } } }
}

// --- Drafts

const readDrafts = <T = unknown>() =>
  readList<OfflineDraft<T>>(storageKeys.drafts).filter((draft) => isOwn(draft))

/** Somebody else's draft of the same record is another draft. */
const isDraft = (id: string) => (draft: OfflineDraft) => draft.id === id && isOwn(draft)

/** Answers the draft's id. Rejects when it could not be kept. */
async function saveDraft(type: string, data: unknown, id?: string | null): Promise<string> {
  const now = Date.now()
  const draftId = id || `${type}_${now}`
  await change<OfflineDraft>(storageKeys.drafts, (drafts) => {
    const before = drafts.find(isDraft(draftId))
    const draft: OfflineDraft = {
      id: draftId,
      type,
      data: cleanDataForStorage(data),
      timestamp: now,
      syncedToServer: false,
      syncedAt: null,
      lastSyncError: before?.lastSyncError ?? null,
      ...currentOwner(),
    }
    return put(drafts, draft, isDraft(draftId))
  })
  log('log', '草稿已保存:', draftId)
  return draftId
}

async function getDraft<T = unknown>(id: string): Promise<OfflineDraft<T> | null> {
  return readDrafts<T>().find(isDraft(id)) ?? null
}

const getAllDrafts = async (): Promise<OfflineDraft[]> => readDrafts()

const getDraftsByType = async (type: string): Promise<OfflineDraft[]> =>
  readDrafts().filter((draft) => draft.type === type)

const getUnsyncedDrafts = async (): Promise<OfflineDraft[]> =>
  readDrafts().filter((draft) => draft.syncedToServer !== true)

/** False when there is no such draft. */
async function markDraftSyncStatus(
  id: string,
  synced: boolean,
  error: string | null = null,
): Promise<boolean> {
  const before = id ? await getDraft(id) : null
  if (!before) return false
  const now = Date.now()
  const state = synced
    ? { syncedToServer: true, syncedAt: now, lastSyncError: null }
    : {
        syncedToServer: false,
        syncedAt: null,
        lastSyncError: error ?? before.lastSyncError ?? null,
        timestamp: now,
      }
  await change<OfflineDraft>(storageKeys.drafts, (drafts) =>
    put(drafts, { ...before, ...state }, isDraft(id)),
  )
  return true
}

async function deleteDraft(id: string): Promise<void> {
  await change<OfflineDraft>(storageKeys.drafts, (drafts) => drafts.filter((draft) => !isDraft(id)(draft)))
  log('log', '草稿已删除:', id)
}

// --- Copies of server records

type Cached<T> = T & { timestamp?: number }

function recordCache<T extends object>(key: ListKey, idField: string, word: string) {
  const idOf = (record: T) => (record as Record<string, unknown>)[idField]
  const readAll = async (): Promise<Cached<T>[]> => readList<Cached<T>>(key)
  return {
    async cache(records: readonly T[]): Promise<void> {
      const usable = records.filter((record) => {
        if (!idOf(record)) log('warn', `${word}缺少 ${idField}，跳过`)
        return Boolean(idOf(record))
      })
      await change<Cached<T>>(key, (list) =>
        usable.reduce((all, record) => {
          const copy = { ...cleanDataForStorage(record), timestamp: Date.now() }
          return put<Cached<T>>(all, copy, (other) => idOf(other) === idOf(record))
        }, list),
      )
      log('log', `${word}缓存完成: 成功 ${usable.length} 个, 失败 ${records.length - usable.length} 个`)
    },
    readAll,
    read: async (id: string): Promise<Cached<T> | null> =>
      (await readAll()).find((record) => idOf(record) === id) ?? null,
  }
}

const workOrders = recordCache<WorkOrder>(storageKeys.workOrders, 'work_order_id', '工单')
const equipments = recordCache<Equipment>(storageKeys.equipments, 'equipment_id', '设备')
const templates = recordCache<object>(storageKeys.inspectionTemplates, 'template_id', '点检模板')
const tasks = recordCache<object>(storageKeys.inspectionTasks, 'task_id', '点检任务')

/** Drops copies older than a week. Queue and drafts never expire. */
async function cleanExpiredCache(maxAge = week): Promise<void> {
  const { workOrders: orders, equipments: devices, inspectionTemplates, inspectionTasks } = storageKeys
  for (const key of [orders, devices, inspectionTemplates, inspectionTasks]) {
    const isFresh = ({ timestamp }: Cached<object>) => !timestamp || Date.now() - timestamp <= maxAge
    if (readList<Cached<object>>(key).every(isFresh)) continue
    await change<Cached<object>>(key, (list) => list.filter(isFresh))
  }
  log('log', '过期缓存已清理')
}

// --- The whole store

/** Entries and characters of each list. */
async function getStorageInfo(): Promise<Record<ListName, { count: number; size: number }>> {
  const info = Object.entries(storageKeys).map(([name, key]) => {
    const list = readList(key)
    return [name, { count: list.length, size: JSON.stringify(list).length }]
  })
  return Object.fromEntries(info) as Record<ListName, { count: number; size: number }>
}

/** The user's unsent writes and drafts go too. Those of others on this phone are not theirs to delete. */
async function clearAll(): Promise<void> {
  const queue = readList<OfflineRequest>(storageKeys.offlineQueue).filter(({ metadata }) => !isOwn(metadata))
  const saved = readList<OfflineDraft>(storageKeys.drafts).filter((draft) => !isOwn(draft))
  for (const key of Object.values(storageKeys)) {
    store.remove(key)
    store.remove(`${key}:damaged`)
  }
  if (queue.length) store.set(storageKeys.offlineQueue, JSON.stringify(queue))
  if (saved.length) store.set(storageKeys.drafts, JSON.stringify(saved))
  await store.flush()
  log('log', '所有缓存已清空')
}

export const OfflineStorage = {
  storageKeys,
  addOfflineRequest,
  getPendingRequests,
  updateRequestStatus,
  removeRequest,
  completeRequest,
  holdRequest,
  clearOfflineQueue,
  syncOfflineRequests,
  saveDraft,
  getDraft,
  getDraftsByType,
  getAllDrafts,
  getUnsyncedDrafts,
  markDraftSyncStatus,
  deleteDraft,
  cacheWorkOrders: workOrders.cache,
  getCachedWorkOrders: workOrders.readAll,
  getCachedWorkOrder: workOrders.read,
  cacheEquipments: equipments.cache,
  getCachedEquipments: equipments.readAll,
  getCachedEquipment: equipments.read,
  cacheInspectionTemplates: templates.cache,
  getCachedInspectionTemplates: templates.readAll,
  cacheInspectionTasks: tasks.cache,
  getCachedInspectionTasks: tasks.readAll,
  cleanExpiredCache,
  getStorageInfo,
  clearAll,
  cleanDataForStorage,
}
