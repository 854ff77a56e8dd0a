interface PageReply<T> {
  items?: readonly T[]
  /** 0 is one that nobody counted. */
  total?: number
}

/** All rows of a list: page after page, until one brings nothing new. */
export async function readPages<T>(
  ask: (page: number) => Promise<PageReply<T>>,
  id: (row: T) => string,
): Promise<T[]> {
  const rows = new Map<string, T>()
  for (let page = 1; ; page += 1) {
    const { items = [], total } = await ask(page)
    const before = rows.size
    for (const row of items) if (!rows.has(id(row))) rows.set(id(row), row)
    if (rows.size === before || rows.size >= (total || Infinity)) return [...rows.values()]
  }
}
