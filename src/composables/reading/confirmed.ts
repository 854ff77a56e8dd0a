/** What the server has confirmed shows at once, and holds over every reply that was asked for before. */
import type { PagedList } from './paged-list'

export function useConfirmed<T extends object>(idOf: (row: T) => string) {
  const changes = new Map<string, { change: Partial<T>; at: number }>()
  let moment = 0
  return {
    /** Call it when a reply is asked for, and its answer with the rows that came. */
    asking(): (rows: readonly T[]) => T[] {
      const asked = ++moment
      return (rows) =>
        rows.map((row) => {
          const own = changes.get(idOf(row))
          return own && own.at > asked ? { ...row, ...own.change } : row
        })
    },
    change(list: PagedList<T>, wanted: string | readonly string[], change: Partial<T>): void {
      const ids = new Set([wanted].flat())
      moment += 1
      for (const id of ids) changes.set(id, { change, at: moment })
      list.update((rows) => rows.map((row) => (ids.has(idOf(row)) ? { ...row, ...change } : row)))
    },
    clear: () => changes.clear(),
  }
}
