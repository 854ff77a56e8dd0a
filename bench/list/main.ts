/*
 * Mounts the card list by itself, once the locale and its texts are there.
 */
import { createApp } from 'vue'
import '@/styles/tokens.css'
import '@/styles/global.css'
import { ensureTexts, initLocale } from '@/utils/i18n'
import CardList from './CardList.vue'

await initLocale()
await ensureTexts()
createApp(CardList).mount('#app')
