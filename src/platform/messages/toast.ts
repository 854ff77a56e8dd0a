/** One short message at a time, above everything. Drawn by `app/overlays`. */
import { shallowRef } from 'vue'

export interface ToastOptions {
  icon?: 'none' | 'success' | 'error' | 'loading'
  /** 2000 ms unless given. */
  duration?: number
  /** At the foot unless given. */
  position?: 'top'
}

export interface Toast extends ToastOptions {
  text: string
}

export const shownToast = shallowRef<Toast | null>(null)

let timer: ReturnType<typeof setTimeout> | undefined

/** Replaces the toast that stands. */
export function toast(text: string, options: ToastOptions = {}): void {
  clearTimeout(timer)
  shownToast.value = { ...options, text }
  timer = setTimeout(hideToast, options.duration ?? 2000)
}

export function hideToast(): void {
  clearTimeout(timer)
  shownToast.value = null
}
