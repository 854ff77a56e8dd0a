export interface RowGroup<T> {
  key: string
  /** Heads the group. */
  leader: T
  rows: T[]
}

/** Groups in the order in which they first appear. The first row that `leads` accepts is the leader, else the first. */
export function groupInOrder<T>(
  rows: readonly T[],
  keyOf: (row: T) => string,
  leads?: (row: T) => boolean,
): RowGroup<T>[] {
  const groups = new Map<string, T[]>()
  for (const row of rows) {
    const key = keyOf(row)
    const group = groups.get(key)
    if (group) group.push(row)
    else groups.set(key, [row])
  }
  return [...groups].map(([key, members]) => ({
    key,
    leader: (leads && members.find(leads)) ?? members[0]!,
    rows: members,
  }))
}
