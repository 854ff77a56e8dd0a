/**
 * The check of a stored session at the start. The application root and the sign-in screen both wait for it; it
 * runs once, and only it opens home.
 */
import { isFailure } from '@/platform/failures'
import { openHome } from './deep-link'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'

/** Opens home for who is signed in. False when it could not be opened: nobody is signed in then. */
export async function enterHome(): Promise<boolean> {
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

let running: Promise<boolean> | undefined

async function resume(): Promise<boolean> {
  const token = MobileAuth.getToken()
  if (!token) return false
  if (!(await MobileAuth.validateToken())) {
    // Somebody may have signed in on another tab meanwhile.
    if (MobileAuth.getToken() === token) MobileAuth.logout()
    return false
  }
  return enterHome()
}

/** Whether the stored session was still good: home is then open. Otherwise the user is signed out. */
export function resumeSession(): Promise<boolean> {
  running ??= resume().finally(() => {
    running = undefined
  })
  return running
}
