/** Whose work is on the screen: what is kept on the phone belongs to a user in a tenant. */
import { failure } from '@/platform/failures'
import * as store from '@/platform/storage/store'
import type { Owner } from '@/types'
import { getStoredUserId } from './current-user'

export const defaultTenantId = 'TENANT-DEFAULT'

/** Never empty: every request names a tenant. */
export const resolveRequestTenantId = (): string => store.get('kalvio_tenant_id') || defaultTenantId

/** Two servers may have users and tenants with the same ids. */
function tenantHere(): string {
  const server = store.get('kalvio_other_server')
  return resolveRequestTenantId() + (server ? `@${server}` : '')
}

let last: Owner | undefined

/**
 * Take it before a request goes out, or when a screen opens: it may be somebody else when the work is stored. After a
 * sign-out it is still the one whose screens are just closing.
 */
export function currentOwner(): Owner {
  const userId = getStoredUserId()
  if (!userId && last) return last
  const next = { userId: userId ?? '', tenantId: tenantHere() }
  if (last?.userId && !isSame(last, next)) endFormerWork()
  last = next
  return last
}

const isSame = (one: Owner, other: Owner) => one.userId === other.userId && one.tenantId === other.tenantId

/** False once somebody else has signed in, or the tenant was changed: what still goes out would go in their name. */
export const isAtWork = (owner: Owner): boolean => isSame(currentOwner(), owner)

const waiting = new Set<(reason: Error) => void>()
/** So long a save that has been ended may still try to go on, unless somebody taps: then a new one may have begun. */
const settling = 1000
let endedAt = -Infinity
addEventListener('click', () => (endedAt = -Infinity), true)

function endFormerWork(): void {
  endedAt = performance.now()
  for (const end of waiting) end(failure('cancelled'))
}

/**
 * A save is often several requests, and all of them belong to the user and tenant with whom it began. When that changes,
 * in whatever tab, the one that is under way still arrives, but ends here without an answer, and the rest isn't sent:
 * what of it is kept on the phone waits there for its owner.
 */
export function forItsOwner<T>(send: () => Promise<T>, { writes }: { writes: boolean }): Promise<T> {
  currentOwner()
  if (writes && performance.now() - endedAt < settling) return Promise.reject(failure('cancelled'))
  return new Promise((resolve, reject) => {
    waiting.add(reject)
    send()
      .finally(() => {
        // Another tab may have changed it a moment ago.
        currentOwner()
        waiting.delete(reject)
      })
      .then(resolve, reject)
  })
}
