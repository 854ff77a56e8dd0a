/**
 * The stack of live screens. Covered screens keep their state, timers and listeners. Each screen has an entry in
 * the browser's history, so that the back key and the back gesture close it.
 */
import { getCurrentScope, inject, nextTick, onScopeDispose, shallowRef, type Component } from 'vue'
import type { Off, PlainRoute, RouteName, Routes } from '@/types'
import { currentLevel, settleAt, startHistory, stepTo } from './browser-history'
import { asFailure, failure, isFailure } from '../failures'
import { afterHide, afterShow, inForeground } from './lifecycle'
import { newScreen, run, screenKey, tell, type Channel, type Moment, type Screen } from './live-screen'

export { newScreen, screenKey, tell, type Screen }

type QueryOf<N extends RouteName> = N extends PlainRoute ? [query?: Routes[N]] : [query: Routes[N]]

export interface Page<N extends RouteName = RouteName> {
  query: Routes[N]
  /** Also the first time, and at each return from a screen above or from the background. */
  onShow(listener: () => void): void
  onHide(listener: () => void): void
  onUnload(listener: () => void): void
  isTop(): boolean
  /** The user has it in front: a listener for `onShow` that is added now hears of the next return. */
  isShowing(): boolean
  /** Runs `action` after the time, unless the screen is closed or covered by then. */
  later(milliseconds: number, action: () => void): Off
  opener: Channel
}

type ScreenLoader = (name: RouteName) => Promise<Component>

export const stack = shallowRef<readonly Screen[]>([])
/** Screens that stay in the document until the one that takes their place stands. */
export const replaced = shallowRef<readonly Screen[]>([])

let loadScreen: ScreenLoader = () => Promise.reject(failure('unavailable'))
/** Full views above the top screen (scanner, pictures), which the back key closes first. */
const fullViews: (() => void)[] = []

// --- One step at a time

let queue: Promise<unknown> = Promise.resolve()

function enqueue<T>(step: () => T | Promise<T>): Promise<T> {
  const done = queue.then(step)
  queue = done.catch(() => {})
  return done
}

interface Navigation {
  text: string
  result: Promise<Screen>
}
let latest: Navigation | null = null
let latestReplaceAll: Navigation | null = null

/** Two taps on one button open one screen. */
function navigate(
  way: 'push' | 'redirect' | 'replaceAll',
  name: RouteName,
  query: object | undefined,
): Promise<Screen> {
  const text = JSON.stringify([way, name, query ?? {}])
  if (latest?.text === text) return latest.result
  const isOvertaken = () => way === 'replaceAll' && latestReplaceAll !== navigation
  const keep = { push: 0, redirect: -1, replaceAll: -Infinity }[way]
  const result = enqueue(() => openScreen(name, query, keep, isOvertaken)).finally(() => {
    if (latest === navigation) latest = null
  })
  const navigation: Navigation = { text, result }
  latest = navigation
  if (way === 'replaceAll') latestReplaceAll = navigation
  return result
}

// --- Opening and closing

/**
 * `keep` tells how many screens stay below: 0 all of them, -1 all but the top one, -Infinity none. One that takes the place
 * of the top one also takes that of its own kind below it: the way back doesn't grow.
 */
async function openScreen(
  name: RouteName,
  query: object | undefined,
  keep: number,
  isOvertaken: () => boolean,
): Promise<Screen> {
  const view = isOvertaken() ? null : await loadScreen(name).catch((error) => asFailure(error, 'network'))
  if (!view || isOvertaken()) throw failure('cancelled')
  if (view instanceof Error) throw view
  await closeFullViews()

  const before = stack.value
  const below = before.slice(0, Math.max(0, before.length + keep))
  if (keep === -1 && below.at(-1)?.name === name) below.pop()
  const screen = newScreen(name, query, view)
  replaced.value = before.slice(below.length)
  stack.value = [...below, screen]
  await nextTick()
  if (screen.fault !== undefined) {
    stack.value = before
    replaced.value = []
    throw asFailure(screen.fault)
  }

  const previous = before.at(-1)
  if (previous) tell(previous, 'hide')
  for (const old of replaced.value.toReversed()) tell(old, 'unload')
  replaced.value = []
  await settleHistory()
  // It stands before it asks for anything.
  await drawn()
  showTop()
  return screen
}

function showTop(): void {
  const screen = stack.value.at(-1)
  if (screen && inForeground()) tell(screen, 'show')
}

/** Resolves after the next frame. A page in the background draws none. */
export function drawn(): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, 120)
    requestAnimationFrame(() => {
      clearTimeout(timer)
      setTimeout(resolve)
    })
  })
}

/** One entry for each screen and full view, and one more as long as the top screen has an open sheet. */
const levels = () => stack.value.length + (stack.value.at(-1)?.sheets.size ? 1 : 0) + fullViews.length

const settleHistory = () => settleAt(levels())

/** Brings the screens in line with the history after a step of the user's or of `back`. */
async function followHistory(): Promise<void> {
  while (fullViews.length && currentLevel() < levels()) run(fullViews.pop()!)
  // What an open sheet of a covered screen holds isn't passed over, however many steps are taken at once.
  const held = stack.value.slice(0, -1).findLastIndex(({ sheets }) => sheets.size > 0)
  const reached = Math.max(currentLevel(), held + 1)
  const closing = stack.value.slice(Math.max(1, reached))
  if (closing.length) {
    // What lies below shows at once: a long screen takes a moment to end.
    replaced.value = closing
    stack.value = stack.value.slice(0, -closing.length)
    await drawn()
    for (const screen of closing.toReversed()) tell(screen, 'unload')
    replaced.value = []
    await nextTick()
    // The user has gone on, and is followed next.
    if (currentLevel() < reached && !stack.value.at(-1)!.sheets.size) return
    showTop()
  } else if (reached === stack.value.length) {
    // A sheet may stay, for instance to ask about what was entered.
    const close = [...stack.value.at(-1)!.sheets].at(-1)
    if (close) run(close)
    await nextTick()
  }
  await settleHistory()
}

async function closeFullViews(): Promise<void> {
  if (!fullViews.length) return
  for (const close of fullViews.splice(0).toReversed()) run(close)
  await settleHistory()
}

// --- For the app

/** Called once, when the stored values are there and the stack's view is mounted. Resolves when a screen stands. */
export async function start(load: ScreenLoader, first: PlainRoute): Promise<void> {
  loadScreen = load
  afterShow(showTop)
  afterHide(() => {
    const screen = stack.value.at(-1)
    if (screen) tell(screen, 'hide')
  })
  const ready = enqueue(() => startHistory(() => void enqueue(followHistory)))
  const opening = navigate('replaceAll', first, {})
  await ready
  await opening.catch((error: unknown) => {
    // The app may know a better first screen before this one stands.
    if (!isFailure(error, 'cancelled')) throw error
    return enqueue(() => {})
  })
}

/** Resolves when the new screen is loaded, shown and drawn; rejects, the stack unchanged, when it can't open. */
export async function push<N extends RouteName>(name: N, ...query: QueryOf<N>): Promise<Channel> {
  return (await navigate('push', name, query[0])).opened
}

export async function redirect<N extends RouteName>(name: N, ...query: QueryOf<N>): Promise<void> {
  await navigate('redirect', name, query[0])
}

/** One that is overtaken by another before it opened rejects as `cancelled`. */
export async function replaceAll<N extends RouteName>(name: N, ...query: QueryOf<N>): Promise<void> {
  await navigate('replaceAll', name, query[0])
}

let leaving: Promise<void> | null = null

/** Rejects when there is no screen below. Two taps on one button close one screen. */
export function back(): Promise<void> {
  leaving ??= enqueue(async () => {
    if (stack.value.length < 2) throw failure('unavailable')
    await closeFullViews()
    await stepTo(stack.value.length - 1)
    await followHistory()
  }).finally(() => (leaving = null))
  return leaving
}

export function top(): RouteName | '' {
  return stack.value.at(-1)?.name ?? ''
}

/** Whether a sheet or a full view stands above the top screen. */
export function isCovered(): boolean {
  return levels() > stack.value.length
}

export function depth(): number {
  return stack.value.length
}

/** "/pages/x/x", as it is stored and compared. */
export function routePath(name: string): string {
  return `/pages/${name}/${name}`
}

/** The screen that the calling component belongs to. Its listeners end with the component. */
export function usePage<N extends RouteName>(name?: N): Page<N> {
  const screen = inject(screenKey)
  if (!screen || (name && screen.name !== name)) {
    throw new Error(`This is not the screen "${name}", but ${screen ? `"${screen.name}"` : 'none'}`)
  }
  const add = (moment: Moment) => (listener: () => void) => {
    const own = () => listener()
    screen.hooks[moment].add(own)
    // The screen's own unload listeners run before its components go.
    if (getCurrentScope()) onScopeDispose(() => screen.hooks[moment].delete(own))
  }
  const isTop = () => stack.value.at(-1) === screen
  return {
    query: screen.query as unknown as Routes[N],
    onShow: add('show'),
    onHide: add('hide'),
    onUnload: add('unload'),
    isTop,
    isShowing: () => screen.showing,
    later(milliseconds, action) {
      const timer = setTimeout(() => {
        stop()
        if (isTop()) action()
      }, milliseconds)
      const stop = () => {
        clearTimeout(timer)
        screen.hooks.unload.delete(stop)
      }
      screen.hooks.unload.add(stop)
      return stop
    },
    opener: screen.opener,
  }
}

// --- For the other modules of this layer

/** Runs `action` when the screen that is on top now closes. */
export function whenTopCloses(action: () => void): Off {
  const hooks = stack.value.at(-1)?.hooks.unload
  hooks?.add(action)
  return () => void hooks?.delete(action)
}

/** A sheet above a screen: the back key closes it instead of the screen. The lowest one is closed last. */
export function coverWithSheet(screen: Screen | undefined, close: () => void, isLowest = false): Off {
  const sheets = (screen ?? stack.value.at(-1))?.sheets
  const above = isLowest ? [...(sheets ?? [])] : []
  for (const sheet of above) sheets!.delete(sheet)
  for (const sheet of [close, ...above]) sheets?.add(sheet)
  void enqueue(settleHistory)
  return () => {
    sheets?.delete(close)
    void enqueue(settleHistory)
  }
}

/** A full view stands above the screen: the back key closes it instead of the screen. */
export function coverWithFullView(close: () => void): Off {
  let ended = false
  void enqueue(() => {
    if (ended) return
    fullViews.push(close)
    return settleHistory()
  })
  return () => {
    ended = true
    void enqueue(async () => {
      const index = fullViews.indexOf(close)
      if (index < 0) return
      fullViews.splice(index, 1)
      await settleHistory()
    })
  }
}
