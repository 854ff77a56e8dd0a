/** Tells the whole app what happened. Every listener has run when `emit` returns. */
import { onScopeDispose } from 'vue'
import type { Events, Off } from '@/types'
import { writeLine } from './log'

type Listener<E extends keyof Events> = (payload: Events[E]) => void

const listeners = new Map<keyof Events, Listener<never>[]>()

export function on<E extends keyof Events>(event: E, listener: Listener<E>): Off {
  listeners.set(event, [...(listeners.get(event) ?? []), listener])
  return () => off(event, listener)
}

export function once<E extends keyof Events>(event: E, listener: Listener<E>): Off {
  const stop = on(event, (payload) => {
    stop()
    listener(payload)
  })
  return stop
}

/** Without a listener, all listeners of the event go. */
export function off<E extends keyof Events>(event: E, listener?: Listener<E>): void {
  const left = listener ? (listeners.get(event) ?? []).filter((other) => other !== listener) : []
  if (left.length) listeners.set(event, left)
  else listeners.delete(event)
}

export function emit<E extends keyof Events>(
  event: E,
  ...payload: void extends Events[E] ? [] : [payload: Events[E]]
): void {
  for (const listener of (listeners.get(event) ?? []) as unknown as ((value: unknown) => void)[]) {
    try {
      listener(payload[0])
    } catch (error) {
      writeLine('error', `[bus] a listener of ${event} failed`, error)
    }
  }
}

/** Listens as long as the calling screen or component lives, also while the screen is covered. */
export function useBus<E extends keyof Events>(event: E, listener: Listener<E>): void {
  onScopeDispose(on(event, listener))
}
