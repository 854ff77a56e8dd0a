/** The signed-in user as stored. Read afresh each time: sign-in and sign-out change it under everyone's feet. */
import * as pages from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import type { User } from '@/types'
import { readJson } from '../read-json'

export const storedUser = (): User | null => userIn(store.get('kalvio_user'))

/** The stored value is JSON text, or the record itself. */
function userIn(value: unknown): User | null {
  const user = readJson(value)
  return typeof user === 'object' && user !== null ? (user as User) : null
}

export const getStoredUserId = (): string | null => userIdIn(store.get('kalvio_user'))

export function userIdIn(value: unknown): string | null {
  const user = userIn(value)
  const id = user?.user_id || user?.id
  return id ? String(id) : null
}

/** Whether the id of a person in a record is the signed-in user's. */
export function isStoredUser(id: unknown): boolean {
  const own = getStoredUserId()
  return own !== null && own === String(id ?? '')
}

export function getStoredUserName(): string | null {
  return storedUser()?.username || store.get('kalvio_username') || null
}

/** Until home opens, nobody knows whether the stored user is the one who holds the device. */
export const isAtSignIn = (): boolean => ['', 'login'].includes(pages.top())
