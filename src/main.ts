/*
 * Starts the app: the guards for failures, taps and the keyboard come first, then `start` waits
 * for the release and the language, mounts and opens the first screen. The splash leaves once the
 * first entry of the page stack has no fault; a failed start marks it instead. The first import
 * stands on top because modules are evaluated in order.
 */
import './platform/older-browsers'
import { createApp, watch } from 'vue'
import './styles/tokens.css'
import './styles/global.css'
import App from './App.vue'
import { followOtherTabs } from './app/other-tabs'
import { loadScreen } from './app/routes'
import { startApp } from './app/start'
import { dropSecondTaps } from './platform/screens/double-taps'
import * as files from './platform/device/files'
import { dropMovedTaps } from './platform/screens/moved-taps'
import * as pages from './platform/screens/pages'
import { keepForOfflineStart, useNewestRelease } from './platform/network/releases'
import { system } from './platform/device/system'
import { tellUncaughtFailures } from './platform/messages/uncaught'
import { makeRoomForKeyboard } from './platform/screens/keyboard'
import { initLocale } from './utils/i18n'

const app = createApp(App)

async function start(): Promise<void> {
  await Promise.all([useNewestRelease(), initLocale()])
  app.mount('#app')
  // Not awaited yet, so the two calls below run while the screen still loads.
  const opening = pages.start(loadScreen, 'login')
  startApp()
  followOtherTabs()
  await opening
}

tellUncaughtFailures(app)
dropSecondTaps()
dropMovedTaps()
makeRoomForKeyboard()
system.followTextSize()
const splash = document.getElementById('splash')
// It goes in the frame that shows the first screen.
const isOpen = ([screen]: typeof pages.stack.value) => screen && screen.fault === undefined
watch(pages.stack, (screens) => isOpen(screens) && splash?.remove(), { flush: 'post' })
start().then(
  () => {
    keepForOfflineStart()
    system.whenIdle(() => void files.removeUnused().catch(() => {}))
  },
  (error: unknown) => {
    splash?.classList.add('failed')
    // Thrown again: without it the promise would count as handled and the failure would go
    // unreported.
    throw error
  },
)
