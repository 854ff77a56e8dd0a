import { readonly, ref, shallowReactive, watch, type Ref } from 'vue'
import { useTimer } from './timers'

export interface Busy {
  busy: Readonly<Ref<boolean>>
  /**
   * Does the work unless it is being done already, and then answers undefined. Failures reach the caller.
   * `hold` keeps the flag after a success: the screen is about to leave and must not act twice.
   */
  run<T>(work: () => Promise<T>, options?: { hold?: (result: T) => boolean }): Promise<T | undefined>
}

export function useBusy(): Busy {
  const busy = ref(false)
  return {
    busy: readonly(busy),
    async run(work, { hold } = {}) {
      if (busy.value) return undefined
      busy.value = true
      let held = false
      try {
        const result = await work()
        held = hold?.(result) ?? false
        return result
      } finally {
        busy.value = held
      }
    },
  }
}

/** Nobody has to stand longer in front of something that is being sent. */
export const patience = 8000

/** Whether it has been busy for longer than that. */
export function useSlow(isBusy: () => boolean | undefined): Readonly<Ref<boolean>> {
  const isSlow = ref(false)
  const timer = useTimer()
  watch(isBusy, (busy, _, onCleanup) => {
    isSlow.value = false
    if (busy) onCleanup(timer.after(patience, () => (isSlow.value = true)))
  })
  return isSlow
}

/** The same for actions on the rows of a list: one that runs keeps none of the others waiting. */
export function useBusyRows() {
  const rows = shallowReactive(new Set<string>())
  return {
    isBusy: (row: string): boolean => rows.has(row),
    async run(row: string, work: () => Promise<unknown>): Promise<void> {
      if (rows.has(row)) return
      rows.add(row)
      try {
        await work()
      } finally {
        rows.delete(row)
      }
    },
  }
}
