import { computed, ref, watch, type ComputedRef, type Ref } from 'vue'
import { useLoad } from './load'
import { usePause } from './pause'

interface SearchOptions<T> {
  find(text: string): Promise<T[]>
  failed?(error: unknown): void
}

export interface Search<T> {
  /** Bind this to the field. */
  text: Ref<string>
  /** Those of an older text stay until the reply, but not after a failure: they would read as found for this one. */
  rows: ComputedRef<T[]>
  /** From the first letter on: nobody knows yet whether there is anything. */
  searching: ComputedRef<boolean>
  /** Could not ask: this is not "nothing found". */
  failed: ComputedRef<boolean>
  /** Searches at once, without the wait. */
  now(): Promise<void>
  /** Empties text and results without a search. */
  clear(): void
}

/** Search as you type: one request for the latest text, late replies dropped. */
export function useSearch<T>(options: SearchOptions<T>): Search<T> {
  const { find, failed } = options
  const text = ref('')
  const found = useLoad(find, { failed })

  async function now(): Promise<void> {
    pause.cancel()
    const wanted = text.value.trim()
    if (wanted) await found.load(wanted)
    else found.clear()
  }
  const pause = usePause(now)

  watch(
    text,
    (value, old) => {
      if (value.trim() === old.trim()) return
      if (value.trim()) pause.begin()
      else void now()
    },
    { flush: 'sync' },
  )

  const searching = computed(() => pause.waiting.value || found.loading.value)
  return {
    text,
    rows: computed(() => (found.failed.value ? [] : (found.value.value ?? []))),
    searching,
    failed: computed(() => found.failed.value && !searching.value),
    now,
    clear() {
      text.value = ''
      pause.cancel()
      found.clear()
    },
  }
}
