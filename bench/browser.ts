/** Pages on a phone whose processor is four times slower than this machine's. */
import { chromium, type Browser, type BrowserContext, type CDPSession, type Page } from '@playwright/test'
import { createDemo } from '../demo/server'
import { findChromium } from '../scripts/setup.mjs'

const slowedTimes = 4

export interface Demo {
  browser: Browser
  /** Where the app is. */
  address: string
}

export interface Opened {
  page: Page
  devtools: CDPSession
}

export async function startDemo(): Promise<Demo> {
  const { port, wsPort } = await createDemo({ push: 0 }).listen(0, 0)
  // The app calls these two ports of its own host.
  const rules = `MAP localhost:8000 127.0.0.1:${port}, MAP localhost:8765 127.0.0.1:${wsPort}`
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: [`--host-resolver-rules=${rules}`],
  })
  return { browser, address: 'http://localhost:8000/' }
}

/** Serves a built page in the way of the app; resolves with its address. */
export async function serve(dist: string): Promise<string> {
  const { port } = await createDemo({ dist }).listen(0, 0)
  return `http://localhost:${port}/`
}

/** Knows nothing of the app yet: no file, no stored value. */
export const newPhone = (browser: Browser): Promise<BrowserContext> =>
  browser.newContext({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    locale: 'zh-CN',
  })

export async function open(phone: BrowserContext, address: string): Promise<Opened> {
  const page = await phone.newPage()
  const devtools = await phone.newCDPSession(page)
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: slowedTimes })
  await page.addInitScript({ path: 'bench/probe.js' })
  await page.goto(address, { waitUntil: 'commit' })
  return { page, devtools }
}
