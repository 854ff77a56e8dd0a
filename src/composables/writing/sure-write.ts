import { isRefusal, statusOf } from '@/utils/server/failure'

/**
 * For writes that aren't queued. One without an answer may have arrived: what it changes is read before it is sent
 * again. `arrived` answers what to go on with when the change is there, and undefined when it isn't.
 */
export function useSureWrite<R>() {
  /** The writes that nobody answered. */
  const unsure = new Set<string>()

  return async function write(
    key: string,
    send: () => Promise<R>,
    arrived: () => Promise<R | undefined>,
  ): Promise<R> {
    if (unsure.has(key)) {
      const found = await arrived()
      unsure.delete(key)
      if (found !== undefined) return found
    }
    try {
      return await send()
    } catch (error) {
      if (isRefusal(statusOf(error))) throw error
      unsure.add(key)
      const found = await arrived().catch(() => undefined)
      if (found === undefined) throw error
      unsure.delete(key)
      return found
    }
  }
}
