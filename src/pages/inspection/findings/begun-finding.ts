/** The finding that is being written, for the order at which it was begun: on the phone until it is recorded. */
import { onScopeDispose, reactive, shallowRef, watch } from 'vue'
import { usePause } from '@/composables/reading/pause'
import type { WorkOrder } from '@/types'
import { writeLog } from '@/utils/log'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner } from '@/utils/session/owner'
import { emptyFinding, isStarted, type NewFinding } from './finding'

interface Begun {
  workOrder: WorkOrder
  finding: NewFinding
}

const idOf = ({ workOrder }: Begun) => `finding_${workOrder.work_order_id}`

export function useBegunFinding() {
  const owner = currentOwner()
  /** Also of those that the phone has no room for, as long as the screen lives. */
  const known = new Map<string, Begun>()
  const current = shallowRef<Begun>()

  const log = (error: unknown) =>
    writeLog('warn', 'pages/inspection', '[Inspection] finding not kept:', error)
  const forget = (begun: Begun) => OfflineStorage.deleteDraft(idOf(begun), owner).catch(log)

  async function keep(begun = current.value): Promise<void> {
    if (!begun) return
    if (!isStarted(begun.finding)) await forget(begun)
    else await OfflineStorage.changeDraft('finding', idOf(begun), () => begun, owner).catch(log)
  }

  const keepNow = () => pause.waiting.value && pause.skip()
  onScopeDispose(keepNow)
  const pause = usePause(() => keep())
  watch(
    () => current.value?.finding,
    (now, before) => now === before && pause.begin(),
    { deep: true },
  )

  return {
    current,
    keepNow,

    async open(workOrder: WorkOrder): Promise<void> {
      keepNow()
      const begun: Begun = { workOrder, finding: reactive(emptyFinding()) }
      const id = idOf(begun)
      if (!known.has(id)) {
        const stored = await OfflineStorage.getDraft<Begun>(id, owner).catch(() => null)
        Object.assign(begun.finding, stored?.data.finding)
        if (!known.has(id)) known.set(id, begun)
      }
      current.value = known.get(id)
    },

    /** It waits among the unsent writes now: here it would be entered a second time. */
    handOver(begun: Begun): void {
      pause.cancel()
      void forget(begun)
    },
    /** The server won't have it as it is. */
    takeBack: keep,
    clear: ({ finding }: Begun) => void Object.assign(finding, emptyFinding()),
  }
}
