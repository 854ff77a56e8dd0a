/** npm run pictures: takes those of the README. */
import { writeFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { newPhone, startDemo } from '../bench/browser'
import { signIn } from '../e2e/session'
import { ensureBuild } from './setup.mjs'

/** What stands still is drawn, and a tap that follows is none of a glove's second ones. */
const pause = (page: Page) => page.waitForTimeout(1000)

/**
 * Each key becomes the name of a picture's file, and its walk leads a page that is signed in to
 * what the picture shows.
 */
const walks: Record<string, (page: Page) => Promise<unknown>> = {
  home: pause,
  async inspection(page) {
    await page.getByRole('navigation').getByText('任务').tap()
    const card = page.locator('[data-screen=workorders] .card', { hasText: 'QD-01 桥式起重机 月度点检' })
    await card.first().tap()
    // The order may be new or already begun, so either label will do.
    await page.getByRole('button', { name: /^(开始|继续)点检$/ }).tap()
    const item = (name: string) => page.locator('.item', { hasText: name })
    for (const [name, answer] of [
      ['外观与焊缝', '正常'],
      ['紧固件', '正常'],
      ['防护栏与通道', '完好'],
      ['运行声音', '正常'],
      ['润滑情况', '磨损'],
      ['防脱钩装置', '正常'],
    ] as const) {
      await item(name).waitFor()
      await pause(page)
      await item(name).getByRole('radio', { name: answer }).tap()
    }
    await item('电机温度').getByRole('textbox').first().fill('62')
    await item('制动间隙').getByRole('textbox').first().fill('0.9')
    // Unlike `scrollIntoViewIfNeeded`, this moves the item to the top even when it is in view
    // already.
    await item('电机温度').evaluate((element) => element.scrollIntoView())
  },
  async equipment(page) {
    await page.locator('[data-screen=index]').getByRole('button', { name: '设备', exact: true }).tap()
    await page.getByPlaceholder(/搜索设备/).fill('QD-01')
    await page.getByRole('button', { name: 'QD-01 桥式起重机' }).tap()
    const history = page.getByRole('dialog').getByRole('button', { name: /班前巡检/ })
    await history.first().scrollIntoViewIfNeeded()
  },
}

// The demo runs this build, so it must be there before `startDemo`.
await ensureBuild()
const { browser, address } = await startDemo()
for (const [name, walk] of Object.entries(walks)) {
  const phone = await newPhone(browser)
  const page = await phone.newPage()
  await signIn(page, 'demo', address)
  await walk(page)
  await pause(page)
  const devtools = await phone.newCDPSession(page)
  // Playwright's own screenshots are PNG or JPEG; the browser's protocol gives WebP, as base64
  // that `writeFile` decodes. The folder `pictures` must exist below the working directory.
  const { data } = await devtools.send('Page.captureScreenshot', { format: 'webp', quality: 80 })
  await writeFile(`pictures/${name}.webp`, data, 'base64')
  await phone.close()
}
// The browser is still open and would keep the process from ending.
process.exit()
