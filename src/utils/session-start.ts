/**
 * The check of a stored session at the start. The application root and the sign-in screen both wait for it; it
 * runs once, and only it opens home.
 */
import { isFailure } from '@/platform/failures'
import { openHome } from './deep-link'
import { writeLog } from './log'
import { MobileAuth } from './mobile-auth'

let running: Promise<boolean> | undefined

async function resume(): Promise<boolean> {
  if (!MobileAuth.getToken()) return false
  if (!(await MobileAuth.validateToken())) {
    MobileAuth.logout()
    return false
  }
  try {
    await openHome()
  } catch (error) {
    // Overtaken: another screen opens instead.
    if (isFailure(error, 'cancelled')) return true
    writeLog('error', 'utils/session-start', '[Auth] home did not open:', error)
    MobileAuth.logout()
    return false
  }
  return true
}

/** Whether the stored session was still good: home is then open. Otherwise the user is signed out. */
export function resumeSession(): Promise<boolean> {
  running ??= resume().finally(() => {
    running = undefined
  })
  return running
}
