import { computed, readonly, ref, shallowRef, type ComputedRef, type ShallowRef } from 'vue'
import * as store from '@/platform/store'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { keepReply, keptReply } from '@/utils/offline/copies'
import { currentOwner } from '@/utils/session/owner'
import { storedToken } from '@/utils/session/session-headers'
import { useLatest } from './latest'

export interface LoadOptions<T, A extends unknown[]> {
  /** What the value belongs to, such as the id of the shown record. That of another one goes as soon as it is asked for. */
  about?(): unknown
  /**
   * Names the value for the next start of the app, '' when it isn't kept: it then shows until the server has answered,
   * and without a network.
   */
  kept?(): string
  /** Brings a kept value up to date before it shows. */
  revive?(value: T): Promise<unknown>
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
  /** The value is an older one: the server couldn't be asked for that of now. */
  older: ComputedRef<boolean>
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
  { about, kept, revive, failed }: LoadOptions<T, A> = {},
): Load<T, A> {
  const value = shallowRef<T>()
  const error = shallowRef<unknown>()
  const asking = shallowRef<A | null>(null)
  const latest = useLatest()
  const isOld = ref(false)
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
    const name = kept?.()
    const owner = currentOwner()
    if (name && value.value === undefined) void showKept(name)
    // A quiet one that overtakes another goes on in its place: somebody waits for it.
    if (!quiet) asking.value = asked
    try {
      const found = await ask(...asked)
      if (!isCurrent()) return undefined
      error.value = undefined
      value.value = found
      isOld.value = false
      if (name) keepReply(name, found, owner)
      return found
    } catch (reason) {
      if (!isCurrent()) return undefined
      // Who may no longer see it doesn't see the older one either.
      if (isOld.value && isRefusal(statusOf(reason))) value.value = undefined
      if (asking.value) isOld.value = value.value !== undefined
      if (asking.value || value.value === undefined) error.value = reason ?? new Error('failed')
      // Whose session has ended is told that, on the sign-in screen.
      const hasEnded = statusOf(reason) === 401 && !storedToken()
      if (asking.value && !hasEnded) failed?.(reason, ...asking.value)
      return undefined
    } finally {
      if (latest.isLast(started)) asking.value = null
    }
  }

  async function showKept(name: string): Promise<void> {
    const { tenantId } = currentOwner()
    const old = await keptReply<T>(name)
    if (old !== undefined) await revive?.(old)
    const isWanted = name === kept?.() && tenantId === currentOwner().tenantId
    if (old === undefined || value.value !== undefined || !isWanted || isRefusal(statusOf(error.value)))
      return
    isOld.value = true
    value.value = old
  }

  return {
    value,
    loading: computed(() => asking.value !== null),
    asking: readonly(asking) as Readonly<ShallowRef<A | null>>,
    failed: computed(() => error.value !== undefined),
    error,
    older: computed(() => isOld.value && asking.value === null),
    load: (...asked) => run(asked, false),
    renew: (...asked) => run(asked, true),
    set(known) {
      forgetOthers()
      value.value = known
      const name = kept?.()
      if (name) keepReply(name, known)
    },
    clear() {
      latest.drop()
      asking.value = null
      value.value = error.value = undefined
    },
  }
}
