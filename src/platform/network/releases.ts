/** Keeps the app's files on the device, and moves to a new release when no other tab runs the old one. */
import { writeLine } from '../log'

const tabLock = 'kalvio-tab'

/** Called before the first screen opens: it may load the page again. */
export async function useNewestRelease(): Promise<void> {
  if (!import.meta.env.PROD || !navigator.serviceWorker) return
  const waiting = (await navigator.serviceWorker.getRegistration())?.waiting
  if (waiting && !(await otherTabs())) {
    await new Promise<void>((goOn) => {
      const patience = setTimeout(goOn, 2000)
      const startAnew = () => {
        // Until the page has gone, the app would open a tapped link, and forget it.
        clearTimeout(patience)
        location.reload()
      }
      navigator.serviceWorker.addEventListener('controllerchange', startAnew, { once: true })
      // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a worker has no target
      waiting.postMessage({ type: 'SKIP_WAITING' })
    })
  }
  holdTabLock()
  // Safari takes it from a page that was left, and the way back brings the page without it.
  addEventListener('pageshow', ({ persisted }) => persisted && holdTabLock())
}

/** Held as long as this tab lives. */
function holdTabLock(): void {
  navigator.locks?.request(tabLock, { mode: 'shared' }, () => new Promise(() => {})).catch(() => {})
}

async function otherTabs(): Promise<boolean> {
  const locks = await navigator.locks?.query()
  return !locks || Boolean(locks.held?.some(({ name }) => name === tabLock))
}

/** Whether the server has replaced the release that runs here, and with it removed files that it still needs. */
export async function isOutdated(): Promise<boolean> {
  const entry = document.querySelector('script[type=module][src]')?.getAttribute('src')
  const page = await fetch(import.meta.env.BASE_URL, { cache: 'no-store' })
    .then((reply) => (reply.ok ? reply.text() : ''))
    .catch(() => '')
  return Boolean(entry) && page.includes('id="app"') && !page.includes(entry!)
}

export const startAgain = () => location.reload()

/** Called when the first screen stands, so that fetching the files doesn't slow it down. */
export function keepForOfflineStart(): void {
  if (!import.meta.env.PROD || !navigator.serviceWorker) return
  navigator.serviceWorker
    .register(`${import.meta.env.BASE_URL}sw.js`)
    .catch((error: unknown) => writeLine('warn', '[releases] no offline start', error))
}
