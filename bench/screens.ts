/** How long a screen takes to open from home, from the moment the finger leaves the glass, and home to come back. */
import type { Page } from '@playwright/test'
import { serveBarePage } from './bare'
import { newPhone, open, type Demo } from './browser'
import type { Result } from './report'

const rounds = 6
/** Meanwhile the app fetches what is likely to be opened next. */
const lookingMs = 2500

const trips = [
  { name: 'profile', button: '.screen-header .actions > :last-child' },
  { name: 'notifications', button: '.screen-header .bell button' },
]
const home = '[data-screen=index]'

async function signIn(page: Page): Promise<void> {
  await page.fill('[autocomplete=username]', 'demo')
  await page.fill('[autocomplete=current-password]', 'demo')
  await page.tap('[type=submit]')
  await page.waitForSelector(home)
}

/** A finger's tap, without the checks that the driver does in the page. */
async function tap(page: Page, selector: string): Promise<void> {
  const { x, y, width, height } = (await page.locator(selector).boundingBox())!
  await page.touchscreen.tap(x + width / 2, y + height / 2)
}

export async function measureScreens({ browser, address }: Demo): Promise<Result[]> {
  const { page } = await open(await newPhone(browser), address)
  await signIn(page)
  const results: Result[] = []

  for (const { name, button } of trips) {
    const screen = `[data-screen=${name}]`
    /** Opens the screen from the page's start, and again. */
    async function travel(on: Page, at: string) {
      await on.goto(at)
      await on.waitForSelector(home)
      await on.waitForTimeout(lookingMs)
      const times: number[] = []
      for (let time = 0; time < 2; time++) {
        await on.evaluate(`void (opened = shownAfterTap('${screen}'))`)
        await tap(on, `${home} ${button}`)
        times.push(await on.evaluate<number>('opened'))
        await on.waitForTimeout(300)
        times.push(await on.evaluate<number>(`shownAfterBack('${home}')`))
        await on.waitForTimeout(300)
      }
      return times
    }

    await page.goto(address)
    await page.waitForSelector(home)
    await page.waitForTimeout(lookingMs)
    const first = await page.locator(home).evaluate((element) => element.outerHTML)
    await page.evaluate(`void (opened = shownAfterTap('${screen}'))`)
    await tap(page, `${home} ${button}`)
    const second = await page.evaluate<string>(
      `opened.then(() => document.querySelector('${screen}').outerHTML)`,
    )
    const bareAddress = await serveBarePage(name, await page.evaluate<string>('styles()'), first, second)
    const bare = await open(await newPhone(browser), bareAddress)

    const target = { times: 1.5 }
    const steps: Result[] = [
      { what: `Home → ${name}, first time`, unit: 'ms', app: [], bare: [], target },
      { what: `Back to home`, unit: 'ms', app: [], bare: [], target },
      { what: `Home → ${name}, again`, unit: 'ms', app: [], bare: [], target },
      { what: `Back to home`, unit: 'ms', app: [], bare: [], target },
    ]
    for (let round = 0; round < rounds; round++) {
      const times = { app: await travel(page, address), bare: await travel(bare.page, bareAddress) }
      steps.forEach((step, index) => {
        step.app.push(times.app[index]!)
        step.bare.push(times.bare[index]!)
      })
    }
    results.push(...steps)
    await bare.page.close()
  }
  return results
}
