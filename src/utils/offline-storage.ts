/** What must outlive a lost network or a restart: queued writes, drafts, and copies of server records. */
import * as database from '@/platform/storage/database'
import { writeLog } from './log'
import {
  cleanExpiredCache,
  deleteSnapshot,
  dropOldInspections,
  equipments,
  getSnapshot,
  hasSnapshot,
  saveSnapshot,
  tasks,
  templates,
  workOrders,
} from './offline/copies'
import * as drafts from './offline/drafts'
import * as requests from './offline/requests'
import { sendAgain, syncOfflineRequests } from './offline/sync'
import { currentOwner } from './session/owner'
import { cleanDataForStorage } from './offline/storable'

const storageKeys = {
  offlineQueue: 'kalvio_offline_queue',
  drafts: 'kalvio_drafts',
  workOrders: 'kalvio_work_orders',
  equipments: 'kalvio_equipments',
  inspectionTemplates: 'kalvio_inspection_templates',
  inspectionTasks: 'kalvio_inspection_tasks',
} as const

type ListName = keyof typeof storageKeys

/** Entries and characters of each list of the current user. */
async function getStorageInfo(): Promise<Record<ListName, { count: number; size: number }>> {
  const owner = currentOwner()
  const info = await database.read((open) =>
    Promise.all(
      Object.entries(storageKeys).map(async ([name, key]) => {
        const list = await open(key, owner).list()
        return [name, { count: list.length, size: JSON.stringify(list).length }]
      }),
    ),
  )
  return Object.fromEntries(info) as Record<ListName, { count: number; size: number }>
}

/**
 * All that is kept for the current user in the current tenant, unsent work too. What others on this phone have is not
 * theirs to delete.
 */
async function clearAll(): Promise<void> {
  const owner = currentOwner()
  const kinds = [...Object.values(storageKeys), 'sent_writes', 'inspection_snapshot', 'read_lists'] as const
  // Only removals: a full device does them too.
  await database.change((open) => Promise.all(kinds.map((kind) => open(kind, owner).clear())))
  writeLog('log', 'utils/offline-storage', '[OfflineStorage] 所有缓存已清空')
}

export const OfflineStorage = {
  storageKeys,
  ...requests,
  syncOfflineRequests,
  sendAgain,
  ...drafts,
  cacheWorkOrders: workOrders.cache,
  getCachedWorkOrders: workOrders.readAll,
  getCachedWorkOrder: workOrders.read,
  dropCachedWorkOrder: workOrders.drop,
  cacheEquipments: equipments.cache,
  getCachedEquipments: equipments.readAll,
  getCachedEquipment: equipments.read,
  cacheInspectionTemplates: templates.cache,
  getCachedInspectionTemplates: templates.readAll,
  cacheInspectionTasks: tasks.cache,
  getCachedInspectionTasks: tasks.readAll,
  cleanExpiredCache,
  dropOldInspections,
  saveSnapshot,
  getSnapshot,
  hasSnapshot,
  deleteSnapshot,
  getStorageInfo,
  clearAll,
  cleanDataForStorage,
}
