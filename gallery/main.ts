import { createApp } from 'vue'
import '@/styles/tokens.css'
import '@/styles/global.css'
import { startHistory } from '@/platform/screens/browser-history'
import { newScreen, stack } from '@/platform/screens/pages'
import { ensureTexts, initLocale } from '@/utils/i18n'
import Gallery from './Gallery.vue'

await initLocale()
await ensureTexts()
// Sheets belong to a screen, whose place in the history they share.
stack.value = [newScreen('index')]
await startHistory(() => {})
createApp(Gallery).mount('#app')
