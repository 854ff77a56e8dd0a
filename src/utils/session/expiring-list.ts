/** Short-lived notes about a user, newest first. */
import * as store from '@/platform/storage/store'
import type { ApprovalNoticeSuppression } from '@/types'
import { getStoredUserId, getStoredUserName } from './current-user'
import { readJson } from '../read-json'

interface Entries {
  kalvio_approval_notice_suppression: ApprovalNoticeSuppression
  kalvio_approval_notice_dismissed: ApprovalNoticeSuppression
  kalvio_dismissed_notification_ids: { id: string; expiresAt: number }
}

/** The key under which the current user's notes stand. */
export const userScopedKey = <B extends string>(base: B): `${B}:${string}` =>
  `${base}:${(getStoredUserId() || getStoredUserName() || '').trim() || 'anonymous'}`

/** `cap` entries at most; a list of one is stored as the entry itself. */
export function expiringList<B extends keyof Entries>(base: B, { ttl, cap }: { ttl: number; cap: number }) {
  type Entry = Entries[B]

  function write(entries: Entry[]): void {
    const key = userScopedKey(base)
    const value: unknown = cap === 1 ? entries[0] : entries.slice(0, cap)
    if (entries.length) store.set(key, value as never)
    else store.remove(key)
  }

  /** A clock that was ahead, and is set right, makes no note last longer. */
  const isAlive = (entry: Entry) => {
    const left = Number(entry?.expiresAt) - Date.now()
    return left > 0 && left <= ttl
  }

  /** Expired entries and unreadable values are removed on the way. */
  function read(): Entry[] {
    const value = store.get(userScopedKey(base))
    if (value === undefined) return []
    const entries = [readJson(value) ?? []].flat() as Entry[]
    const alive = entries.filter(isAlive)
    if (!alive.length || alive.length < entries.length) write(alive)
    return alive
  }

  return {
    read,
    /** Puts the entry in front of the others, in place of those that say the same. */
    add(entry: Omit<Entry, 'expiresAt'>, isSame: (other: Entry) => boolean = () => false): void {
      const others = read().filter((other) => !isSame(other))
      write([{ ...entry, expiresAt: Date.now() + ttl } as Entry, ...others])
    },
  }
}
