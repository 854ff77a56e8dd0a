import { readonly, ref, shallowReactive, type Ref } from 'vue'
import { toast } from '@/platform/messages/toast'
import { translate } from '@/utils/i18n'

export interface Busy {
  busy: Readonly<Ref<boolean>>
  /**
   * Does the work unless it is being done already, and then answers undefined. Failures reach the caller.
   * `hold` keeps the flag after a success: the screen is about to leave and must not act twice.
   */
  run<T>(work: () => Promise<T>, options?: { hold?: (result: T) => boolean }): Promise<T | undefined>
  /**
   * For what opens a form: its user may have gone on while it is sent. Until that has ended it holds what is on its way,
   * and a tap is told so.
   */
  whenFree<A extends unknown[], R>(open: (...args: A) => R): (...args: A) => R | undefined
}

export function useBusy(): Busy {
  const busy = ref(false)
  return {
    busy: readonly(busy),
    async run(work, { hold } = {}) {
      if (busy.value) return undefined
      busy.value = true
      let stays = false
      try {
        const result = await work()
        stays = hold?.(result) ?? false
        return result
      } finally {
        busy.value = stays
      }
    },
    whenFree:
      (open) =>
      (...args) =>
        busy.value ? void toast(translate('common.submitting')) : open(...args),
  }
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
