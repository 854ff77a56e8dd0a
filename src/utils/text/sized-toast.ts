/** Toasts without an icon that would take the room of a long text. */
import { shortWidth, timeToRead, toast, widthOf, type ToastOptions } from '@/platform/messages/toast'

interface SizedToastRequest extends ToastOptions {
  title?: string | number | null
}

interface SizedToast extends ToastOptions {
  title: string
  duration: number
}

/** Null when there is nothing to say. */
export function buildToastOptions(request?: string | SizedToastRequest | null): SizedToast | null {
  const wanted: SizedToastRequest = typeof request === 'object' ? (request ?? {}) : { title: request }
  if (!wanted.title) return null
  const title = String(wanted.title)
  const hasRoom = widthOf(title) <= shortWidth || (wanted.icon !== 'success' && wanted.icon !== 'error')
  return {
    ...wanted,
    title,
    icon: (hasRoom && wanted.icon) || 'none',
    duration: wanted.duration ?? timeToRead(title),
  }
}

export function showSizedToast(request?: string | SizedToastRequest | null): SizedToast | undefined {
  const options = buildToastOptions(request)
  if (!options) return undefined
  const { title, ...look } = options
  // One that nobody has given a time is over with the next tap.
  const duration = typeof request === 'object' ? request?.duration : undefined
  toast(title, { ...look, duration })
  return options
}
