/** What the app does at launch, when it comes to the foreground and when it leaves it. */
import { watch } from 'vue'
import * as bus from '@/platform/bus'
import { inForeground, launchArgument, onHide, onLaunchArgument, onShow } from '@/platform/screens/lifecycle'
import * as pages from '@/platform/screens/pages'
import { system } from '@/platform/device/system'
import { checkAppUpdate } from '@/utils/app-update'
import { getStoredUserId, isAtSignIn } from '@/utils/session/current-user'
import { deepLinkRawUrl, deepLinkTarget, handleDeepLink, isUsable, parseDeepLink } from '@/entry/deep-link'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { checkAgain, resumeSession } from '@/entry/session-start'
import { cancelDelayedNotices, dropNotices, replayStoredNoticeOnShow } from '@/notices/delivery'
import { listenToRealtimeEvents, startRealtime, stopNotificationPoll } from '@/notices/realtime'
import { sendInspectionsSoon } from './unsent-inspections'

const updateGapMs = 300_000

let lastLaunchArgs = ''
let lastSilentUpdateCheckAt = 0
let noticesBelongTo: string | null = null

const log = (text: string) => writeLog('log', 'App', text)

function scheduleSilentUpdateCheck(force = false): void {
  if (!force && lastSilentUpdateCheckAt && Date.now() - lastSilentUpdateCheckAt < updateGapMs) return
  lastSilentUpdateCheckAt = Date.now()
  setTimeout(
    () => {
      checkAppUpdate({ silent: true }).catch((error: unknown) =>
        writeLog('warn', 'App', '[更新] 静默检查失败:', error),
      )
    },
    force ? 2500 : 600,
  )
}

/** A link that arrives while the app runs; the same one again is no news. */
function takeNewLink(argument: string): void {
  if (!argument || argument === lastLaunchArgs) return
  lastLaunchArgs = argument
  const target = parseDeepLink(argument)
  if (!isUsable(target)) return
  deepLinkTarget.value = target
  // From there the way leads home, where the link opens.
  if (isAtSignIn()) return
  if (MobileAuth.getToken()) {
    void handleDeepLink(target)
    return
  }
  pages
    .replaceAll('login')
    .catch((error: unknown) => writeLog('warn', 'App', '[DeepLink] no sign-in:', error))
}

/** A notice is for the user to whom it was sent: it goes when somebody else signs in, or nobody is left. */
function keepNoticesWithTheirUser(): void {
  const userId = getStoredUserId()
  if (!userId || (noticesBelongTo && noticesBelongTo !== userId)) dropNotices()
  noticesBelongTo = userId ?? noticesBelongTo
}

async function launch(): Promise<void> {
  log('App started')
  lastLaunchArgs = launchArgument()
  deepLinkRawUrl.value = lastLaunchArgs
  deepLinkTarget.value = parseDeepLink(lastLaunchArgs)
  onLaunchArgument((argument) => {
    deepLinkRawUrl.value = argument
    takeNewLink(argument)
  })
  scheduleSilentUpdateCheck(true)
  if (!MobileAuth.getToken()) return
  const resumed = await resumeSession()
  if (!resumed) return
  setTimeout(startRealtime, 2000)
  MobileAuth.startSessionHeartbeat()
  scheduleSilentUpdateCheck(true)
}

function show(): void {
  log('App in foreground')
  takeNewLink(launchArgument())
  startRealtime()
  MobileAuth.startSessionHeartbeat()
  checkAgain()
  sendInspectionsSoon()
  replayStoredNoticeOnShow()
  scheduleSilentUpdateCheck(false)
}

function hide(): void {
  log('App in background')
  cancelDelayedNotices()
  stopNotificationPoll()
}

/** Called once, when the stored state is there and before the first screen opens. */
export function startApp(): void {
  keepNoticesWithTheirUser()
  // Before the realtime roads restart, so that nothing of the last user is left when they do.
  bus.on('ws-auth-changed', keepNoticesWithTheirUser)
  listenToRealtimeEvents()
  void launch()
  onShow(show)
  onHide(hide)
  system.onNetwork((online) => {
    if (!online) return
    checkAgain()
    sendInspectionsSoon()
  })
  // After a start and a sign-in home stands.
  watch(isAtSignIn, sendInspectionsSoon)
  bus.on('tenant-switched', () => {
    checkAgain(0)
    sendInspectionsSoon()
  })
  if (inForeground()) show()
}
