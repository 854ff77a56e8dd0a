/**
 * Small values: the session, settings, markers and what one screen leaves for another. They are there at once, all
 * tabs of the browser share them, and the device says when it has no room. What grows belongs into `database`.
 */
import type { Off, Stored } from '@/types'
import { writeLine } from '../log'

type Key = keyof Stored

interface Watch {
  /** As this tab saw it last. */
  text: string | null
  listeners: Set<(before: unknown) => void>
}
const watched = new Map<string, Watch>()

/** JSON keeps the kind of a value: a number comes back as one. */
function decode(text: string | null): unknown {
  if (text === null) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function write(key: string, text: string | null): void {
  if (text === null) localStorage.removeItem(key)
  else localStorage.setItem(key, text)
  const watch = watched.get(key)
  if (watch) watch.text = text
}

/** A copy of the stored value, of the kind that was put in. */
export function get<K extends Key>(key: K): Stored[K] | undefined {
  return decode(localStorage.getItem(key)) as Stored[K] | undefined
}

/** False when the device has no room: what was stored before is then still there. */
export function set<K extends Key>(key: K, value: Stored[K]): boolean {
  return setAll({ [key]: value } as Partial<Stored>)
}

/** Stores values that mean nothing without each other: all of them, or none and the answer is false. */
export function setAll(values: Partial<Stored>): boolean {
  const before = new Map<string, string | null>()
  try {
    for (const [key, value] of Object.entries(values)) {
      const text = localStorage.getItem(key)
      write(key, JSON.stringify(value) ?? null)
      before.set(key, text)
    }
    return true
  } catch (error) {
    writeLine('error', '[store] no room for', Object.keys(values).join(), error)
    // First out with the new ones: then there is room for the old ones again.
    for (const key of before.keys()) write(key, null)
    for (const [key, text] of before) write(key, text)
    return false
  }
}

/** Works on a full device too. */
export function remove(...keys: Key[]): void {
  for (const key of keys) write(String(key), null)
}

/** Another tab of this browser wrote or removed the value. The listener gets the one that was there before. */
export function onChange<K extends Key>(key: K, listener: (before: Stored[K] | undefined) => void): Off {
  const watch = watched.get(key) ?? { text: localStorage.getItem(key), listeners: new Set() }
  watched.set(key, watch)
  const own = (before: unknown) => listener(before as Stored[K] | undefined)
  watch.listeners.add(own)
  return () => void watch.listeners.delete(own)
}

/** Tells the listeners what other tabs wrote. A tab that slept may have missed the browser's own word of it. */
export function catchUp(): void {
  for (const [key, watch] of watched) {
    const text = localStorage.getItem(key)
    if (text === watch.text) continue
    const before = decode(watch.text)
    watch.text = text
    for (const listener of watch.listeners) {
      try {
        listener(before)
      } catch (error) {
        writeLine('error', `[store] a listener of ${key} failed`, error)
      }
    }
  }
}
// It writes several values in a row, and they belong together.
addEventListener('storage', () => setTimeout(catchUp, 50))

/** What follows in the keys that begin like this. */
export const endingsOf = (start: string): string[] =>
  Object.keys({ ...localStorage }).flatMap((key) => (key.startsWith(start) ? key.slice(start.length) : []))

/** Every stored value as text. */
export const storedTexts = (): string[] => Object.values({ ...localStorage })
