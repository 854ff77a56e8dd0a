/** One screen of the stack: what listens to it, and its channel to the screen that opened it. */
import { markRaw, type Component, type InjectionKey } from 'vue'
import type { Off, RouteName } from '@/types'
import { writeLine } from '../log'

/** Messages between a screen and the one that it opened. */
export interface Channel {
  emit(event: string, data?: unknown): void
  on<T = unknown>(event: string, listener: (data: T) => void): Off
}

export type Moment = 'show' | 'hide' | 'unload'

/** A screen of the stack, as `app/PageStack.vue` draws it. */
export interface Screen {
  readonly key: number
  readonly name: RouteName
  readonly query: Record<string, string>
  readonly view: Component
  readonly hooks: Record<Moment, Set<() => void>>
  /** The screen's end of the channel, and its opener's. */
  readonly opener: Channel
  readonly opened: Channel
  /** What closes its open sheets, the uppermost last. */
  readonly sheets: Set<() => void>
  showing: boolean
  /** What went wrong while it was set up. */
  fault?: unknown
}

export const screenKey: InjectionKey<Screen> = Symbol('screen')

let lastKey = 0

export function newScreen(name: RouteName, query: object = {}, view: Component = {}): Screen {
  const texts = Object.entries(query).filter(([, value]) => value !== undefined && value !== null)
  const [opener, opened] = channelEnds()
  return {
    key: ++lastKey,
    name,
    query: Object.fromEntries(texts.map(([key, value]) => [key, String(value)])),
    view: markRaw(view),
    hooks: { show: new Set(), hide: new Set(), unload: new Set() },
    opener,
    opened,
    sheets: new Set(),
    showing: false,
  }
}

function channelEnds(): [Channel, Channel] {
  const ends = [new Map<string, Set<(data: never) => void>>(), new Map<string, Set<(data: never) => void>>()]
  const end = (own: number): Channel => ({
    emit(event, data) {
      for (const listener of ends[1 - own]!.get(event) ?? []) run(() => listener(data as never))
    },
    on(event, listener) {
      const listeners = ends[own]!.get(event) ?? new Set()
      ends[own]!.set(event, listeners.add(listener))
      return () => void listeners.delete(listener)
    },
  })
  return [end(0), end(1)]
}

/** One listener that fails keeps no other from hearing. */
export function run(listener: () => void): void {
  try {
    listener()
  } catch (error) {
    writeLine('error', '[pages] a listener of a screen failed', error)
  }
}

/** A hook runs once for each change: `show` and `hide` alternate, and a shown screen hides before it ends. */
export function tell(screen: Screen, moment: Moment): void {
  if (moment === 'unload') tell(screen, 'hide')
  else if (screen.showing === (moment === 'show')) return
  screen.showing = moment === 'show'
  for (const listener of screen.hooks[moment]) run(listener)
}
