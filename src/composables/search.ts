import {
  getCurrentScope,
  onScopeDispose,
  readonly,
  ref,
  shallowRef,
  watch,
  type Ref,
  type ShallowRef,
} from 'vue'
import { useLatest } from './latest'

export interface SearchOptions<T> {
  find(text: string): Promise<T[]>
  /** Wait after the last change, in ms. */
  delay?: number
  /** Old results go as soon as a new search starts; else they stay until the reply. */
  clearAtStart?: boolean
  /** An empty text is searched for as well, instead of clearing the results. */
  emptyToo?: boolean
  /** Filters the reply again: servers match more loosely than people expect. */
  keep?(row: T, text: string): boolean
  failed?(error: unknown): void
}

export interface Search<T> {
  /** Bind this to the field. */
  text: Ref<string>
  rows: Readonly<ShallowRef<T[]>>
  /** From the first letter on: nobody knows yet whether there is anything. */
  searching: Readonly<Ref<boolean>>
  /** Searches at once, without the wait. */
  now(): Promise<void>
  /** Empties text and results without a search. */
  clear(): void
}

/** Search as you type: one request for the latest text, late replies dropped. */
export function useSearch<T>(options: SearchOptions<T>): Search<T> {
  const { find, delay = 300, clearAtStart = false, emptyToo = false, keep, failed } = options
  const text = ref('')
  const rows = shallowRef<T[]>([])
  const searching = ref(false)
  const latest = useLatest()
  let timer: ReturnType<typeof setTimeout> | undefined

  function stop() {
    clearTimeout(timer)
    latest.drop()
    searching.value = false
  }

  async function now() {
    stop()
    const wanted = text.value.trim()
    if (!wanted && !emptyToo) {
      rows.value = []
      return
    }
    const isCurrent = latest.start()
    searching.value = true
    if (clearAtStart) rows.value = []
    try {
      const found = await find(wanted)
      if (isCurrent()) rows.value = keep && wanted ? found.filter((row) => keep(row, wanted)) : found
    } catch (error) {
      if (!isCurrent()) return
      rows.value = []
      failed?.(error)
    } finally {
      if (latest.isLast(isCurrent)) searching.value = false
    }
  }

  watch(
    text,
    (value, old) => {
      if (value.trim() === old.trim()) return
      stop()
      if (!value.trim() && !emptyToo) {
        rows.value = []
        return
      }
      searching.value = true
      timer = setTimeout(now, delay)
    },
    { flush: 'sync' },
  )
  if (getCurrentScope()) onScopeDispose(stop)

  return {
    text,
    rows,
    searching: readonly(searching),
    now,
    clear() {
      text.value = ''
      stop()
      rows.value = []
    },
  }
}
