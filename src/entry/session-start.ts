/**
 * The check of a stored session at the start. The application root and the sign-in screen both wait for it; it
 * runs once, and only it opens home.
 */
import { isFailure } from '@/platform/failures'
import * as pages from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { isAtSignIn } from '@/utils/session/current-user'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { within } from '@/utils/within'
import { openHome } from './deep-link'

/** Whoever comes back from the camera, which may have closed the app, doesn't wait for a weak network. */
const checkTime = 2500

/** Opens home for who is signed in. False when it could not be opened. */
export async function enterHome(): Promise<boolean> {
  try {
    await openHome()
    // The session has ended while home was on its way.
    if (!MobileAuth.getToken()) await pages.replaceAll('login')
    return true
  } catch (error) {
    // Overtaken: another screen opens instead.
    if (isFailure(error, 'cancelled')) return true
    writeLog('error', 'entry/session-start', '[Auth] home did not open:', error)
    return false
  }
}

/** When the server was asked last who is at work, and what they may do. A sign-in tells it, too. 0: it hasn't answered. */
let checkedAt = Date.now()

async function check(): Promise<'valid' | 'over' | 'unknown'> {
  checkedAt = Date.now()
  const found = await MobileAuth.checkSession()
  if (found === 'unknown') checkedAt = 0
  // The sign-in screen opens by itself, but doesn't say why.
  if (found === 'over' && !isAtSignIn()) toast(translate('common.sessionExpired'))
  return found
}

/** Asks again what is older than `maxAge` ms, or could not be found out: rights change during the day. */
export function checkAgain(maxAge = 600_000): void {
  if (Math.abs(Date.now() - checkedAt) >= maxAge && MobileAuth.getToken()) void check()
}

let running: Promise<boolean> | undefined

async function resume(): Promise<boolean> {
  if (!MobileAuth.getToken()) return false
  const found = await within(checkTime, check()).catch(() => 'unknown')
  if (found === 'over' || !MobileAuth.getToken()) return false
  // The sign-in screen may have opened again meanwhile: it waits for this answer, too.
  if (await enterHome()) return Boolean(MobileAuth.getToken())
  toast(translate('login.loginFailed'))
  return false
}

/**
 * Whether home is open. Only the server's refusal ends a session: without an answer the stored user goes on, and is
 * checked later.
 */
export function resumeSession(): Promise<boolean> {
  running ??= resume().finally(() => {
    running = undefined
  })
  return running
}
