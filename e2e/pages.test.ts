/*
 * Checks the page stack in a real browser, where its screens have to agree with the entries of the
 * history. A Vite server, started once, serves the small app in page-stack, whose screens write
 * what happens to them into a global list. Each test begins with index as the only screen, moves
 * through the global pages object inside evaluate or with the browser's own back and forward, and
 * then compares the visible title, the events or the level in the history state.
 */
import { fileURLToPath } from 'node:url'
import { expect, test, type Page } from './session'
import vue from '@vitejs/plugin-vue'
import { createServer, type ViteDevServer } from 'vite'
import type * as Pages from '../src/platform/screens/pages'

/**
 * Both exist only in the browser, where main.ts puts them on window. They can be used inside
 * evaluate and its like, not in the test process itself.
 */
declare const pages: typeof Pages
declare const events: string[]

// One server serves them all.
test.describe.configure({ mode: 'default' })

let server: ViteDevServer
let address: string

test.beforeAll(async () => {
  const path = (name: string) => fileURLToPath(new URL(name, import.meta.url))
  // The project's own configuration is left out, so the Vue plugin and the alias are given here.
  // Port 0 takes any free port, which is why the address is read only after listening.
  server = await createServer({
    configFile: false,
    root: path('page-stack'),
    cacheDir: path('../node_modules/.vite-page-stack'),
    plugins: [vue()],
    resolve: { alias: { '@': path('../src') } },
    server: { port: 0, fs: { strict: false } },
    logLevel: 'error',
  })
  await server.listen()
  address = server.resolvedUrls!.local[0]!
})
test.afterAll(() => server.close())

const opened = (page: Page) => page.waitForFunction(() => 'pages' in window)
/**
 * Screens beneath the top one stay in the document, hidden. Tests that mean the whole stack look
 * for a plain h1 instead.
 */
const title = (page: Page) => page.locator('h1:visible')
/**
 * Takes out what it returns, so each call yields only the events since the call before.
 */
const news = (page: Page) => page.evaluate(() => events.splice(0))

test.beforeEach(async ({ page }) => {
  // Puts a known entry beneath the app, by which a test can tell that the back key has left it.
  await page.goto('about:blank')
  await page.goto(address)
  await opened(page)
  // The app starts with login. Index takes its place here, and the read that follows drops the
  // events of both.
  await page.evaluate(() => pages.replaceAll('index'))
  await news(page)
})

test('the back key closes one screen after the other and then leaves the app', async ({ page }) => {
  const list = page.locator('[data-screen=index]')
  await list.locator('input').fill('typed')
  await list.getByRole('button').focus()
  await list.evaluate((element) => element.scrollTo(0, 700))
  await page.evaluate(async () => {
    // Two taps on one card.
    await Promise.all([
      pages.push('workorder-detail', { id: '1' }),
      pages.push('workorder-detail', { id: '1' }),
    ])
    await pages.push('workorder-detail', { id: '2' })
  })
  await page.goBack()
  await expect(title(page)).toHaveText('workorder-detail 1')
  await page.goBack()
  await expect(title(page)).toHaveText('index')
  // A late font may move it by a few pixels.
  expect(await list.evaluate((element) => element.scrollTop)).toBeGreaterThan(650)
  await expect(list.locator('input')).toHaveValue('typed')
  await expect(list.getByRole('button')).toBeFocused()
  // Two taps give a single load. A new screen is loaded before the old one is hidden, so a failed
  // load can leave the old one untouched. On the way back, the closing screen is hidden and
  // unloaded before the one beneath is shown.
  expect(await news(page)).toEqual([
    'workorder-detail 1: load',
    'index: hide',
    'workorder-detail 1: show',
    'workorder-detail 2: load',
    'workorder-detail 1: hide',
    'workorder-detail 2: show',
    'workorder-detail 2: hide',
    'workorder-detail 2: unload',
    'workorder-detail 1: show',
    'workorder-detail 1: hide',
    'workorder-detail 1: unload',
    'index: show',
  ])
  await page.goBack()
  expect(page.url()).toBe('about:blank')
})

test('steps that follow each other at once end where they should', async ({ page }) => {
  await page.evaluate(async () => {
    await pages.push('workbench')
    // Not awaited, so the next steps are asked for while this one is under way. In order,
    // workbench closes, profile and calendar open, and approval replaces calendar. That leaves
    // index, profile and approval.
    void pages.back()
    void pages.push('profile')
    await pages.push('calendar')
    await pages.redirect('approval')
  })
  await expect(title(page)).toHaveText('approval')
  await page.goBack()
  await expect(title(page)).toHaveText('profile')
  // A step forward would show a closed screen.
  await page.goForward()
  // Index is level 1 and profile level 2. Going forward reaches the entry of the closed approval,
  // and the stack returns to 2 on its own, a little later, hence the poll.
  await expect.poll(() => page.evaluate(() => (history.state as { level: number }).level)).toBe(2)
  await expect(title(page)).toHaveText('profile')
  const outcome = await page.evaluate(async () => {
    const all = [pages.replaceAll('login'), pages.replaceAll('index'), pages.replaceAll('login')]
    return (await Promise.allSettled(all)).map(({ status }) => status)
  })
  // Only the last of the three takes effect. The calls that it overtakes are rejected rather than
  // left pending, so callers have to expect that.
  expect(outcome).toEqual(['rejected', 'rejected', 'fulfilled'])
  await expect(page.locator('h1')).toHaveText(['login'])
})

test('a list that takes the place of a form leaves no second one on the way back', async ({ page }) => {
  await page.evaluate(async () => {
    await pages.push('equipment')
    // Plain replacing would pile up three equipment screens after two rounds. Only the last may
    // remain, with its own viewMode, so that a single step back reaches index.
    for (const viewMode of ['grid', 'map'] as const) {
      await pages.push('equipment-create')
      await pages.redirect('equipment', { viewMode })
    }
  })
  await expect(title(page)).toHaveText('equipment map')
  await page.goBack()
  await expect(title(page)).toHaveText('index')
})

test('two steps back in quick succession close two screens, but pass over no open sheet', async ({
  page,
}) => {
  await page.evaluate(async () => {
    await pages.push('workbench')
    pages.coverWithSheet(undefined, () => events.push('asked'))
    for (const name of ['profile', 'calendar', 'approval'] as const) await pages.push(name)
    // The second step is taken while the first is being announced, so it falls into the handling
    // of the first. Approval and calendar close, and profile stays.
    addEventListener('popstate', () => history.back(), { once: true })
    history.back()
  })
  await expect(title(page)).toHaveText('profile')
  // A busy phone may tell of both at once.
  await page.evaluate(() => history.go(-2))
  await expect(title(page)).toHaveText('workbench')
  await expect.poll(() => page.evaluate(() => (history.state as { level: number }).level)).toBe(3)
  await page.goBack()
  await expect.poll(() => news(page)).toContain('asked')
  // The sheet's handler only notes that it was asked and doesn't uncover, so both the sheet and
  // its screen stay.
  await expect(title(page)).toHaveText('workbench')
})

test('a screen that cannot open leaves everything as it was', async ({ page }) => {
  const kinds = await page.evaluate(async () => {
    const kindOf = (error: { kind: string }) => error.kind
    return [
      await pages.push('manual').catch(kindOf),
      await pages.redirect('workorder-detail', { id: 'broken' }).catch(kindOf),
      await pages.back().catch(kindOf),
    ]
  })
  // In turn: the load itself fails, the screen throws while it is set up, and there is nothing
  // beneath index to go back to. The empty event list shows that index was never even hidden.
  expect(kinds).toEqual(['network', 'failed', 'unavailable'])
  await expect(page.locator('h1')).toHaveText(['index'])
  expect(await news(page)).toEqual([])
})

test('after a reload the back key leaves from the first screen', async ({ page }) => {
  await page.evaluate(async () => {
    await pages.push('workbench')
    await pages.push('profile')
  })
  await page.reload()
  await opened(page)
  // The reload starts the app afresh with login alone, although three screens were open before.
  // One step back must still leave it, without stopping at the entries of the old screens.
  await expect(page.locator('h1')).toHaveText(['login'])
  await page.goBack()
  expect(page.url()).toBe('about:blank')
})

test('a full view takes the back key before its screen does', async ({ page }) => {
  const closed = await page.evaluate(async () => {
    await pages.push('workbench')
    // Resolves only when the view's own callback runs, with the screen that is on top at that
    // moment. Were the screen closed first, the name would be index.
    return new Promise((resolve) => {
      pages.coverWithFullView(() => resolve(pages.top()))
      setTimeout(() => history.back(), 100)
    })
  })
  expect(closed).toBe('workbench')
  await page.goBack()
  await expect(title(page)).toHaveText('index')
})

test('the back key closes the open sheets of a screen before the screen', async ({ page }) => {
  await page.evaluate(async () => {
    // Each step back takes one answer from the list, and the sheet goes only on true. With false
    // and then true, the form is asked twice before it closes. The callback may use uncover
    // because it runs only after the const has been set.
    const open = (name: string, answers: boolean[]) => {
      const uncover = pages.coverWithSheet(undefined, () => {
        events.push(name)
        if (answers.shift()) uncover()
      })
    }
    await pages.push('workbench')
    open('drawer', [true])
    // It keeps a half-filled form at first.
    open('form', [false, true])
    await pages.push('profile')
    // What stays keeps its entry: from a new one, Safari's back gesture may go two steps.
    history.pushState = () => {}
  })
  await news(page)
  await page.goBack()
  await expect(title(page)).toHaveText('workbench')
  // The sheet opened last is asked first. The list is emptied before each step, so a step that
  // reached two sheets at once would show as two names and fail.
  for (const name of ['form', 'form', 'drawer']) {
    await news(page)
    await page.goBack()
    await expect.poll(() => news(page)).toEqual([name])
  }
  await expect(title(page)).toHaveText('workbench')
  await page.goBack()
  await expect(title(page)).toHaveText('index')
})

test('a screen lets the user choose from the places that it hands in, also when they change', async ({
  page,
}) => {
  await page.evaluate(async () => {
    // The push resolves to a channel to the new screen: on hears its choice, emit hands it the
    // places. The second list replaces the first, so East hall must be gone and west, named as
    // current, gets its mark.
    const selector = await pages.push('location-selector', { current: 'west' })
    selector.on('selectLocation', (chosen) => events.push(JSON.stringify(chosen)))
    selector.emit('setLocations', { locations: [{ value: 'east', label: 'East hall' }] })
    selector.emit('setLocations', {
      locations: [
        { value: 'west', label: 'West hall' },
        { value: 'pump', label: 'Pump room' },
      ],
    })
  })
  const places = page.locator('[data-screen=location-selector]')
  await expect(places.getByRole('button', { name: 'West hall' })).toHaveAttribute('aria-current', 'true')
  await expect(places.getByText('East hall')).toHaveCount(0)
  // The keyboard is there at once.
  await page.keyboard.type(' PUMP ')
  await places.getByRole('button', { name: 'Pump room' }).tap()
  await expect(title(page)).toHaveText('index')
  expect(await news(page)).toContain('{"value":"pump","label":"Pump room"}')
})
