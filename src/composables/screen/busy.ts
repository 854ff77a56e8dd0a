import { readonly, ref, type Ref } from 'vue'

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
