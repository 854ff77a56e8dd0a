/** What the server has confirmed shows at once, and holds over every reply that was asked for before. */
import type { PagedList } from './paged-list'

export function useConfirmed<T extends object>(idOf: (row: T) => string) {
  const changes = new Map<string, { change: Partial<T> | null; at: number }>()
  let moment = 0
  const changed = (row: T, change: Partial<T> | null) => (change ? [{ ...row, ...change }] : [])
  return {
    /** Call it when a reply is asked for, and its answer with the rows that came. */
    asking(): (rows: readonly T[]) => T[] {
      const asked = ++moment
      return (rows) =>
        rows.flatMap((row) => {
          const own = changes.get(idOf(row))
          return own && own.at > asked ? changed(row, own.change) : row
        })
    },
    /** With null they belong into the list no more. */
    change(list: PagedList<T>, wanted: string | readonly string[], change: Partial<T> | null): void {
      const ids = new Set([wanted].flat())
      moment += 1
      for (const id of ids) changes.set(id, { change, at: moment })
      list.update((rows) => rows.flatMap((row) => (ids.has(idOf(row)) ? changed(row, change) : row)))
    },
    clear: () => changes.clear(),
  }
}
