/** A tap whose screen can't open, or whose device function fails, must not look dead: what nobody told is told here. */
import type { App } from 'vue'
import { isFailure } from '../failures'
import { writeLine } from '../log'
import { toast } from './toast'

/** False for a fault of the app itself. */
function tell(reason: unknown): boolean {
  if (!isFailure(reason)) return false
  // Overtaken, or given up by the user: no news.
  if (reason.kind === 'cancelled') return true
  writeLine('warn', '[failure] nobody told', reason)
  toast(reason.message)
  return true
}

export function tellUncaughtFailures(app: App): void {
  addEventListener('unhandledrejection', (event) => {
    if (tell(event.reason)) event.preventDefault()
  })
  // What a listener in a template leaves behind ends here.
  app.config.errorHandler = (error) => {
    if (!tell(error)) writeLine('error', '[app] a view failed', error)
  }
}
