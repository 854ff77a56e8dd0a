/**
 * What grows: queued writes, drafts, snapshots and copies of the server's records. Each is one record on the device
 * that belongs to a user in a tenant. It is read when it is needed, and changed whole.
 */
import type { Kept, Owner } from '@/types'
import { answer, store, transact } from './indexed-db'

export { whenFull } from './indexed-db'

export type Kind = keyof Kept

interface Row extends Owner {
  kind: Kind
  id: string
  /** JSON: a reactive object can't be stored as it is. */
  text: string
  /** The pictures that it names. */
  files: string[]
  /** When it came, and when it was stored last, in ms. */
  since: number
  changed: number
}

/** The records of one kind that belong to one user in one tenant. */
export interface Shelf<T> {
  get(id: string): Promise<T | undefined>
  has(id: string): Promise<boolean>
  /** In the order in which they came. */
  list(): Promise<T[]>
  put(id: string, value: T): Promise<void>
  remove(id: string): Promise<void>
  clear(): Promise<void>
}

type OpenShelf = <K extends Kind>(kind: K, owner: Owner) => Shelf<Kept[K]>

let last = 0
/** Never twice the same: it tells the order of what comes in one moment. */
const nextPlace = () => (last = Math.max(Date.now(), last + 0.001))

export const filesIn = (text: string): string[] => [
  ...new Set(Array.from(text.matchAll(/local:\/\/([^/]+)\//g), ([, id]) => id!)),
]

const shelvesIn = (transaction: IDBTransaction): OpenShelf => {
  const records = transaction.objectStore('records')
  return <K extends Kind>(kind: K, { tenantId, userId }: Owner): Shelf<Kept[K]> => {
    const place = [kind, tenantId, userId]
    const all = IDBKeyRange.bound(place, [...place, []])
    const row = (id: string) => answer<Row | undefined>(records.get([...place, id]))
    const valueOf = ({ text }: Row) => JSON.parse(text) as Kept[K]
    return {
      async get(id) {
        const found = await row(id)
        return found && valueOf(found)
      },
      has: async (id) => (await answer(records.getKey([...place, id]))) !== undefined,
      async list() {
        const rows = await answer<Row[]>(records.getAll(all))
        return rows.sort((one, other) => one.since - other.since).map(valueOf)
      },
      async put(id, value) {
        const text = JSON.stringify(value)
        const since = (await row(id))?.since ?? nextPlace()
        const changed = Date.now()
        const next: Row = { kind, tenantId, userId, id, text, files: filesIn(text), since, changed }
        await answer(records.put(next))
      },
      remove: (id) => answer(records.delete([...place, id])),
      clear: () => answer(records.delete(all)),
    }
  }
}

/** Reads records as they are at one moment. */
export const read = <T>(work: (open: OpenShelf) => Promise<T>): Promise<T> =>
  transact('readonly', ['records'], (transaction) => work(shelvesIn(transaction)))

/**
 * Changes records: all of `work` is stored, or nothing and it rejects. No other tab changes anything in between.
 * `work` may wait for the shelves only, and runs again when a full device had to make room first.
 */
export const change = <T>(work: (open: OpenShelf) => Promise<T>): Promise<T> =>
  store(['records'], (transaction) => work(shelvesIn(transaction)))

export interface Place extends Owner {
  id: string
}

interface Which {
  /** Those stored last before this time, in ms. */
  before?: number
  most?: number
  keep?(open: OpenShelf, place: Place): Promise<boolean>
}

/** Removes records of a kind, whoever's they are, the oldest first. Answers how many went. */
export const removeOldest = (kind: Kind, { before, most, keep }: Which): Promise<number> =>
  transact('readwrite', ['records'], async (transaction) => {
    const records = transaction.objectStore('records')
    const old = IDBKeyRange.bound([kind], [kind, before ?? []], false, true)
    const keys = (await answer(records.index('age').getAllKeys(old, keep ? undefined : most))) as string[][]
    let removed = 0
    for (const key of keys) {
      if (removed === most) break
      const [, tenantId = '', userId = '', id = ''] = key
      if (keep && (await keep(shelvesIn(transaction), { tenantId, userId, id }))) continue
      // Thousands that were each waited for would block the device for long. The transaction tells a failure.
      records.delete(key)
      removed++
    }
    return removed
  })
