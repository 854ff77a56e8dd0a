import { createApp } from 'vue'
import '@/styles/tokens.css'
import '@/styles/global.css'
import { ready } from '@/platform/store'
import { ensureTexts, initLocale } from '@/utils/i18n'
import Gallery from './Gallery.vue'

await ready
await initLocale()
await ensureTexts()
createApp(Gallery).mount('#app')
