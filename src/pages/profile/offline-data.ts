/** What still waits on this device: writes to send, and drafts to finish. */
import { ref, shallowRef } from 'vue'
import { useBusy } from '@/composables/busy'
import { loading } from '@/platform/loading'
import { toast } from '@/platform/toast'
import type { OfflineDraft, OfflineRequest } from '@/types'
import { byteSize, formatTime } from '@/utils/format'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { OfflineStorage } from '@/utils/offline-storage'
import { firstText } from '@/utils/replies'

const shownLines = 3

const log = (level: 'warn' | 'error', text: string, error: unknown) =>
  writeLog(level, 'pages/profile/profile', `[Profile] ${text}`, error)

/** "WO-7 - Crane 3 [Remark: brake squeals]" */
export function describeRequest({ metadata }: Pick<OfflineRequest, 'metadata'>): string {
  const order = firstText(metadata, ['work_order_id', 'workOrderId']) || t('common.unknown')
  const equipment = firstText(metadata, ['equipment_name', 'equipmentName'])
  const noted = (word: string, field: string) => {
    const text = firstText(metadata, [field])
    return ` [${t(word)}${text && `: ${text}`}]`
  }
  const kinds: Record<string, () => string> = {
    extra_finding: () => noted('profile.extraFinding', 'description'),
    comment: () => noted('profile.remark', 'content'),
    inspection: () => ` [${t('profile.inspectionSubmit')}]`,
  }
  return order + (equipment && ` - ${equipment}`) + (kinds[metadata?.type]?.() ?? '')
}

/** "WO-7 - Crane 3 (12/20 16:25)" */
export function describeDraft({ id, data, timestamp }: Pick<OfflineDraft, 'id' | 'data' | 'timestamp'>) {
  const order = firstText(data, ['workOrder.work_order_id']) || id?.replace('inspection_', '')
  const equipment = firstText(data, ['workOrder.equipment_name'])
  const time = timestamp ? ` (${formatTime(timestamp, 'monthMinute').replace('-', '/')})` : ''
  return (order || t('common.unknown')) + (equipment && ` - ${equipment}`) + time
}

export interface WaitingLines {
  total: number
  lines: string[]
  /** How many more there are than lines. */
  more: number
}

function listed<T>(entries: readonly T[], describe: (entry: T) => string): WaitingLines {
  const lines = entries.slice(0, shownLines).map(describe)
  return { total: entries.length, lines, more: entries.length - lines.length }
}

export interface OfflineDetails {
  requests: WaitingLines
  drafts: WaitingLines
  tip: string
}

async function readDetails(): Promise<OfflineDetails> {
  try {
    const requests = await OfflineStorage.getPendingRequests()
    const drafts = await OfflineStorage.getUnsyncedDrafts()
    return {
      requests: listed(requests, describeRequest),
      drafts: listed(drafts, describeDraft),
      tip: t(requests.length ? 'profile.offlineTipPending' : 'profile.offlineTipDrafts'),
    }
  } catch (error) {
    log('warn', '读取离线详情失败:', error)
    const nothing = listed([], String)
    return { requests: nothing, drafts: nothing, tip: `当前离线数据大小: ${await readSize()}` }
  }
}

async function readSize(): Promise<string> {
  try {
    const lists = Object.values(await OfflineStorage.getStorageInfo())
    return byteSize(lists.reduce((sum, { size }) => sum + size, 0))
  } catch {
    return t('common.unknown')
  }
}

export function useOfflineData() {
  const offlineCount = ref(0)
  const isOpen = ref(false)
  const details = shallowRef<OfflineDetails | null>(null)
  const { run } = useBusy()

  async function loadOfflineStats(): Promise<void> {
    try {
      const requests = await OfflineStorage.getPendingRequests()
      const drafts = await OfflineStorage.getUnsyncedDrafts()
      offlineCount.value = requests.length + drafts.length
    } catch (error) {
      log('warn', '加载离线统计失败:', error)
      offlineCount.value = 0
    }
  }

  return {
    offlineCount,
    isOpen,
    details,
    loadOfflineStats,

    async viewOfflineData(): Promise<void> {
      await loadOfflineStats()
      if (offlineCount.value === 0) {
        toast(t('profile.noOfflineData'))
        return
      }
      details.value = await readDetails()
      isOpen.value = true
    },

    send: () =>
      run(async () => {
        const done = loading(t('profile.syncing'))
        try {
          const { successCount, failCount } = await OfflineStorage.syncOfflineRequests(MobileAuth)
          await loadOfflineStats()
          isOpen.value = false
          toast(t('profile.syncCompleted', { success: successCount, fail: failCount }), { duration: 2200 })
        } catch (error) {
          log('error', '同步离线数据失败:', error)
          toast((error instanceof Error && error.message) || t('profile.syncFailed'))
        } finally {
          done()
        }
      }),
  }
}

export type OfflineData = ReturnType<typeof useOfflineData>
