import { computed, reactive, toValue, type MaybeRefOrGetter } from 'vue'

/** Rows that are ticked to do something with all of them. */
export interface Ticks<Row> {
  /** In the order of ticking. */
  readonly ids: readonly string[]
  readonly count: number
  readonly isAll: boolean
  isTicked(row: Row): boolean
  toggle(row: Row): void
  all(): void
  none(): void
}

/**
 * `rows` are those that may be ticked now. Nobody acts on a row that isn't there any more: its tick doesn't count, but
 * is back when the row comes again, as after a list was read anew.
 */
export function useTicks<Row>(rows: MaybeRefOrGetter<readonly Row[]>, id: (row: Row) => string): Ticks<Row> {
  const ticked = reactive(new Set<string>())
  const present = computed(() => new Set(toValue(rows).map(id)))
  const ids = computed(() => [...ticked].filter((each) => present.value.has(each)))
  return {
    get ids() {
      return ids.value
    },
    get count() {
      return ids.value.length
    },
    get isAll() {
      return ids.value.length > 0 && ids.value.length === present.value.size
    },
    isTicked: (row) => ticked.has(id(row)),
    toggle(row) {
      if (!ticked.delete(id(row))) ticked.add(id(row))
    },
    all() {
      ticked.clear()
      for (const each of present.value) ticked.add(each)
    },
    none: () => ticked.clear(),
  }
}
