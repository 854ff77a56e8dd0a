import { createApp } from 'vue'
import '@/styles/tokens.css'
import '@/styles/global.css'
import { ensureTexts, initLocale } from '@/utils/i18n'
import Gallery from './Gallery.vue'

await initLocale()
await ensureTexts()
createApp(Gallery).mount('#app')
