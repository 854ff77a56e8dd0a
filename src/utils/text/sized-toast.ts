/** Toasts that stand longer the more there is to read. */
import { toast, type ToastOptions } from '@/platform/messages/toast'

interface SizedToastRequest extends ToastOptions {
  title?: string | number | null
}

interface SizedToast extends ToastOptions {
  title: string
  duration: number
}

/** The widest title that fits beside an icon. */
const iconWidth = 14

/** Chinese and Japanese characters are twice as wide as Latin ones. */
const widthOf = (title: string) =>
  [...title].reduce((width, character) => width + (character.codePointAt(0)! > 0xff ? 2 : 1), 0)

/** Null when there is nothing to say. */
export function buildToastOptions(request?: string | SizedToastRequest | null): SizedToast | null {
  const wanted: SizedToastRequest = typeof request === 'object' ? (request ?? {}) : { title: request }
  if (!wanted.title) return null
  const title = String(wanted.title)
  const excess = Math.max(0, widthOf(title) - iconWidth)
  const hasRoom = excess === 0 || (wanted.icon !== 'success' && wanted.icon !== 'error')
  return {
    ...wanted,
    title,
    icon: (hasRoom && wanted.icon) || 'none',
    duration: wanted.duration ?? Math.min(2000 + 120 * excess, 5000),
  }
}

export function showSizedToast(request?: string | SizedToastRequest | null): SizedToast | undefined {
  const options = buildToastOptions(request)
  if (!options) return undefined
  const { title, ...look } = options
  toast(title, look)
  return options
}
