/** The page stack with screens of its own: each lists what happens to it. */
import '@/platform/older-browsers'
import { createApp, defineComponent, h } from 'vue'
import PageStack from '@/app/PageStack.vue'
import LocationSelector from '@/pages/location-selector/location-selector.vue'
import * as pages from '@/platform/screens/pages'
import type { RouteName } from '@/types'
import { ensureTexts } from '@/utils/i18n'

const events: string[] = []

/**
 * The label joins the name and the query values, so an id of 1 gives "workorder-detail 1". The
 * tall block makes the screen scroll.
 */
const screen = (name: RouteName) =>
  defineComponent(() => {
    const page = pages.usePage()
    const label = [name, ...Object.values(page.query)].join(' ')
    // Thrown before anything is recorded, so a screen that fails while it is set up leaves no
    // event.
    if (label === 'workorder-detail broken') throw new Error('broken')
    events.push(`${label}: load`)
    page.onShow(() => events.push(`${label}: show`))
    page.onHide(() => events.push(`${label}: hide`))
    page.onUnload(() => events.push(`${label}: unload`))
    return () => [h('h1', label), h('input'), h('button', 'open'), h('div', { style: 'height: 3000px' })]
  })

async function load(name: RouteName) {
  // The delay keeps a load pending long enough for other steps to come in between.
  await new Promise((resolve) => setTimeout(resolve, 20))
  if (name === 'manual') throw new Error('no network')
  // No screen opens it yet.
  if (name === 'location-selector') return LocationSelector
  return screen(name)
}

await ensureTexts()
createApp(PageStack).mount('#app')
await pages.start(load, 'login')
// Comes last, because the tests take pages on window as the sign that the start is over.
Object.assign(window, { pages, events })
