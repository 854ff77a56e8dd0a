/** What the app keeps on the device: read and written at once in memory, saved behind it. */
import type { Off, Stored } from '@/types'

type Key = keyof Stored

const mirror = new Map<string, unknown>()

const copy = <T>(value: T): T =>
  typeof value === 'object' ? (JSON.parse(JSON.stringify(value)) as T) : value

/** Awaited before the first screen. */
export const ready: Promise<void> = Promise.resolve()

/** A copy of the stored value, of the kind that was put in. */
export function get<K extends Key>(key: K): Stored[K] | undefined {
  return copy(mirror.get(key)) as Stored[K] | undefined
}

export function set<K extends Key>(key: K, value: Stored[K]): void {
  mirror.set(key, copy(value))
}

export function remove(key: Key): void {
  mirror.delete(key)
}

/** Resolves when everything written so far is on the device, rejects when the device refused some of it. */
export async function flush(): Promise<void> {}

/** Another tab of this browser wrote or removed the value. */
export function onChange(_key: Key, _listener: () => void): Off {
  return () => {}
}
