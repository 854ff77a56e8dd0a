/** What still waits on this device: writes to send, and drafts to finish. */
import { ref, shallowRef } from 'vue'
import { sendToOrders } from '@/components/close-form/close'
import { forgetDecidedComments } from '@/composables/approvals/comments'
import { useBusy } from '@/composables/screen/busy'
import { confirm } from '@/composables/asking/confirm'
import { loading } from '@/platform/messages/loading'
import { isLocal } from '@/platform/device/files'
import { toast } from '@/platform/messages/toast'
import type { LateAnswer, OfflineDraft, OfflineRequest } from '@/types'
import { outOf } from '@/utils/text/counted'
import { byteSize, formatTime } from '@/utils/text/format'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { OfflineStorage } from '@/utils/offline-storage'
import type { SyncResult } from '@/utils/offline/sync'
import { readJson } from '@/utils/read-json'
import { firstText, readList } from '@/utils/server/replies'
import { refusalWords } from '@/vocabulary/refusals'
import { withoutSymbol } from '@/utils/text/without-symbol'

const shownLines = 3

const log = (level: 'warn' | 'error', text: string, error: unknown) =>
  writeLog(level, 'pages/profile/profile', `[Profile] ${text}`, error)

const failed = (error: unknown) => log('warn', '加载离线统计失败:', error)

/** "WO-7 - Crane 3 [Remark: brake squeals]". The metadata has the beginning of what was written, the body all of it. */
export function describeRequest(
  { metadata }: Pick<OfflineRequest, 'metadata'>,
  written: unknown = metadata,
): string {
  const order = firstText(metadata, ['work_order_id', 'workOrderId']) || t('common.unknown')
  const equipment = firstText(metadata, ['equipment_name', 'equipmentName'])
  const noted = (word: string, field: string) => {
    const text = firstText(written, [field])
    return ` [${t(word)}${text && `: ${text}`}]`
  }
  const part = firstText(metadata, ['partName'])
  const kinds: Record<string, () => string> = {
    material: () => {
      const notes = firstText(written, ['notes'])
      return part ? ` [${part} × ${firstText(metadata, ['quantity']) || 1}${notes && ` · ${notes}`}]` : ''
    },
    extra_finding: () => noted('profile.extraFinding', 'description'),
    comment: () => noted('profile.remark', 'content'),
    rating: () => (firstText(written, ['feedback']) ? noted('workorderDetail.rating.title', 'feedback') : ''),
    photo: () => ` [${t('profile.photos', { count: readList(metadata.files).length })}]`,
    inspection: () => ` [${t('profile.inspectionSubmit')}]`,
  }
  return order + (equipment && ` - ${equipment}`) + (kinds[metadata?.type]?.() ?? '')
}

/** In the server's own words, unless they are meant for code. */
function reasonOf({ error, code }: OfflineRequest): string {
  const refusal = refusalWords().find(([word]) => code === word || error?.includes(word))
  // "HTTP 400" is an answer without words.
  return refusal?.[1] ?? (error && !/^HTTP \d+$/.test(error) ? error : t('profile.syncFailed'))
}

/** What the server has refused says why, also while it is tried again. */
export const describeWaiting = (entry: OfflineRequest): string =>
  describeRequest(entry) + (entry.retryCount && entry.error ? ` · ${reasonOf(entry)}` : '')

/** People have to look for these. Those of other forms are in them again by themselves. */
const toFinish = ['inspection', 'finding', 'repair', 'approval']
const readDrafts = async () =>
  (await OfflineStorage.getUnsyncedDrafts()).filter(({ type }) => toFinish.includes(type))

/** Forms that are in their screens again by themselves: nobody is told of them, but they can be lost. */
export const countOtherForms = async (): Promise<number> =>
  (await OfflineStorage.getUnsyncedDrafts()).filter(({ type }) => ![...toFinish, 'training'].includes(type))
    .length

const isReport = ({ id }: Pick<OfflineDraft, 'id'>) => id.startsWith('repair_')
const isComment = ({ id }: Pick<OfflineDraft, 'id'>) => id.startsWith('approval_')

/** The main tab on which they are finished, and the tips that lead there, also while requests wait. */
function placeOf(drafts: readonly OfflineDraft[]) {
  if (drafts.length > 0 && drafts.every(isReport)) {
    return { tab: 'index', tip: 'offlineTipReports', waitingTip: 'offlineTipPendingReports' } as const
  }
  if (drafts.length > 0 && drafts.every(isComment)) {
    return { tab: 'approval', tip: 'offlineTipComments', waitingTip: 'offlineTipPendingComments' } as const
  }
  return { tab: 'workorders', tip: 'offlineTipDrafts', waitingTip: 'offlineTipPending' } as const
}

/** "WO-7 - Crane 3 (12/20 16:25)"; a fault report goes by its summary, a comment by the title of its request. */
export function describeDraft(draft: Pick<OfflineDraft, 'id' | 'data' | 'timestamp'>) {
  const { id, data, timestamp } = draft
  const order =
    firstText(data, ['workOrder.work_order_id', 'title', 'business_title', 'record_id']) ||
    (isReport(draft) ? t('repair.quickRepair') : id.replace('inspection_', ''))
  const equipment = firstText(data, ['workOrder.equipment_name', 'equipment.name'])
  const kindKey = id.startsWith('finding_') ? 'profile.extraFinding' : isComment(draft) && 'nav.approval'
  const kind = kindKey ? ` [${t(kindKey)}]` : ''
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

/** What the server won't take, and why. */
export interface RefusedLine {
  id: string
  line: string
  reason: string
  /** What was entered for an inspection that nobody can finish any more. */
  answers?: LateAnswer[]
  /** Its user can't open the order either: there is nothing to add them to. */
  isLost?: boolean
}

/** A colleague has submitted the inspection without what was entered here, or the order is gone. */
function lineOf(draft: OfflineDraft): RefusedLine[] {
  const { late, lost } = draft.data as { late?: LateAnswer[]; lost?: LateAnswer[] }
  const answers = lost ?? late
  if (!answers) return []
  const reason = t(lost ? 'workorderDetail.notFound' : 'profile.draftTooLate')
  return [{ id: draft.id, line: describeDraft(draft), reason, answers, isLost: Boolean(lost) }]
}

export interface OfflineDetails {
  requests: WaitingLines
  refused: RefusedLine[]
  drafts: WaitingLines
  /** The main tab on which the drafts are finished. */
  draftsAt: 'workorders' | 'index' | 'approval'
  tip: string
}

async function readDetails(): Promise<OfflineDetails> {
  try {
    const requests = await OfflineStorage.getPendingRequests()
    const refused = await OfflineStorage.getFailedRequests()
    const kept = await readDrafts()
    const drafts = kept.filter((draft) => !lineOf(draft).length)
    const place = placeOf(drafts)
    const tip = requests.length ? place.waitingTip : drafts.length ? place.tip : ''
    return {
      requests: listed(requests, describeWaiting),
      refused: [
        ...refused.map((entry) => ({
          id: entry.id,
          line: describeRequest(entry, readJson(entry.body)),
          reason: reasonOf(entry),
        })),
        ...kept.flatMap(lineOf),
      ],
      drafts: listed(drafts, describeDraft),
      draftsAt: place.tab,
      tip: tip && withoutSymbol(t(`profile.${tip}`)),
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
  const { busy, run } = useBusy()

  /** False when nobody could count: what was counted before still stands. */
  async function loadOfflineStats(): Promise<boolean> {
    const isCounted = await count()
    // Others may have decided meanwhile what a comment was meant for.
    void forgetDecidedComments().then((isChanged) => isChanged && count(), failed)
    return isCounted
  }
  async function count(): Promise<boolean> {
    try {
      const waiting = await Promise.all([
        OfflineStorage.getPendingRequests(),
        OfflineStorage.getFailedRequests(),
        readDrafts(),
      ])
      offlineCount.value = waiting.flat().length
      return true
    } catch (error) {
      failed(error)
      return false
    }
  }

  /** The open panel shows what is left, and goes when that is nothing. */
  async function renew(): Promise<void> {
    await loadOfflineStats()
    details.value = await readDetails()
    if (offlineCount.value === 0) isOpen.value = false
  }

  /** `waiting`: how many are to go out. */
  const sync = async (send: () => Promise<SyncResult>, waiting = 0) => {
    // Its user didn't wait for the one that runs.
    if (busy.value) return toast(t('profile.syncing'))
    await run(async () => {
      const left = ref(waiting)
      const done = loading(() => outOf(t('profile.syncing'), waiting - left.value, waiting))
      const follow = ({ length }: unknown[]) => (left.value = Math.min(left.value, length))
      const counting = setInterval(() => OfflineStorage.getPendingRequests().then(follow, failed), 1000)
      try {
        const { successCount, failCount, waitCount } = await send()
        await renew()
        const stillWaiting = details.value?.requests.total ?? 0
        const isLeftAlone = waitCount > 0 && successCount + failCount === 0
        // Others, such as the photos of a close, may have been on their way already.
        const success = Math.max(successCount, waiting - stillWaiting - failCount)
        const text = t('profile.syncCompleted', { success, fail: failCount })
        const rest = stillWaiting ? ` · ${t('profile.syncLeft', { count: stillWaiting })}` : ''
        toast(isLeftAlone ? t('profile.stillSending') : text + rest, { duration: 2200 })
      } catch (error) {
        log('error', '同步离线数据失败:', error)
        toast((error instanceof Error && error.message) || t('profile.syncFailed'))
      } finally {
        clearInterval(counting)
        done()
      }
    })
  }

  return {
    offlineCount,
    isOpen,
    busy,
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
      await sync(() => OfflineStorage.syncOfflineRequests(MobileAuth), details.value?.requests.total)
      isOpen.value = false
    },
    sendAgain: (id: string) => sync(() => OfflineStorage.sendAgain(id, MobileAuth)),

    /** It leaves the phone when the order has it, or it waits among the writes. */
    addToOrder: ({ id, answers = [] }: RefusedLine) =>
      run(async () => {
        const text = answers.map((answer) => answer.text).join('\n')
        const photos = answers.flatMap((answer) => answer.photos).filter(isLocal)
        if (!(await sendToOrders([id.replace('inspection_', '')], { text, photos }))) return
        await OfflineStorage.deleteDraft(id)
        await renew()
      }),

    async remove({ id, line, answers }: RefusedLine): Promise<void> {
      const title = t('profile.removeRefused')
      const answer = await confirm({ title, about: line, ok: t('common.delete'), danger: true })
      if (answer === false) return
      await (answers ? OfflineStorage.deleteDraft(id) : OfflineStorage.removeRequest(id))
      await renew()
    },
  }
}

export type OfflineData = ReturnType<typeof useOfflineData>
