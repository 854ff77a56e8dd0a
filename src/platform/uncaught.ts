/** A tap whose screen can't open, or whose device function fails, must not look dead: what nobody told is told here. */
import { isFailure } from './failures'
import { writeLine } from './log'
import { toast } from './toast'

export function tellUncaughtFailures(): void {
  addEventListener('unhandledrejection', (event) => {
    if (!isFailure(event.reason)) return
    event.preventDefault()
    // Overtaken, or given up by the user: no news.
    if (event.reason.kind === 'cancelled') return
    writeLine('warn', '[failure] nobody told', event.reason)
    toast(event.reason.message)
  })
}
