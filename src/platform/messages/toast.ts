/** One short message at a time, above everything. Drawn by `app/overlays`. */
import { shallowRef } from 'vue'

export interface ToastOptions {
  icon?: 'none' | 'success' | 'error' | 'loading'
  /** It stands longer when it takes longer to read. */
  duration?: number
  /** At the foot unless given. */
  position?: 'top'
}

export interface Toast extends ToastOptions {
  text: string
}

export const shownToast = shallowRef<Toast | null>(null)

let timer: ReturnType<typeof setTimeout> | undefined
let since = 0

/** As long as every message stands, in ms. */
const glance = 2000

/** The widest text that is read at a glance, and fits beside an icon. */
export const shortWidth = 14

/** Chinese and Japanese characters are twice as wide as Latin ones. */
export const widthOf = (text: string) =>
  [...text].reduce((width, character) => width + (character.codePointAt(0)! > 0xff ? 2 : 1), 0)

export const timeToRead = (text: string) =>
  Math.min(glance + 120 * Math.max(0, widthOf(text) - shortWidth), 12_000)

/** Replaces the toast that stands. */
export function toast(text: string, options: ToastOptions = {}): void {
  clearTimeout(timer)
  shownToast.value = { ...options, text }
  since = performance.now()
  timer = setTimeout(hideToast, Math.max(options.duration ?? 0, timeToRead(text)))
}

export function hideToast(): void {
  clearTimeout(timer)
  shownToast.value = null
}

/** Whoever goes on after the given time, or else a glance, has read it, and wants to see what it covers. */
function goOn(): void {
  if (performance.now() - since >= (shownToast.value?.duration ?? glance)) hideToast()
}
addEventListener('click', goOn, true)
