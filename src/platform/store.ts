/**
 * What the app keeps on the device: read and written at once in memory, saved behind it in IndexedDB.
 * Tabs of one browser share the saved values and tell each other what they wrote.
 */
import { createStore, promisifyRequest } from 'idb-keyval'
import type { Off, Stored } from '@/types'
import { failure } from './failures'
import { writeLine } from './log'

type Key = keyof Stored

/** Counts the writes of all tabs, so that one that slept sees that it missed some. */
const revisionKey = ':revision'
const database = createStore('kalvio', 'state')
const channel = typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel('kalvio-state')

const mirror = new Map<string, unknown>()
const saved = new Map<string, unknown>()
/** The latest write of each key that isn't on the device yet. */
const unsaved = new Map<string, Write>()
const listeners = new Map<string, Set<(before: unknown) => void>>()
let revision = 0

type Edit = (stored: unknown) => unknown

interface Change {
  value: unknown
  /** How to make it again when something else than `base` is stored by then. */
  again?: { base: unknown; edits: Edit[] } | undefined
}

interface Write {
  changes: Map<string, Change>
  /** Settles when the device has answered, with the keys whose values it refused. */
  refused: Promise<string[]>
}
let gathering: Write | null = null
const running = new Set<Write>()

/** JSON copies: reactive objects can't be stored, and nobody may change a stored record by accident. */
const copy = <T>(value: T): T =>
  typeof value === 'object' && value !== null ? (JSON.parse(JSON.stringify(value)) as T) : value

const put = (map: Map<string, unknown>, key: string, value: unknown) =>
  value === undefined ? map.delete(key) : map.set(key, value)

/** Awaited before the first screen. Rejects when they can't be read: the app would write empty lists over them. */
export const ready: Promise<void> = pull().then(() => {
  // Without this a browser short of space may delete drafts.
  if (typeof navigator !== 'undefined') void navigator.storage?.persist?.().catch(() => false)
})
ready.catch((error: unknown) => writeLine('error', '[store] the stored values could not be read', error))

/** A copy of the stored value, of the kind that was put in. */
export function get<K extends Key>(key: K): Stored[K] | undefined {
  return copy(mirror.get(key)) as Stored[K] | undefined
}

export function set<K extends Key>(key: K, value: Stored[K]): void {
  write(key, { value: copy(value) })
}

/**
 * Changes a stored list by a function of it. What another tab writes at the same moment stays, and what the device
 * refused before stays out: the function is called again with what is really there.
 */
export function update<K extends Key>(key: K, edit: (stored: Stored[K] | undefined) => Stored[K]): void {
  const value = copy(edit(get(key)))
  const earlier = gathering?.changes.get(key)
  const again = earlier ? earlier.again : { base: mirror.get(key), edits: [] }
  again?.edits.push(edit as Edit)
  write(key, { value, again })
}

export function remove(key: Key): void {
  if (mirror.has(key)) write(key, { value: undefined })
}

/**
 * Resolves when what was written so far is on the device. Rejects when the device refused one of the keys, of any key
 * without one; what it refused is taken back, so that `get` shows only what will survive.
 */
export async function flush(...keys: Key[]): Promise<void> {
  const refused = (await Promise.all([...running].map((each) => each.refused))).flat()
  if (keys.length ? keys.some((key) => refused.includes(key)) : refused.length) throw failure('failed')
}

/** Another tab of this browser wrote or removed the value. The listener gets the one that was there before. */
export function onChange<K extends Key>(key: K, listener: (before: Stored[K] | undefined) => void): Off {
  const own = (before: unknown) => listener(before as Stored[K] | undefined)
  listeners.set(key, (listeners.get(key) ?? new Set()).add(own))
  return () => void listeners.get(key)?.delete(own)
}

/** Takes over what other tabs wrote while this one slept. */
export async function catchUp(): Promise<void> {
  const current = await database('readonly', (records) => promisifyRequest<number>(records.get(revisionKey)))
  if ((current ?? 0) !== revision) await pull()
}

/** Every stored value as text. */
export function* storedTexts(): Generator<string> {
  for (const value of mirror.values()) yield typeof value === 'string' ? value : JSON.stringify(value)
}

/** Writes of the same moment go to the device together. */
function write(key: string, change: Change): void {
  if (!gathering) {
    const next: Write = { changes: new Map(), refused: Promise.resolve([]) }
    next.refused = Promise.resolve().then(async () => {
      gathering = null
      const refused = await save(next)
      running.delete(next)
      return refused
    })
    running.add(next)
    gathering = next
  }
  gathering.changes.set(key, change)
  unsaved.set(key, gathering)
  put(mirror, key, change.value)
}

async function save(batch: Write): Promise<string[]> {
  const keys = [...batch.changes.keys()]
  const refused = await saveKeys(batch, keys).then(
    () => [],
    (error: unknown) => {
      writeLine('error', '[store] the device refused to store', error)
      // One value that is too large must not take the others with it.
      return keys.length > 1 ? refusedAlone(batch, keys) : keys
    },
  )
  for (const key of refused) if (unsaved.get(key) === batch) put(mirror, key, saved.get(key))
  for (const key of keys) if (unsaved.get(key) === batch) unsaved.delete(key)
  return refused
}

async function refusedAlone(batch: Write, keys: string[]): Promise<string[]> {
  const refused: string[] = []
  for (const key of keys) {
    // One after the other: together they would fail together again.
    // oxlint-disable-next-line no-await-in-loop
    await saveKeys(batch, [key]).catch(() => refused.push(key))
  }
  return refused
}

async function saveKeys(batch: Write, keys: string[]): Promise<void> {
  const written = new Map<string, unknown>()
  let found = 0
  await database('readwrite', (records) => {
    const current = records.get(revisionKey)
    current.addEventListener('success', () => {
      found = (current.result as number | undefined) ?? 0
      records.put(found + 1, revisionKey)
    })
    const store = (key: string, value: unknown) => {
      if (value === undefined) records.delete(key)
      else records.put(value, key)
      written.set(key, value)
    }
    for (const key of keys) {
      const { value, again } = batch.changes.get(key)!
      if (!again) {
        store(key, value)
        continue
      }
      const stored = records.get(key)
      stored.addEventListener('success', () => {
        const isAsExpected = same(stored.result, again.base)
        store(key, isAsExpected ? value : again.edits.reduce((before, edit) => edit(before), stored.result))
      })
    }
    return promisifyRequest(records.transaction)
  })
  for (const [key, value] of written) {
    put(saved, key, value)
    if (unsaved.get(key) === batch) put(mirror, key, value)
  }
  // Otherwise another tab wrote in between, and its message or the next return brings its values.
  if (found === revision) revision += 1
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has no target
  channel?.postMessage(keys)
}

/** Reads the given keys, or all of them when more was written than those. */
async function pull(changed?: string[]): Promise<void> {
  const read = await database('readonly', async (records) => {
    const current = (await promisifyRequest<number | undefined>(records.get(revisionKey))) ?? 0
    if (changed && current === revision + 1) {
      const values = await Promise.all(changed.map((key) => promisifyRequest<unknown>(records.get(key))))
      return { current, entries: changed.map((key, index) => [key, values[index]] as const) }
    }
    const [keys, values] = await Promise.all([
      promisifyRequest(records.getAllKeys()),
      promisifyRequest<unknown[]>(records.getAll()),
    ])
    const found = new Map(keys.map((key, index) => [String(key), values[index]]))
    found.delete(revisionKey)
    const gone = [...mirror.keys()].filter((key) => !found.has(key))
    return { current, entries: [...found, ...gone.map((key) => [key, undefined] as const)] }
  })
  revision = read.current
  for (const [key, value] of read.entries) put(saved, key, value)
  const news = read.entries.filter(([key, value]) => !unsaved.has(key) && !same(value, mirror.get(key)))
  const before = new Map(mirror)
  for (const [key, value] of news) put(mirror, key, value)
  for (const [key] of news) {
    for (const listener of listeners.get(key) ?? []) {
      try {
        listener(before.get(key))
      } catch (error) {
        writeLine('error', `[store] a listener of ${key} failed`, error)
      }
    }
  }
}

const same = (one: unknown, other: unknown): boolean =>
  one === other || (typeof one === 'object' && JSON.stringify(one) === JSON.stringify(other))

channel?.addEventListener('message', (message: MessageEvent<string[]>) => {
  pull(message.data).catch((error: unknown) =>
    writeLine('warn', '[store] another tab wrote something that could not be read', error),
  )
})
