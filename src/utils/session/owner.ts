/** Whose work is on the screen: what is kept on the phone belongs to a user in a tenant. */
import * as store from '@/platform/store'
import type { Owner } from '@/types'
import { getStoredUserId } from './current-user'

export const defaultTenantId = 'TENANT-DEFAULT'

/** Never empty: every request names a tenant. */
export const resolveRequestTenantId = (): string => store.get('kalvio_tenant_id') || defaultTenantId

let last: Owner | undefined

/**
 * Take it before a request goes out, or when a screen opens: it may be somebody else when the work is stored. After a
 * sign-out it is still the one whose screens are just closing.
 */
export function currentOwner(): Owner {
  const userId = getStoredUserId()
  if (userId || !last) last = { userId: userId ?? '', tenantId: resolveRequestTenantId() }
  return last
}

/** False once somebody else has signed in, or the tenant was changed: what still goes out would go in their name. */
export function isAtWork({ userId, tenantId }: Owner): boolean {
  const current = currentOwner()
  return current.userId === userId && current.tenantId === tenantId
}
