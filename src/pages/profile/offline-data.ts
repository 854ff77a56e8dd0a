/** What still waits on this device: writes to send, and drafts to finish. */
import { ref, shallowRef } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { confirm } from '@/composables/asking/confirm'
import { loading } from '@/platform/loading'
import { toast } from '@/platform/toast'
import type { OfflineDraft, OfflineRequest } from '@/types'
import { byteSize, formatTime } from '@/utils/text/format'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { OfflineStorage } from '@/utils/offline-storage'
import type { SyncResult } from '@/utils/offline/sync'
import { firstText, readList } from '@/utils/server/replies'
import { withoutSymbol } from '@/utils/text/without-symbol'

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
  const part = firstText(metadata, ['partName'])
  const kinds: Record<string, () => string> = {
    material: () => (part ? ` [${part} × ${firstText(metadata, ['quantity']) || 1}]` : ''),
    extra_finding: () => noted('profile.extraFinding', 'description'),
    comment: () => noted('profile.remark', 'content'),
    photo: () => ` [${t('profile.photos', { count: readList(metadata.files).length })}]`,
    inspection: () => ` [${t('profile.inspectionSubmit')}]`,
  }
  return order + (equipment && ` - ${equipment}`) + (kinds[metadata?.type]?.() ?? '')
}

/** What the server has refused says why, also while it is tried again. */
export const describeWaiting = (entry: OfflineRequest): string =>
  describeRequest(entry) + (entry.retryCount && entry.error ? ` · ${entry.error}` : '')

/** They come back by themselves in their forms: there is nothing to look for. */
const comesBack = ({ type }: OfflineDraft) => ['cost', 'close', 'rating', 'equipment'].includes(type)
const readDrafts = async () => (await OfflineStorage.getUnsyncedDrafts()).filter((draft) => !comesBack(draft))

const isReport = ({ id }: Pick<OfflineDraft, 'id'>) => id.startsWith('repair_')

/** "WO-7 - Crane 3 (12/20 16:25)"; a fault report has no order yet and goes by its summary. */
export function describeDraft(draft: Pick<OfflineDraft, 'id' | 'data' | 'timestamp'>) {
  const { id, data, timestamp } = draft
  const order =
    firstText(data, ['workOrder.work_order_id', 'title']) ||
    (isReport(draft) ? t('repair.quickRepair') : id.replace('inspection_', ''))
  const equipment = firstText(data, ['workOrder.equipment_name', 'equipment.name'])
  const kind = id.startsWith('finding_') ? ` [${t('profile.extraFinding')}]` : ''
  const time = timestamp ? ` (${formatTime(timestamp, 'monthMinute').replace('-', '/')})` : ''
  return (order || t('common.unknown')) + (equipment && ` - ${equipment}`) + kind + time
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

/** A write that the server won't take, and why. */
export interface RefusedLine {
  id: string
  line: string
  reason: string
}

export interface OfflineDetails {
  requests: WaitingLines
  refused: RefusedLine[]
  drafts: WaitingLines
  /** The main tab on which the drafts are finished. */
  draftsAt: 'workorders' | 'index'
  tip: string
}

async function readDetails(): Promise<OfflineDetails> {
  try {
    const requests = await OfflineStorage.getPendingRequests()
    const refused = await OfflineStorage.getFailedRequests()
    const drafts = await readDrafts()
    const draftsAt = drafts.every(isReport) ? 'index' : 'workorders'
    const areReports = drafts.length > 0 && draftsAt === 'index'
    const draftsTip = areReports ? 'profile.offlineTipReports' : 'profile.offlineTipDrafts'
    const pendingTip = areReports ? 'profile.offlineTipPendingReports' : 'profile.offlineTipPending'
    const tip = requests.length ? pendingTip : drafts.length ? draftsTip : ''
    return {
      requests: listed(requests, describeWaiting),
      refused: refused.map((entry) => ({
        id: entry.id,
        line: describeRequest(entry),
        reason: entry.error ?? '',
      })),
      drafts: listed(drafts, describeDraft),
      draftsAt,
      tip: withoutSymbol(t(tip)),
    }
  } catch (error) {
    log('warn', '读取离线详情失败:', error)
    const nothing = listed([], String)
    const tip = t('profile.offlineDataSize', { size: await readSize() })
    return { requests: nothing, refused: [], drafts: nothing, draftsAt: 'workorders', tip }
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

  /** False when nobody could count: what was counted before still stands. */
  async function loadOfflineStats(): Promise<boolean> {
    try {
      const waiting = await Promise.all([
        OfflineStorage.getPendingRequests(),
        OfflineStorage.getFailedRequests(),
        readDrafts(),
      ])
      offlineCount.value = waiting.flat().length
      return true
    } catch (error) {
      log('warn', '加载离线统计失败:', error)
      return false
    }
  }

  /** The open panel shows what is left, and goes when that is nothing. */
  async function renew(): Promise<void> {
    await loadOfflineStats()
    details.value = await readDetails()
    if (offlineCount.value === 0) isOpen.value = false
  }

  const sync = (send: () => Promise<SyncResult>) =>
    run(async () => {
      const done = loading(t('profile.syncing'))
      try {
        const { successCount, failCount, waitCount } = await send()
        await renew()
        const isLeftAlone = waitCount > 0 && successCount + failCount === 0
        const text = isLeftAlone
          ? t('profile.stillSending')
          : t('profile.syncCompleted', { success: successCount, fail: failCount })
        toast(text, { duration: 2200 })
      } catch (error) {
        log('error', '同步离线数据失败:', error)
        toast((error instanceof Error && error.message) || t('profile.syncFailed'))
      } finally {
        done()
      }
    })

  return {
    offlineCount,
    isOpen,
    details,
    loadOfflineStats,

    async viewOfflineData(): Promise<void> {
      if ((await loadOfflineStats()) && offlineCount.value === 0) {
        toast(t('profile.noOfflineData'))
        return
      }
      details.value = await readDetails()
      isOpen.value = true
    },

    async send(): Promise<void> {
      await sync(() => OfflineStorage.syncOfflineRequests(MobileAuth))
      isOpen.value = false
    },
    sendAgain: (id: string) => sync(() => OfflineStorage.sendAgain(id, MobileAuth)),

    async remove({ id, line }: RefusedLine): Promise<void> {
      const title = t('profile.removeRefused')
      const answer = await confirm({ title, message: line, ok: t('common.delete'), danger: true })
      if (answer === false) return
      await OfflineStorage.removeRequest(id)
      await renew()
    },
  }
}

export type OfflineData = ReturnType<typeof useOfflineData>
