import { computed, readonly, shallowRef, type ComputedRef, type ShallowRef } from 'vue'
import { stack } from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import type { Owner } from '@/types'
import { isGone, kindOf, statusOf } from '@/utils/server/failure'
import { keepReply, keptReply } from '@/utils/offline/copies'
import { currentOwner } from '@/utils/session/owner'
import { storedToken } from '@/utils/session/session-headers'
import { useLatest } from './latest'

interface LoadOptions<T, A extends unknown[]> {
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
  /** The value goes, here and on the phone. By default when the server refuses it, or no longer has it. */
  gone?(error: unknown): boolean
}

export interface Load<T, A extends unknown[] = []> {
  /** What was read last. It stays while it is read again, and when that fails: only `undefined` is "not known". */
  value: Readonly<ShallowRef<T | undefined>>
  loading: ComputedRef<boolean>
  /** What the load that shows is asking for. */
  asking: Readonly<ShallowRef<A | null>>
  failed: ComputedRef<boolean>
  error: Readonly<ShallowRef<unknown>>
  /** The text key that tells why the value is an older one; '' when it isn't. */
  older: ComputedRef<Older>
  /** For the user, who sees that it runs and hears when it fails. Resolves with undefined then, and when overtaken. */
  load(...asked: A): Promise<T | undefined>
  /** The same unasked: nothing shows it, and a failure changes nothing, unless the value is known to have changed. */
  renew(...asked: A): Promise<T | undefined>
  /** Loads unless that runs, or was done within `maxAge` ms. Resolves with what is known then, if only an older value. */
  read(maxAge?: number, ...asked: A): Promise<T | undefined>
  /** Takes over what is known without asking; what runs goes on. */
  set(value: T): void
  /** Forgets the value and whatever runs. */
  clear(): void
}

/** Stands above a value that couldn't be read again. The network is named only when it was the cause. */
export type Older = '' | 'common.outdated' | 'common.notUpdated'

/** The screens that are reading a change. */
const readingChange: unknown[] = []
const topScreen = () => stack.value.at(-1)

/** Reads what is known to have changed: whatever its screen asks for meanwhile, and can't read, is marked as older. */
export async function readChanged(read: () => unknown): Promise<void> {
  const screen = topScreen()
  readingChange.push(screen)
  try {
    await read()
  } finally {
    readingChange.splice(readingChange.indexOf(screen), 1)
  }
}

/** Reads one thing from the server: late replies are dropped, and "could not ask" stays apart from "there is none". */
export function useLoad<T, A extends unknown[] = []>(
  ask: (...asked: A) => Promise<T>,
  { about, kept, revive, failed, gone = isGone }: LoadOptions<T, A> = {},
): Load<T, A> {
  const value = shallowRef<T>()
  const error = shallowRef<unknown>()
  const asking = shallowRef<A | null>(null)
  const latest = useLatest()
  /** When the server told the value; 0 when it never did. */
  let readAt = 0
  /** The value is that of an earlier start. */
  let isRecalled = false
  /** It is known to have changed since. */
  let hasChanged = false
  let running: Promise<T | undefined> | null = null
  let subject: unknown
  let tenant: string | undefined

  function forget(): void {
    value.value = error.value = undefined
    isRecalled = hasChanged = false
    readAt = 0
    running = null
  }
  function forgetOthers(): void {
    const current = store.get('kalvio_tenant_id')
    if (current !== tenant || about?.() !== subject) forget()
    tenant = current
    subject = about?.()
  }

  function start(asked: A, quiet: boolean): Promise<T | undefined> {
    forgetOthers()
    running = run(asked, quiet)
    return running
  }

  async function run(asked: A, quiet: boolean): Promise<T | undefined> {
    const started = latest.start()
    const wanted = subject
    const isCurrent = () => started() && about?.() === wanted
    const name = kept?.()
    const owner = currentOwner()
    const recalling = name && value.value === undefined && recall(name, owner)
    // A quiet one that overtakes another goes on in its place: somebody waits for it.
    if (!quiet) asking.value = asked
    hasChanged ||= readingChange.includes(topScreen())
    try {
      const found = await ask(...asked)
      if (!isCurrent()) return undefined
      error.value = undefined
      value.value = found
      isRecalled = hasChanged = false
      readAt = Date.now()
      if (name) keepReply(name, found, { owner, readAt })
      return found
    } catch (reason) {
      await recalling
      if (!isCurrent()) return undefined
      if (gone(reason)) {
        value.value = undefined
        if (name) keepReply(name, undefined, { owner })
      }
      const isTold = asking.value || isRecalled || hasChanged || error.value !== undefined
      if (isTold || value.value === undefined) error.value = reason ?? new Error('failed')
      // Whose session has ended is told that, on the sign-in screen.
      const hasEnded = statusOf(reason) === 401 && !storedToken()
      if (asking.value && !hasEnded) failed?.(reason, ...asking.value)
      return undefined
    } finally {
      if (latest.isLast(started)) asking.value = running = null
    }
  }

  /** Nobody waits for a weak network to see what is on the phone. */
  async function recall(name: string, owner: Owner): Promise<void> {
    const old = await keptReply<T>(name, owner)
    if (!old) return
    await revive?.(old.value)
    const isWanted = name === kept?.() && owner.tenantId === currentOwner().tenantId
    if (value.value !== undefined || !isWanted || gone(error.value)) return
    isRecalled = true
    readAt = old.readAt
    value.value = old.value
  }

  return {
    value,
    loading: computed(() => asking.value !== null),
    asking: readonly(asking) as Readonly<ShallowRef<A | null>>,
    failed: computed(() => error.value !== undefined),
    error,
    older: computed(() => {
      if (value.value === undefined || error.value === undefined || asking.value) return ''
      return kindOf(error.value) === 'network' ? 'common.outdated' : 'common.notUpdated'
    }),
    load: (...asked) => start(asked, false),
    renew: (...asked) => start(asked, true),
    async read(maxAge = 0, ...asked) {
      forgetOthers()
      const name = kept?.()
      if (maxAge && name && value.value === undefined) await recall(name, currentOwner())
      const age = Date.now() - readAt
      // What was read later than now is old: the phone's clock was ahead then.
      if (value.value !== undefined && age >= 0 && age < maxAge) return value.value
      // Somebody waits for it from now on.
      if (running) asking.value ??= asked
      await (running ?? start(asked, false))
      return value.value
    },
    set(next) {
      forgetOthers()
      value.value = next
      const name = kept?.()
      if (name) keepReply(name, next, { readAt })
    },
    clear() {
      latest.drop()
      asking.value = null
      forget()
    },
  }
}
