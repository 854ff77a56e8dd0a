/** Whether the app is in front, and the link that opened it. */
import type { Off } from '@/types'
import { writeLine } from '../log'
import { catchUp } from '../storage/store'

type Side = 'show' | 'hide'

const listeners: Record<Side, (() => void)[]> = { show: [], hide: [] }
const lastListeners: Record<Side, (() => void)[]> = { show: [], hide: [] }
const isVisible = () => document.visibilityState !== 'hidden'

let front = isVisible()

function add(list: (() => void)[], listener: () => void): Off {
  list.push(listener)
  return () => {
    const index = list.indexOf(listener)
    if (index >= 0) list.splice(index, 1)
  }
}

/** At each return to the foreground. The app that starts in front gets no event for it. */
export const onShow = (listener: () => void): Off => add(listeners.show, listener)
export const onHide = (listener: () => void): Off => add(listeners.hide, listener)
/** For the page stack: the app hears of a change before its screens do. */
export const afterShow = (listener: () => void): Off => add(lastListeners.show, listener)
export const afterHide = (listener: () => void): Off => add(lastListeners.hide, listener)

export function inForeground(): boolean {
  return front
}

function tell(side: Side): void {
  front = side === 'show'
  for (const listener of [...listeners[side], ...lastListeners[side]]) {
    try {
      listener()
    } catch (error) {
      writeLine('error', `[lifecycle] a listener of ${side} failed`, error)
    }
  }
}

function leave(): void {
  if (front) tell('hide')
}

/** A tab that slept must not show, or write, what other tabs have changed since. */
function comeBack(): void {
  if (front || !isVisible()) return
  catchUp()
  tell('show')
}

document.addEventListener('visibilitychange', () => (isVisible() ? comeBack() : leave()))
addEventListener('pagehide', leave)
addEventListener('pageshow', comeBack)

let returns = 0
addEventListener('pageshow', ({ persisted }) => {
  if (persisted) returns += 1
})

/**
 * For work that fails when the page is left for another one: Safari ends it a moment before, and brings the page back as
 * it was. What this returns tells after a failure, when the page is back, whether that was the cause.
 */
export function watchLeaving(): () => Promise<boolean> {
  const before = returns
  return async () => {
    // Time stands still while the page is away.
    await new Promise((resolve) => setTimeout(resolve, 100))
    return returns !== before
  }
}

/** The link stays in this tab: the browser may drop the page while its user signs in. */
const argumentKey = 'kalvio_launch_argument'
let argument = sessionStorage.getItem(argumentKey) ?? ''
if (location.pathname.includes('/landing/')) {
  argument = location.href
  sessionStorage.setItem(argumentKey, argument)
  // Otherwise a reload would open the link again.
  history.replaceState(history.state, '', import.meta.env.BASE_URL)
}

/** The raw link that the app was opened with, or ''. */
export function launchArgument(): string {
  return argument
}

/** The link is done with: the next start opens it no more. */
export const forgetLaunchArgument = (): void => sessionStorage.removeItem(argumentKey)

/** A link that arrives while the app runs. In a browser each link opens a page of its own, so none does. */
export function onLaunchArgument(_listener: (raw: string) => void): Off {
  return () => {}
}
