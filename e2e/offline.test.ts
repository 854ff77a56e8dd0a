/*
 * Checks what the service worker makes possible: a start without a network, at the login or for a
 * signed-in user, and a change to a newer release that loses no link. The tests wait until the app
 * is kept on the phone before they cut the network or bring in another worker. One test does the
 * reverse and spoils a file during the installation, which must then fail as a whole.
 */
import { expect, signIn, test, untilKeptOffline, type Page } from './session'

test.use({ serviceWorkers: 'allow' })

test('opened once, the app starts without a network, also from a link', async ({ page, context }) => {
  const first = page.locator('[data-screen=login]')
  await page.goto('/')
  await expect(first).toBeVisible()
  await untilKeptOffline(page)
  await context.setOffline(true)
  await page.reload()
  await expect(first).toBeVisible()
  await page.goto('/app/open/landing/abc')
  await expect(first).toBeVisible()
  await expect(page).toHaveURL('/')
})

test('a page that comes in place of a missing file is not kept', async ({ page, context }) => {
  // The HTML page is served with status 200 under the address of a script, so the status alone
  // doesn't give it away.
  await context.route(/assets\/pdf-file/, (route) => route.fulfill({ path: 'index.html' }))
  await page.goto('/')
  const end = await page.evaluate(async () => {
    const { installing } = await navigator.serviceWorker.register('/sw.js')
    // The first change of state decides: a worker whose installation fails goes from installing to
    // redundant, a good one to installed.
    return new Promise((done) => installing?.addEventListener('statechange', () => done(installing.state)))
  })
  expect(end).toBe('redundant')
})

/** A page that was opened without a network takes itself for online: the browser doesn't tell it of the change. */
async function networkReturns(page: Page) {
  await page.context().setOffline(false)
  await page.evaluate(() => dispatchEvent(new Event('online')))
}

test('closed in a cellar, the app opens again for its user, who is checked when the network is back', async ({
  page,
  context,
}) => {
  await signIn(page)
  await untilKeptOffline(page)
  await context.setOffline(true)
  await page.close()
  const again = await context.newPage()
  await again.goto('/')
  const home = again.locator('[data-screen=index]')
  await expect(home).toBeVisible()

  // The wait begins before the network returns, or the answer could arrive before anybody listens
  // for it.
  const check = again.waitForResponse(/\/auth\/me$/)
  await networkReturns(again)
  expect((await check).status()).toBe(200)
  await expect(home).toBeVisible()

  await context.setOffline(true)
  await again.reload()
  await expect(home).toBeVisible()
  // Set while offline, so the app goes on showing home until the check. The inner quotes belong to
  // the value, which is stored as JSON.
  await again.evaluate(() => localStorage.setItem('kalvio_token', '"ended meanwhile"'))
  await networkReturns(again)
  await expect(again.locator('[data-screen=login]')).toBeVisible()
  await expect(again.getByLabel('用户名', { exact: true })).toBeVisible()
})

test('a link opens its notification also at the start that takes over a new release', async ({
  page,
  server,
}) => {
  const id = await server.notify('approval_submit')
  await signIn(page, 'tech')
  await untilKeptOffline(page)
  // Another address is a newer release.
  await page.evaluate(async () => {
    const { installing } = await navigator.serviceWorker.register('/sw.js?newer')
    await new Promise((done) => installing?.addEventListener('statechange', done, { once: true }))
  })

  // Counted from here on, so the sign-in doesn't matter. One start is the visit to the link, the
  // other the reload for the new release, and the link's target has to outlast it.
  let starts = 0
  page.on('domcontentloaded', () => (starts += 1))
  await page.goto(`/app/open/landing/${id}`)
  await expect(page.getByRole('heading', { name: '审批详情' })).toBeVisible()
  expect(starts).toBe(2)
})
