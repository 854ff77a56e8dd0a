/** The finding that is being written, for the order at which it was begun: on the phone until it is recorded. */
import { reactive, shallowRef } from 'vue'
import { maySend, sendOnce, storeDraft, useKeeping, type Place } from '@/composables/writing/drafts'
import type { WorkOrder } from '@/types'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner } from '@/utils/session/owner'
import { emptyFinding, isStarted, type NewFinding } from './finding'

export interface Begun {
  workOrder: WorkOrder
  finding: NewFinding
}

const idOf = ({ workOrder }: Begun) => `finding_${workOrder.work_order_id}`

export function useBegunFinding() {
  const owner = currentOwner()
  /** Also of those that the phone has no room for, as long as the screen lives. */
  const findings = new Map<string, Begun>()
  const current = shallowRef<Begun>()

  const places = new Map<string, Place>()
  function placeOf(begun: Begun): Place {
    const id = idOf(begun)
    if (!places.has(id)) places.set(id, { id, owner })
    return places.get(id)!
  }

  const store = (begun: Begun, held: Begun | null) => storeDraft('finding', placeOf(begun), held)
  async function keep(begun = current.value): Promise<void> {
    if (begun) await store(begun, isStarted(begun.finding) ? begun : null)
  }
  const { keepNow, cancel } = useKeeping(
    () => current.value?.finding,
    () => keep(),
  )

  return {
    current,
    keepNow,

    async open(workOrder: WorkOrder): Promise<void> {
      void keepNow()
      const begun: Begun = { workOrder, finding: reactive(emptyFinding()) }
      const id = idOf(begun)
      if (!findings.has(id)) {
        const stored = await OfflineStorage.getDraft<Begun>(id, owner).catch(() => null)
        if (!findings.has(id)) {
          Object.assign(begun.finding, stored?.data.finding)
          placeOf(begun).isStored = Boolean(stored)
          findings.set(id, begun)
        }
      }
      current.value = findings.get(id)
    },

    /** Another tab may have the same one open, and have sent it. */
    send: (begun: Begun, work: () => Promise<void>) =>
      sendOnce(idOf(begun), async () => void ((await maySend(placeOf(begun))) && (await work()))),
    /** It waits among the unsent writes now: here it would be entered a second time. */
    handOver(begun: Begun): void {
      cancel()
      void store(begun, null)
    },
    /** The server won't have it as it is. */
    takeBack: keep,
    clear: ({ finding }: Begun) => void Object.assign(finding, emptyFinding()),
  }
}
