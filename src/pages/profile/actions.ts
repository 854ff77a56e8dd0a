/** What asks before it acts. */
import { confirm } from '@/composables/asking/confirm'
import * as pages from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { getAppVersionName } from '@/utils/app-update'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { MobileTenant } from '@/utils/mobile-tenant'
import { OfflineStorage } from '@/utils/offline-storage'
import { showSizedToast } from '@/utils/text/sized-toast'
import { countOtherForms, type OfflineData } from './offline-data'

const log = (text: string, error: unknown) =>
  writeLog('error', 'pages/profile/profile', `[Profile] ${text}`, error)

/** Unsent work waits on this phone, which may go to somebody else now. */
export async function askToSignOut(offline: OfflineData): Promise<void> {
  // The count as it was last loaded; nothing is read again here.
  const count = offline.offlineCount.value
  // With a count of 0 the second entry is 0 itself, and `filter(Boolean)` drops it; with 3 the
  // message gets a second line.
  const message = [t('profile.logoutConfirm'), count && t('profile.logoutUnsent', { count })]
  const answer = await confirm({
    title: t('profile.logout'),
    message: message.filter(Boolean).join('\n'),
    danger: true,
  })
  // Only an explicit `false` stops this; whatever else `confirm` returns goes on.
  if (answer === false) return
  MobileAuth.logout()
  MobileTenant.clear()
  // The session is gone by now, so a screen that fails to open is only logged.
  await pages.replaceAll('login').catch((error: unknown) => log('the sign-in screen did not open:', error))
}

/** Unsent work goes too, so the question says how much there is. */
export async function askToClearCache(offline: OfflineData): Promise<void> {
  await offline.loadOfflineStats()
  // `offlineCount` covers requests and the drafts people must finish; the other forms are added
  // here, so 2 and 1 make 3. If those can't be counted they add 0, and the question is still
  // asked.
  const count = offline.offlineCount.value + (await countOtherForms().catch(() => 0))
  const message = [t('profile.clearCacheConfirm'), count && t('profile.clearCacheUnsent', { count })]
  const answer = await confirm({
    title: t('profile.clearCache'),
    message: message.filter(Boolean).join('\n'),
    danger: true,
  })
  if (answer === false) return
  try {
    await OfflineStorage.clearAll()
    showSizedToast({ title: t('profile.cacheCleared'), duration: 2200 })
  } catch (error) {
    log('the cache was not cleared:', error)
    toast(t('common.error'))
  }
  // Runs after a failure too, so the profile shows what is really left.
  await offline.loadOfflineStats()
}

export async function showAbout(): Promise<void> {
  const message = t('profile.aboutContent', { version: getAppVersionName() })
  await confirm({ title: t('profile.aboutTitle'), message, cancel: false })
}
