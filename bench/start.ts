/** What the sign-in screen loads, and how long it takes until it can be used. */
import type { BrowserContext } from '@playwright/test'
import { serveBarePage } from './bare'
import { newPhone, open, type Demo } from './browser'
import type { Result } from './report'

const rounds = 15

export async function measureStart({ browser, address }: Demo): Promise<Result[]> {
  // The promise signInShown has been waiting since before the page's own scripts, so asking for it
  // late does not change the result; ms counts from the start of the navigation.
  async function start(phone: BrowserContext, at: string) {
    const { page } = await open(phone, at)
    return { page, ms: await page.evaluate<number>('signInShown') }
  }
  async function load(at: string): Promise<number> {
    const { page, ms } = await start(await newPhone(browser), at)
    // The browser lists a request only when it has ended, so those begun before ms need time to
    // finish.
    await page.waitForLoadState('networkidle')
    return (await page.evaluate<number>(`loadedBefore(${ms})`)) / 1000
  }

  const { page } = await start(await newPhone(browser), address)
  const markup = await page.innerHTML('#app')
  const bare = await serveBarePage('sign-in', await page.evaluate<string>('styles()'), [markup])
  const size: Result = {
    what: 'Compressed size of the sign-in screen',
    unit: 'kB',
    app: [await load(address)],
    bare: [await load(bare)],
    target: { most: 100 },
  }

  const first: Result = {
    what: 'Sign-in screen usable, first start',
    unit: 'ms',
    app: [],
    bare: [],
    target: { times: 1.5 },
  }
  // The spread alone would share the arrays of the first result, so this one gets its own.
  const later: Result = { ...first, what: 'Sign-in screen usable, later starts', app: [], bare: [] }
  const known = { app: await newPhone(browser), bare: await newPhone(browser) }
  // This visit is not counted: later starts begin once the service worker is active.
  await (await start(known.app, address)).page.evaluate('navigator.serviceWorker.ready.then(() => {})')
  await start(known.bare, bare)
  for (let round = 0; round < rounds; round++) {
    for (const [side, at] of [
      ['app', address],
      ['bare', bare],
    ] as const) {
      // A new context has nothing cached, which makes this a first start. It is closed whole,
      // while the known phones lose just the page and keep what they stored.
      const phone = await newPhone(browser)
      first[side].push((await start(phone, at)).ms)
      await phone.close()
      const again = await start(known[side], at)
      later[side].push(again.ms)
      await again.page.close()
    }
  }
  return [size, first, later]
}
