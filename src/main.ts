import { createApp } from 'vue'
import './styles/tokens.css'
import './styles/global.css'
import App from './App.vue'
import { followOtherTabs } from './app/other-tabs'
import { loadScreen } from './app/routes'
import { startApp } from './app/start'
import * as files from './platform/files'
import * as pages from './platform/pages'
import { keepForOfflineStart, useNewestRelease } from './platform/releases'
import * as store from './platform/store'
import { initLocale } from './utils/i18n'

async function start(): Promise<void> {
  await useNewestRelease()
  // Its script loads while the stored values are read.
  void loadScreen('login')
  await store.ready
  await Promise.all([files.ready, initLocale()])
  createApp(App).mount('#app')
  const opened = pages.start(loadScreen, 'login')
  startApp()
  followOtherTabs()
  await opened
}

const splash = document.getElementById('splash')
start().then(
  () => {
    splash?.remove()
    keepForOfflineStart()
  },
  (error: unknown) => {
    splash?.classList.add('failed')
    throw error
  },
)
