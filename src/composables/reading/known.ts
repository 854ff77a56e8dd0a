/** What several views need is read once: it outlives them, and stays on the phone. */
import { effectScope } from 'vue'
import { currentOwner } from '@/utils/session/owner'
import { useLoad, type Load } from './load'

const shared = new Map<string, unknown>()

/** The same for every view that names it, for the current user and tenant. */
export function share<T>(name: string, make: () => T): T {
  const { userId, tenantId } = currentOwner()
  const key = JSON.stringify([userId, tenantId, name])
  // It doesn't end with the view that came first.
  if (!shared.has(key)) shared.set(key, effectScope(true).run(make))
  return shared.get(key) as T
}

/** `read(maxAge)` of it asks only for what is older. */
export const known = <T>(name: string, ask: () => Promise<T>): Load<T> =>
  share(name, () => useLoad(ask, { kept: () => name }))
