import { computed, readonly, ref, shallowRef, type ComputedRef, type Ref, type ShallowRef } from 'vue'
import * as store from '@/platform/store'
import { toast } from '@/platform/toast'
import { useLatest } from './latest'

export interface Page<T> {
  rows: T[]
  total?: number
  more: boolean
}

export interface PagedListOptions<T> {
  load(page: number): Promise<Page<T>>
  /** Fetches what the rows need before they are shown. */
  prepare?(rows: T[]): Promise<void>
  /** Joins a further page; by default it is appended. */
  merge?(old: T[], rows: T[]): T[]
  /** Rows go when a reset starts; else they stay until the reply. Those of another tenant always go. */
  clearOnReset?: boolean
  /** What a failed first page leaves: an empty list, or the rows shown so far. */
  onFail: 'empty' | 'keep'
  /** The text to tell, or null to say nothing. */
  failed?(error: unknown, first: boolean): string | null
}

export interface PagedList<T> {
  rows: Readonly<ShallowRef<T[]>>
  total: Readonly<Ref<number | undefined>>
  /** The first page is on its way. A silent reset doesn't show it. */
  loading: Readonly<Ref<boolean>>
  loadingMore: Readonly<Ref<boolean>>
  /** A reset asked for by pulling down is on its way. */
  refreshing: Readonly<Ref<boolean>>
  /** The last load failed; the next `more` asks for the same page again. */
  failed: Readonly<Ref<boolean>>
  hasMore: Readonly<Ref<boolean>>
  /** Nothing there, or nothing that could be loaded (`failed`). */
  empty: ComputedRef<boolean>
  reset(options?: { silent?: boolean; refresh?: boolean }): Promise<void>
  more(): Promise<void>
  /** Forgets the rows and whatever runs: the list is about something else now. */
  clear(): void
  /** Writes rows that changed on the device, such as a star or a rating. */
  update(change: (rows: T[]) => T[]): void
}

/** Rows, page, total and flags of one list. */
export function usePagedList<T>(options: PagedListOptions<T>): PagedList<T> {
  const {
    load,
    prepare,
    merge = (old, rows) => [...old, ...rows],
    clearOnReset = false,
    onFail,
    failed: tell,
  } = options
  const rows = shallowRef<T[]>([])
  const total = ref<number>()
  const loading = ref(false)
  const loadingMore = ref(false)
  const refreshing = ref(false)
  const failed = ref(false)
  const hasMore = ref(false)
  const settled = ref(false)
  const latest = useLatest()
  let page = 0
  let tenant: string | undefined
  /** Also while a silent one shows nothing: a further page of the old rows must not overtake it. */
  let resetting = false

  async function fetchPage(wanted: number): Promise<void> {
    const first = wanted === 1
    const isCurrent = latest.start()
    failed.value = false
    try {
      const reply = await load(wanted)
      if (!isCurrent()) return
      await prepare?.(reply.rows)
      if (!isCurrent()) return
      rows.value = first ? reply.rows : merge(rows.value, reply.rows)
      total.value = reply.total
      hasMore.value = reply.more
      page = wanted
    } catch (error) {
      if (!isCurrent()) return
      failed.value = true
      if (first && onFail === 'empty') {
        rows.value = []
        total.value = undefined
        hasMore.value = false
        page = 0
      }
      const text = tell?.(error, first)
      if (text) toast(text)
    } finally {
      if (latest.isLast(isCurrent)) {
        loading.value = loadingMore.value = refreshing.value = resetting = false
        settled.value = true
      }
    }
  }

  return {
    rows,
    total: readonly(total),
    loading: readonly(loading),
    loadingMore: readonly(loadingMore),
    refreshing: readonly(refreshing),
    failed: readonly(failed),
    hasMore: readonly(hasMore),
    empty: computed(() => settled.value && !loading.value && rows.value.length === 0),
    async reset({ silent = false, refresh = false } = {}) {
      loading.value = !silent
      refreshing.value = refresh
      loadingMore.value = false
      resetting = true
      const current = store.get('kalvio_tenant_id')
      if (clearOnReset || current !== tenant) {
        rows.value = []
        hasMore.value = false
      }
      tenant = current
      await fetchPage(1)
    },
    async more() {
      if (resetting || loadingMore.value || !hasMore.value) return
      loadingMore.value = true
      await fetchPage(page + 1)
    },
    clear() {
      latest.drop()
      rows.value = []
      total.value = undefined
      hasMore.value = failed.value = settled.value = false
      loading.value = loadingMore.value = refreshing.value = resetting = false
      page = 0
    },
    update(change) {
      rows.value = change(rows.value)
    },
  }
}
