import { computed, readonly, shallowRef, type ComputedRef, type ShallowRef } from 'vue'
import * as store from '@/platform/store'
import { useLatest } from './latest'

export interface LoadOptions<A extends unknown[]> {
  /** What the value belongs to, such as the id of the shown record. That of another one goes as soon as it is asked for. */
  about?(): unknown
  /** Tells the user. Not called for what nobody asked for. */
  failed?(error: unknown, ...asked: A): void
}

export interface Load<T, A extends unknown[] = []> {
  /** What was read last. It stays while it is read again, and when that fails: only `undefined` is "not known". */
  value: Readonly<ShallowRef<T | undefined>>
  loading: ComputedRef<boolean>
  /** What the load that shows is asking for. */
  asking: Readonly<ShallowRef<A | null>>
  failed: ComputedRef<boolean>
  error: Readonly<ShallowRef<unknown>>
  /** For the user, who sees that it runs and hears when it fails. Resolves with undefined then, and when overtaken. */
  load(...asked: A): Promise<T | undefined>
  /** The same unasked: nothing shows it, and a failure changes nothing. */
  renew(...asked: A): Promise<T | undefined>
  /** Takes over what is known without asking; what runs goes on. */
  set(value: T): void
  /** Forgets the value and whatever runs. */
  clear(): void
}

/** Reads one thing from the server: late replies are dropped, and "could not ask" stays apart from "there is none". */
export function useLoad<T, A extends unknown[] = []>(
  ask: (...asked: A) => Promise<T>,
  { about, failed }: LoadOptions<A> = {},
): Load<T, A> {
  const value = shallowRef<T>()
  const error = shallowRef<unknown>()
  const asking = shallowRef<A | null>(null)
  const latest = useLatest()
  let subject: unknown
  let tenant: string | undefined

  function forgetOthers(): void {
    const current = store.get('kalvio_tenant_id')
    if (current !== tenant || about?.() !== subject) value.value = error.value = undefined
    tenant = current
    subject = about?.()
  }

  async function run(asked: A, quiet: boolean): Promise<T | undefined> {
    const started = latest.start()
    forgetOthers()
    const wanted = subject
    const isCurrent = () => started() && about?.() === wanted
    // A quiet one that overtakes another goes on in its place: somebody waits for it.
    if (!quiet) asking.value = asked
    try {
      const found = await ask(...asked)
      if (!isCurrent()) return undefined
      error.value = undefined
      value.value = found
      return found
    } catch (reason) {
      if (!isCurrent()) return undefined
      if (asking.value || value.value === undefined) error.value = reason ?? new Error('failed')
      if (asking.value) failed?.(reason, ...asking.value)
      return undefined
    } finally {
      if (latest.isLast(started)) asking.value = null
    }
  }

  return {
    value,
    loading: computed(() => asking.value !== null),
    asking: readonly(asking) as Readonly<ShallowRef<A | null>>,
    failed: computed(() => error.value !== undefined),
    error,
    load: (...asked) => run(asked, false),
    renew: (...asked) => run(asked, true),
    set(known) {
      forgetOthers()
      value.value = known
    },
    clear() {
      latest.drop()
      asking.value = null
      value.value = error.value = undefined
    },
  }
}
