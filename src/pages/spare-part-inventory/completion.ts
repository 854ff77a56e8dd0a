/** Closing a count: what it will change in the stock is shown before it is asked for. */
import { computed, proxyRefs, shallowRef } from 'vue'
import type { Count } from '@/components/count-screen/count'
import { useBusy } from '@/composables/screen/busy'
import { useBus } from '@/platform/bus'
import { useSureWrite } from '@/composables/writing/sure-write'
import { toast } from '@/platform/messages/toast'
import { completeCount, getOpenCounts } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { partCount } from '@/vocabulary/stock'
import { isRefusal, statusOf } from '@/utils/server/failure'
import type { PartLine } from './line'

export interface Preview {
  total: number
  pending: number
  surplus: number
  deficit: number
}

export function previewOf(lines: readonly PartLine[]): Preview {
  // Lines that are neither pending, surplus nor deficit, such as matched ones, appear only in the
  // total.
  const number = (word: 'pending' | 'surplus' | 'deficit') =>
    lines.filter((line) => partCount.is(line.result, word)).length
  return {
    total: lines.length,
    pending: number('pending'),
    surplus: number('surplus'),
    deficit: number('deficit'),
  }
}

/** What completing does, in one or two sentences. */
export function completeNotice({ pending, surplus, deficit }: Preview): string {
  const t = (key: string, params?: object) => translate(`sparePartInventory.${key}`, { ...params })
  // The first sentence is left out when nothing is pending; the second is always there, either
  // with the movements or saying that all matches.
  return [
    pending > 0 ? t('completePendingNotice', { count: pending }) : '',
    surplus + deficit > 0 ? t('completeMovementNotice', { surplus, deficit }) : t('completeAllMatched'),
  ]
    .filter(Boolean)
    .join(' ')
}

/**
 * open reads the lines and keeps their preview together with the task. complete reads them again,
 * and only if the numbers are still the same does it ask the server to close the count.
 */
export function useCompletion(count: Count<PartLine>) {
  const { kind, t } = count
  // null means that the dialog is closed. Task and preview are kept as one value, so a preview
  // can't end up with another task.
  const opened = shallowRef<{ taskId: string; preview: Preview } | null>(null)
  const preparing = useBusy()
  const completing = useBusy()
  const write = useSureWrite<boolean>()

  const close = () => void (opened.value = null)
  // A preview belongs to the tenant it was read for, so it goes when the tenant changes.
  useBus('tenant-changed', close)

  /** Others may be counting, too: the stock changes by what was announced, or not at all. */
  async function isAsAnnounced(taskId: string, preview: Preview): Promise<boolean> {
    const lines = await count.readAgain(taskId)
    if (!lines) return false
    const now = previewOf(lines)
    // Comparing as text works because previewOf builds its keys in a fixed order. Two surpluses
    // announced and three now give different texts.
    const isSame = JSON.stringify(now) === JSON.stringify(preview)
    if (!isSame) {
      // The new numbers become the announced ones, so the next attempt is measured against what
      // the user sees now.
      opened.value = { taskId, preview: now }
      toast(t('completeChanged'))
    }
    return isSame
  }

  // A count that is no longer among the open ones counts as completed. Otherwise the answer is
  // undefined, not false: nothing was found that would confirm it.
  async function isClosed(taskId: string): Promise<true | undefined> {
    const { items = [] } = await getOpenCounts(kind.resource)
    return items.some((task) => task.inventory_id === taskId) ? undefined : true
  }

  async function complete(): Promise<void> {
    // Needs an open dialog. Both values are taken before the first await, so closing the dialog
    // meanwhile doesn't change which task is completed.
    const { taskId, preview } = opened.value!
    try {
      const isDone = await write(
        taskId,
        async () => {
          if (!(await isAsAnnounced(taskId, preview))) return false
          await completeCount(kind.resource, taskId)
          return true
        },
        () => isClosed(taskId),
      )
      // False means that the numbers have changed or the lines could not be read. The dialog stays
      // as it is, and nothing was sent.
      if (!isDone) return
    } catch (error) {
      count.fail('completeTask', 'completeFailed', error)
      // A colleague was faster: there is nothing left to complete.
      if (isRefusal(statusOf(error)) && (await isClosed(taskId).catch(() => undefined))) {
        close()
        count.forget(taskId)
      }
      return
    }
    close()
    toast(t('completeSuccess'), { icon: 'success' })
    count.forget(taskId)
  }

  // proxyRefs unwraps the refs, so callers read isOpen or preview without .value.
  return proxyRefs({
    isOpen: computed(() => opened.value !== null),
    preview: computed(() => opened.value?.preview),
    preparing: preparing.busy,
    completing: completing.busy,
    /** What is being completed stays as it was announced. */
    whenFree: completing.whenFree,
    close,
    open: completing.whenFree(() =>
      preparing.run(async () => {
        // The task is remembered before reading. If the screen has moved on to another count by
        // the time the lines arrive, they are dropped instead of being shown for the wrong one.
        const { taskId } = count
        const lines = await count.readAgain(taskId)
        if (lines && taskId === count.taskId) opened.value = { taskId, preview: previewOf(lines) }
      }),
    ),
    complete: () => completing.run(complete),
  })
}
