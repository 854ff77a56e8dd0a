/** Copies of what the server knows: with them orders open without a network. */
import { removeSent, removeUnused } from '@/platform/device/files'
import * as database from '@/platform/storage/database'
import * as store from '@/platform/storage/store'
import type { Equipment, Owner, WorkOrder } from '@/types'
import { writeLog } from '../log'
import { currentOwner } from '../session/owner'
import { cleanDataForStorage } from './storable'

const day = 86_400_000
const week = 7 * day
const month = 30 * day

const log = (level: 'log' | 'warn', text: string, ...parts: unknown[]) =>
  writeLog(level, 'utils/offline-storage', `[OfflineStorage] ${text}`, ...parts)

type Copy<T> = T & { timestamp?: number }
type CopyKind =
  | 'kalvio_work_orders'
  | 'kalvio_equipments'
  | 'kalvio_inspection_templates'
  | 'kalvio_inspection_tasks'

const lists = 'read_lists'

function copies<T extends object>(kind: CopyKind, idField: string, word: string) {
  const idOf = (record: T) => (record as Record<string, unknown>)[idField]
  return {
    async cache(records: readonly T[]): Promise<void> {
      const usable = records.filter((record) => {
        if (!idOf(record)) log('warn', `${word}缺少 ${idField}，跳过`)
        return Boolean(idOf(record))
      })
      const timestamp = Date.now()
      await database.change(async (open) => {
        const shelf = open(kind, currentOwner())
        for (const record of usable) {
          await shelf.put(String(idOf(record)), { ...cleanDataForStorage(record), timestamp } as never)
        }
      })
      log('log', `${word}缓存完成: 成功 ${usable.length} 个, 失败 ${records.length - usable.length} 个`)
    },
    readAll: () => database.read((open) => open(kind, currentOwner()).list()) as Promise<Copy<T>[]>,
    async read(id: string): Promise<Copy<T> | null> {
      const found = await database.read((open) => open(kind, currentOwner()).get(id))
      return (found as Copy<T> | undefined) ?? null
    },
    drop: (id: string): Promise<void> => database.change((open) => open(kind, currentOwner()).remove(id)),
  }
}

export const workOrders = copies<WorkOrder>('kalvio_work_orders', 'work_order_id', '工单')
export const equipments = copies<Equipment>('kalvio_equipments', 'equipment_id', '设备')
export const templates = copies<object>('kalvio_inspection_templates', 'template_id', '点检模板')
export const tasks = copies<object>('kalvio_inspection_tasks', 'task_id', '点检任务')

/** Thousands at once would block the device for seconds. Answers whether any went. */
async function inPortions(remove: () => Promise<boolean>): Promise<boolean> {
  if (!(await remove())) return false
  while (await remove());
  return true
}

/** Drops copies older than a week, whoever's they are, and answers whether any went. What was entered never expires. */
export async function cleanExpiredCache(): Promise<boolean> {
  const before = Date.now() - week
  const kinds = [
    lists,
    'kalvio_work_orders',
    'kalvio_equipments',
    'kalvio_inspection_templates',
    'kalvio_inspection_tasks',
  ] as const
  let removed = false
  for (const kind of kinds) {
    const portion = async () => (await database.removeOldest(kind, { before, most: 500 })) > 0
    removed = (await inPortions(portion)) || removed
  }
  log('log', '过期缓存已清理')
  return removed
}

// --- Lists as they were read last: a screen shows them until the server answers, and without a network

interface KeptReply<T> {
  value: T
  /** When the server told it. */
  readAt: number
}

/** Nobody waits for it, and a full device does without. `undefined` removes it. */
export function keepReply(
  name: string,
  value: unknown,
  { owner = currentOwner(), readAt = Date.now() }: { owner?: Owner; readAt?: number } = {},
): void {
  database
    .change((open) =>
      value === undefined
        ? open(lists, owner).remove(name)
        : open(lists, owner).put(name, { value: cleanDataForStorage(value), readAt }),
    )
    .catch((error: unknown) => log('warn', 'list not kept:', name, error))
}

export async function keptReply<T>(
  name: string,
  owner: Owner = currentOwner(),
): Promise<KeptReply<T> | undefined> {
  try {
    return (await database.read((open) => open(lists, owner).get(name))) as KeptReply<T> | undefined
  } catch (error) {
    log('warn', 'list not read:', name, error)
    return undefined
  }
}

// --- What an inspection showed last

const snapshots = 'inspection_snapshot'

/** Rejects when the device has no room, even after it has given up older ones. */
export async function saveSnapshot(workOrderId: string, snapshot: object, owner: Owner = currentOwner()) {
  const content = cleanDataForStorage(snapshot)
  await database.change((open) => open(snapshots, owner).put(workOrderId, content))
}

export async function getSnapshot<T extends object>(
  workOrderId: string,
  owner: Owner = currentOwner(),
): Promise<T | null> {
  const found = await database.read((open) => open(snapshots, owner).get(workOrderId))
  return (found as T | undefined) ?? null
}

/** Doesn't read it. */
export const hasSnapshot = (workOrderId: string, owner: Owner = currentOwner()): Promise<boolean> =>
  database.read((open) => open(snapshots, owner).has(workOrderId))

export const deleteSnapshot = (workOrderId: string, owner: Owner = currentOwner()): Promise<void> =>
  database.change((open) => open(snapshots, owner).remove(workOrderId))

/** So many go at once: a full device would be full again with the next word that somebody enters. */
const atOnce = 20

/**
 * Drops inspections that the server has and nobody has looked at for so long, the oldest first, each with its draft,
 * snapshot and photos. One with answers that it lacks stays, and so does a mark "not reachable", which is on this phone
 * alone. Answers whether any went.
 */
async function dropInspections(age: number): Promise<boolean> {
  const before = Date.now() - age
  const photos: string[] = []
  const drop = (kind: 'inspection_snapshot' | 'kalvio_drafts', prefix: string) =>
    database.removeOldest(kind, {
      before,
      most: atOnce,
      async keep(open, { id, ...owner }) {
        const drafts = open('kalvio_drafts', owner)
        const draftId = prefix + id
        const draft = await drafts.get(draftId)
        const order = draftId.replace('inspection_', '')
        const { mark } = (draft?.data ?? {}) as { mark?: { reason: string } }
        if (draft && (draft.type !== 'inspection' || !draft.syncedToServer || mark?.reason)) return true
        if (draft && draft.timestamp >= before) return true
        // The old ones have gone: somebody has looked at this one since.
        if (kind === 'kalvio_drafts' && (await open(snapshots, owner).has(order))) return true
        // What the database had refused stands beside it.
        if (store.get(`inspection_draft_${order}`)) return true
        photos.push(...database.filesIn(JSON.stringify(draft ?? '')))
        await drafts.remove(draftId)
        await open(snapshots, owner).remove(order)
        return false
      },
    })
  // A full phone may have given up the snapshot before.
  const removed = (await drop(snapshots, 'inspection_')) || (await drop('kalvio_drafts', ''))
  if (!removed) return false
  log('log', 'inspections that the server has went:', removed)
  await removeUnused(photos)
  return true
}

/** Nobody looks at them any more, and each return to the app would read them all. */
export const dropOldInspections = (): Promise<boolean> => inPortions(() => dropInspections(month))

/**
 * A full device gives up first what nobody needs: unused files, copies that have expired and old inspections. Then go
 * photos that the server has. Then go lists, but not to make room for a photo, which would take them all: they lead to the
 * inspections. At last go younger inspections, but none of today's: they may be needed in a cellar.
 */
database.whenFull(
  async (tables) =>
    (await removeUnused()) ||
    (await cleanExpiredCache()) ||
    (await dropOldInspections()) ||
    (await removeSent(atOnce)) ||
    // A week leaves hundreds, most of them small.
    (!tables.includes('files') && (await database.removeOldest(lists, { most: 10 * atOnce })) > 0) ||
    dropInspections(day),
)
