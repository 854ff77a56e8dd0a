/** Rows of a list that the browser skips together while they are out of sight. */
export interface RowGroup<T> {
  id: number
  /** The place of its first row in the list. */
  start: number
  rows: T[]
}

const usualSize = 10

/**
 * Rows that were drawn stay in their group: an element that changes its parent is made anew, and what was typed
 * into it is gone.
 */
export function inGroups<T>(
  rows: readonly T[],
  keyOf: (row: T) => string | number,
  before: readonly RowGroup<T>[] = [],
): RowGroup<T>[] {
  const idOf = new Map(before.flatMap(({ id, rows: old }) => old.map((row) => [keyOf(row), id] as const)))
  let lastId = Math.max(0, ...before.map(({ id }) => id))
  const taken = new Set<number>()
  const groups: RowGroup<T>[] = []
  rows.forEach((row, start) => {
    const current = groups.at(-1)
    const own = idOf.get(keyOf(row))
    const returns = own !== undefined && !taken.has(own)
    if (current && (own === current.id || (!returns && current.rows.length < usualSize))) {
      current.rows.push(row)
      return
    }
    const id = returns ? own : ++lastId
    taken.add(id)
    groups.push({ id, start, rows: [row] })
  })
  return groups
}
