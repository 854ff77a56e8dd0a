import { computed, type ComputedRef } from 'vue'
import { toast } from '@/platform/messages/toast'
import { isGone } from '@/utils/server/failure'
import type { Page } from '@/utils/server/replies'
import { useLoad, type Older } from './load'

interface PagedListOptions<T> {
  load(page: number): Promise<Page<T>>
  /** Names a row: one that a further page brings again is shown once. Without it no two rows are the same. */
  id?(row: T): string | number
  /** What the list is about, such as its tab. The rows of another one go as soon as it is asked for. */
  about?(): unknown
  /**
   * What the rows are narrowed down to, when the screen can sort out by itself which of them still belong. Those of
   * another choice stay until its own are there, and a further page then begins anew.
   */
  narrowed?(): unknown
  /** Names the list for the next start of the app; see `useLoad`. */
  kept?(): string
  /** Fetches what the rows need before they are shown. */
  prepare?(rows: T[]): Promise<void>
  /**
   * New rows only ever come on top and old ones don't change: a quiet reload then stops at the first row that is
   * known. Otherwise it reads all pages that are shown.
   */
  grows?: boolean
  /**
   * Not called for what nobody asked for. May answer what tells the failure of a further page: that of the first one shows
   * in its place.
   */
  failed?(error: unknown): string | void
}

export interface PagedList<T> {
  rows: ComputedRef<T[]>
  total: ComputedRef<number | undefined>
  /** The first page is on its way, and somebody waits for it. */
  loading: ComputedRef<boolean>
  loadingMore: ComputedRef<boolean>
  /** The list was pulled down and loads. */
  refreshing: ComputedRef<boolean>
  /** The last load failed; the next `more` asks for the same page again. */
  failed: ComputedRef<boolean>
  error: Readonly<{ value: unknown }>
  /** The text key that tells why the rows are older ones; '' when they aren't. */
  older: ComputedRef<Older>
  hasMore: ComputedRef<boolean>
  /** The rows were read for another choice than the present one (`narrowed`). */
  outdated: ComputedRef<boolean>
  /** Read, and nothing there. */
  empty: ComputedRef<boolean>
  idOf(row: T): string | number
  /** The first page, in place of the rows shown so far; they stay until it is there. */
  load(): Promise<void>
  /** The same unless it runs, or was done within `maxAge` ms. */
  read(maxAge?: number): Promise<void>
  /** The same after a pull. */
  refresh(): Promise<void>
  /** All that is shown, unasked: the user keeps the place in the list. */
  renew(): Promise<void>
  more(): Promise<void>
  /** Forgets the rows and whatever runs. */
  clear(): void
  /** Writes rows that changed on the device, such as a star or a rating. */
  update(change: (rows: T[]) => T[]): void
}

type Wanted = 'first' | 'pulled' | 'more' | 'shown'

interface Shown<T> extends Page<T> {
  page: number
  narrowed: unknown
}

/** Rows, page, total and flags of one list. A failure keeps the rows. */
export function usePagedList<T>(options: PagedListOptions<T>): PagedList<T> {
  const {
    load: ask,
    id = (row: T) => row as string,
    about,
    narrowed,
    kept,
    prepare,
    grows = false,
    failed,
  } = options
  /** Failures of further pages: they say nothing about the rows that are there. */
  const furtherOnes = new WeakSet<object>()
  let renewal: Promise<unknown> | null = null
  let isOwed = false

  const state = useLoad<Shown<T>, [Wanted]>(read, {
    about,
    kept,
    revive: async ({ rows }) => prepare?.(rows),
    failed(error, wanted) {
      const text = failed?.(error)
      // In place of the first page, or above older rows, the list itself says so.
      if (text && wanted === 'more') toast(text)
    },
    gone: (error) => isGone(error) && !isFurther(error),
  })
  const isFurther = (error: unknown) => furtherOnes.has(error as object)
  const shown = () => state.value.value
  const outdated = computed(() => {
    const current = shown()
    return current !== undefined && current.narrowed !== narrowed?.()
  })

  async function readPage(page: number): Promise<Shown<T>> {
    const choice = narrowed?.()
    const reply = await ask(page).catch((error: unknown) => {
      if (page > 1 && error instanceof Error) furtherOnes.add(error)
      throw error
    })
    await prepare?.(reply.rows)
    return { ...reply, page, narrowed: choice }
  }

  async function read(wanted: Wanted): Promise<Shown<T>> {
    const before = outdated.value ? undefined : shown()
    if (wanted === 'more' && before) {
      const next = await readPage(before.page + 1)
      // What changed on the device meanwhile, such as a read mark, stays.
      return joined(shown() ?? before, next)
    }
    let fresh = await readPage(1)
    if (wanted !== 'shown' || !before) return fresh
    while (fresh.more && !reaches(fresh, before)) fresh = joined(fresh, await readPage(fresh.page + 1))
    return withRest(fresh, shown() ?? before)
  }

  const reaches = (fresh: Shown<T>, before: Shown<T>) =>
    fresh.page >= before.page || (grows && restOf(fresh, before) !== null)

  /** The rows below the last fresh one, or null when it wasn't shown before. */
  function restOf(fresh: Shown<T>, before: Shown<T>): T[] | null {
    const last = fresh.rows.at(-1)
    const at = last === undefined ? -1 : before.rows.findIndex((row) => id(row) === id(last))
    return at < 0 ? null : before.rows.slice(at + 1)
  }

  /** New rows on top push as many out of the pages that were read: those stay below. */
  function withRest(fresh: Shown<T>, before: Shown<T>): Shown<T> {
    const rest = fresh.more ? restOf(fresh, before) : null
    if (!rest?.length) return fresh
    return { ...joined(fresh, { ...fresh, rows: rest }), page: before.page, more: before.more }
  }

  function joined(old: Shown<T>, next: Shown<T>): Shown<T> {
    const ids = new Set(old.rows.map(id))
    return { ...next, rows: [...old.rows, ...next.rows.filter((row) => !ids.has(id(row)))] }
  }

  async function renew(): Promise<void> {
    // A further page that somebody waits for isn't overtaken.
    if (state.asking.value?.[0] === 'more') {
      isOwed = true
      return
    }
    isOwed = false
    const running = state.renew('shown')
    renewal = running
    await running
    if (renewal === running) renewal = null
  }

  const isAsking = (wanted: Wanted) => computed(() => state.asking.value?.[0] === wanted)
  const loadingMore = isAsking('more')
  const refreshing = isAsking('pulled')
  const hasMore = computed(() => shown()?.more ?? false)
  const older = computed(() =>
    shown()?.rows.length && !isFurther(state.error.value) ? state.older.value : '',
  )

  return {
    rows: computed(() => shown()?.rows ?? []),
    total: computed(() => shown()?.total),
    loading: isAsking('first'),
    loadingMore,
    refreshing,
    failed: state.failed,
    error: state.error,
    hasMore,
    outdated,
    older,
    empty: computed(() => !state.loading.value && shown()?.rows.length === 0),
    idOf: id,
    load: async () => void (await state.load('first')),
    read: async (maxAge) => void (await state.read(maxAge, 'first')),
    refresh: async () => void (await state.load('pulled')),
    renew,
    async more() {
      if (state.loading.value || !hasMore.value) return
      // The user waits for this page, and nobody for a renewal that a weak network holds up.
      isOwed ||= renewal !== null || older.value !== ''
      renewal = null
      await state.load('more')
      if (isOwed && !state.failed.value) await renew()
    },
    clear: state.clear,
    update(change) {
      const { value } = state.value
      if (value) state.set({ ...value, rows: change(value.rows) })
    },
  }
}
