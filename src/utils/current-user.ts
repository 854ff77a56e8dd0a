/** The signed-in user as stored. Read afresh each time: sign-in and sign-out change it under everyone's feet. */
import * as store from '@/platform/store'
import type { User } from '@/types'

export function storedUser(): User | null {
  const value: unknown = store.get('kalvio_user')
  try {
    const user: unknown = typeof value === 'string' ? JSON.parse(value) : value
    return typeof user === 'object' && user !== null ? (user as User) : null
  } catch {
    return null
  }
}

export function getStoredUserId(): string | null {
  const user = storedUser()
  const id = user?.user_id || user?.id
  return id ? String(id) : null
}

export function getStoredUserName(): string | null {
  return storedUser()?.username || store.get('kalvio_username') || null
}
