/** The report on the screen, and those that wait on this phone: until the server has them, or their user deletes them. */
import { computed, reactive, shallowRef } from 'vue'
import { maySend, sendOnce, storeDraft, useKeeping } from '@/composables/writing/drafts'
import type { Equipment, OfflineDraft, Owner } from '@/types'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner, isAtWork } from '@/utils/session/owner'
import {
  isStarted,
  newReport,
  sendReport,
  type RepairReport,
  type SendSteps,
  type SentReport,
} from './report'

const type = 'repair'

interface ReportEntry {
  id: string
  owner: Owner
  report: RepairReport
  isStored: boolean
  isTaken?: boolean
  /** Closing leaves it on the phone: it was there before, or couldn't be sent. */
  isKept: boolean
  isSending: boolean
  /** Sent or thrown away. */
  isOver: boolean
}

/** Also by a drawer that has been closed meanwhile: no other offers them. */
const onTheirWay = new Set<string>()

const entryOf = (report: RepairReport, draft?: OfflineDraft): ReportEntry =>
  reactive({
    id: draft?.id ?? `${type}_${Date.now()}`,
    owner: currentOwner(),
    report,
    isStored: Boolean(draft),
    isKept: Boolean(draft),
    isSending: false,
    isOver: false,
  })

/** How far it got, maybe in another tab. */
const progressOf = ({ tried, workOrderId }: RepairReport) => ({ tried, workOrderId })

async function store(entry: ReportEntry): Promise<void> {
  const { report } = entry
  if (entry.isOver || !(entry.isStored || isStarted(report))) return
  const noted = (kept: RepairReport) => (entry.isSending ? {} : progressOf(kept))
  entry.isStored = await storeDraft(type, entry, isStarted(report) ? report : null, noted)
}

async function forget(entry: ReportEntry): Promise<void> {
  entry.isOver = true
  await storeDraft(type, entry, null)
}

export function useReportForm() {
  const entry = shallowRef(entryOf(newReport(null)))
  const drafts = shallowRef<OfflineDraft<RepairReport>[]>([])
  const waiting = computed(() =>
    drafts.value.filter(({ id }) => id !== entry.value.id && !onTheirWay.has(id)),
  )

  const { keepNow } = useKeeping(
    () => entry.value.report,
    () => store(entry.value),
  )

  async function show(next: ReportEntry): Promise<void> {
    const kept = keepNow()
    entry.value = next
    await kept
    const found = await OfflineStorage.getDraftsByType(type).catch(() => [])
    drafts.value = found as OfflineDraft<RepairReport>[]
  }
  const restore = (draft: OfflineDraft<RepairReport>) => show(entryOf(draft.data, draft))

  return {
    entry,
    /** Others that wait on this phone. */
    waiting,

    /** A new report, or the one that was begun for this equipment; without an equipment the latest. */
    async open(equipment: Equipment | null): Promise<void> {
      const fresh = entryOf(newReport(equipment))
      await show(fresh)
      const begun = waiting.value
        .filter(({ data }) => !equipment || data.equipment?.equipment_id === equipment.equipment_id)
        .at(-1)
      if (begun && entry.value === fresh && !isStarted(fresh.report)) await restore(begun)
    },
    showNew: () => show(entryOf(newReport(null))),
    async showWaiting(): Promise<void> {
      const [first] = waiting.value
      if (first) await restore(first)
    },
    discard: () => forget(entry.value),

    /**
     * Rejects as `sendReport` does; what isn't refused waits on the phone then, if it has room. Null when somebody else
     * is at work by now: the rest waits for its own user. Also when another tab has sent it, and that is enough.
     */
    async send(sendsChanged: SendSteps['sendsChanged']): Promise<SentReport | null> {
      const sent = entry.value
      const { id, report } = sent
      const note = async (progress: Partial<RepairReport>) => {
        Object.assign(report, progress)
        await store(sent)
        const isAllSent = report.workOrderId && !report.photos.length
        if (!isAllSent && !isAtWork(sent.owner)) throw new Error('somebody else is at work')
      }
      onTheirWay.add(id)
      sent.isSending = true
      try {
        const outcome = await sendOnce(id, async () => {
          if (!(await maySend(sent))) return null
          const kept = await OfflineStorage.getDraft<RepairReport>(id, sent.owner).catch(() => null)
          if (kept && sent.isStored) Object.assign(report, progressOf(kept.data))
          const result = await sendReport(report, { note, sendsChanged }, sent.owner)
          await forget(sent)
          return result
        })
        return outcome ?? null
      } catch (error) {
        sent.isKept ||= sent.isStored && !isRefusal(statusOf(error))
        if (!isAtWork(sent.owner)) return null
        throw error
      } finally {
        onTheirWay.delete(id)
        sent.isSending = false
      }
    },
  }
}
