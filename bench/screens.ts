/** How long screens that people open all day take, from the moment the finger leaves the glass, and the way back. */
import type { Page } from '@playwright/test'
import { serveBarePage } from './bare'
import { newPhone, open, type Demo, type Opened } from './browser'
import type { Result } from './report'

const rounds = 4
/** After the first time, on a page that stays. */
const againTimes = 2
/** Meanwhile the app fetches what is likely to be opened next. */
const lookingMs = 2500
const pauseMs = 300

interface Trip {
  name: string
  /** The screen where it begins: home, unless `prepare` leads to another one. */
  from: string
  prepare?(page: Page): Promise<void>
  button: string
  to: string
  /** What has to stand there; by default the screen itself. */
  content?: string
  /** A main tab takes the place of home: no back key, but this button leads there again. */
  homeTab?: string
}

const trips: Trip[] = [
  { name: 'profile', from: 'index', button: '.screen-header .actions > :last-child', to: 'profile' },
  { name: 'notifications', from: 'index', button: '.screen-header .bell button', to: 'notifications' },
  {
    name: 'task center',
    from: 'index',
    button: 'nav button:nth-child(3)',
    to: 'workorders',
    content: '[role=listitem]',
    homeTab: 'nav button:first-child',
  },
  {
    name: '300 pieces of equipment',
    from: 'index',
    button: 'role=button[name="设备"]',
    to: 'equipment',
    content: '[role=listitem]',
  },
  {
    name: 'inspection of 120 items',
    from: 'workorder-detail',
    prepare: openYearlyInspection,
    button: 'text=/^(开始|继续)点检$/',
    to: 'inspection',
    content: '.item',
  },
]

const screen = (name: string) => `[data-screen=${name}]`

/** The port has the equipment and the checklist. */
async function signIn(page: Page): Promise<void> {
  await page.fill('[autocomplete=username]', 'demo')
  await page.fill('[autocomplete=current-password]', 'demo')
  await page.getByLabel('账套').tap()
  await page.getByRole('option', { name: '港口物流中心' }).tap()
  await page.tap('[type=submit]')
  await page.waitForSelector(screen('index'))
}

async function openYearlyInspection(page: Page): Promise<void> {
  await page.locator(`${screen('index')} nav button:nth-child(3)`).tap()
  const tasks = page.locator(screen('workorders'))
  await tasks.locator('input').first().fill('岸边集装箱起重机 年度检验准备')
  await tasks.locator('.card', { hasText: '岸边集装箱起重机 年度检验准备' }).first().tap()
}

/** A finger's tap, without the checks that the driver does in the page; resolves with the time until the element shows. */
async function tap(page: Page, button: string, wanted: string): Promise<number> {
  const { x, y, width, height } = (await page.locator(button).first().boundingBox())!
  await page.evaluate(`void (opened = shownAfterTap('${wanted}'))`)
  await page.touchscreen.tap(x + width / 2, y + height / 2)
  return page.evaluate<number>('opened')
}

async function measureTrip({ browser, address }: Demo, { page }: Opened, trip: Trip): Promise<Result[]> {
  const { name, prepare, button, homeTab, content = '' } = trip
  const from = screen(trip.from)
  const to = screen(trip.to)
  const go = (on: Page) => tap(on, `${from} >> ${button}`, `${to} ${content}`)

  async function begin(): Promise<void> {
    await page.goto(address)
    await page.waitForSelector(screen('index'))
    await prepare?.(page)
    await page.waitForSelector(from)
    await page.waitForTimeout(lookingMs)
  }
  await begin()
  const markup = (of: string) => page.locator(of).evaluate((element) => element.outerHTML)
  const first = await markup(from)
  await go(page)
  // Long lists draw their parts in turn: the bare page has them all.
  await page.waitForTimeout(lookingMs)
  const bareAddress = await serveBarePage(
    trip.to,
    await page.evaluate<string>('styles()'),
    [first, await markup(to)],
    { areTabs: Boolean(homeTab) },
  )
  const bare = await open(await newPhone(browser), bareAddress)

  const result = (what: string): Result => ({ what, unit: 'ms', app: [], bare: [], target: { times: 1.5 } })
  const opening = result(`To ${name}, first time`)
  const again = result(`To ${name}, again`)
  const back = result('… and back')
  async function travel(side: 'app' | 'bare', on: Page): Promise<void> {
    for (let time = 0; time <= againTimes; time++) {
      const step = time ? again : opening
      step[side].push(await go(on))
      await on.waitForTimeout(pauseMs)
      back[side].push(
        homeTab ? await tap(on, `${to} ${homeTab}`, from) : await on.evaluate(`shownAfterBack('${from}')`),
      )
      await on.waitForTimeout(pauseMs)
    }
  }
  for (let round = 0; round < rounds; round++) {
    await begin()
    await travel('app', page)
    await bare.page.goto(bareAddress)
    await bare.page.waitForSelector(from)
    await bare.page.waitForTimeout(pauseMs)
    await travel('bare', bare.page)
  }
  await bare.page.close()
  return [opening, again, back]
}

export async function measureScreens(demo: Demo): Promise<Result[]> {
  const app = await open(await newPhone(demo.browser), demo.address)
  await signIn(app.page)
  const results: Result[] = []
  for (const trip of trips) results.push(...(await measureTrip(demo, app, trip)))
  return results
}
