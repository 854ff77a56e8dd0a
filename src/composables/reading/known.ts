/**
 * What was read from the server stays known: a failed request never turns it into "there is none", and views that
 * need the same thing read it once.
 */
import { readonly, ref, shallowRef, type Ref, type ShallowRef } from 'vue'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { writeLog } from '@/utils/log'
import { keepReply, keptReply } from '@/utils/offline/copies'
import { currentOwner } from '@/utils/session/owner'

export interface Known<T> {
  /** What was read last; `undefined` as long as nobody could ask. */
  value: Readonly<ShallowRef<T | undefined>>
  loading: Readonly<Ref<boolean>>
  /** The last request failed: the value is older, or missing. */
  failed: Readonly<Ref<boolean>>
  /** Asks unless it is being read, or was within `maxAge` ms. Answers what is known then, and never rejects. */
  read(maxAge?: number): Promise<T | undefined>
  /** Asks in any case: it has just been changed. */
  renew(): Promise<T | undefined>
  /** Takes over what is known without asking. */
  set(value: T): void
}

interface Kept<T> {
  found: T
  readAt: number
}

/** `kept` names what outlives a closed app. */
export function newKnown<T>(ask: () => Promise<T>, kept = ''): Known<T> {
  const owner = currentOwner()
  const value = shallowRef<T>()
  const loading = ref(false)
  const failed = ref(false)
  let readAt = -Infinity
  let running: Promise<void> | null = null
  let requests = 0
  let recalling: Promise<void> | undefined

  /** Nobody waits for a weak network to see what is on the phone. */
  async function recall(): Promise<void> {
    const last = await keptReply<Kept<T>>(kept, owner)
    if (!last || value.value !== undefined) return
    value.value = last.found
    readAt = last.readAt
  }
  function keep(): void {
    if (kept && value.value !== undefined) keepReply(kept, { found: value.value, readAt }, owner)
  }

  async function request(): Promise<void> {
    const number = ++requests
    loading.value = true
    try {
      const found = await ask()
      if (number !== requests) return
      value.value = found
      readAt = Date.now()
      failed.value = false
      keep()
    } catch (error) {
      writeLog('warn', 'composables/known', '[Known] not read:', error)
      await recalling
      if (number !== requests) return
      failed.value = true
      // Who may no longer see it doesn't see the older one either.
      if (isRefusal(statusOf(error))) {
        value.value = undefined
        if (kept) keepReply(kept, undefined, owner)
      }
    }
    running = null
    loading.value = false
  }

  return {
    value,
    loading: readonly(loading),
    failed: readonly(failed),
    async read(maxAge = 0) {
      if (kept && value.value === undefined) await (recalling ??= recall())
      if (value.value === undefined || Date.now() - readAt >= maxAge) await (running ??= request())
      return value.value
    },
    async renew() {
      if (kept) recalling ??= recall()
      await (running = request())
      return value.value
    },
    set(next) {
      value.value = next
      keep()
    },
  }
}

const shared = new Map<string, Known<unknown>>()

/** The same for every view that names it, for the current user and tenant. */
export function known<T>(name: string, ask: () => Promise<T>): Known<T> {
  const { userId, tenantId } = currentOwner()
  const key = JSON.stringify([userId, tenantId, name])
  let found = shared.get(key) as Known<T> | undefined
  if (!found) {
    found = newKnown(ask, name)
    shared.set(key, found as Known<unknown>)
  }
  return found
}
