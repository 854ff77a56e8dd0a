/*
 * Starts work and reports faults from the home screen, and checks its layout on small windows and
 * with large text. Most steps happen in a dialog, which `drawer` picks as the last one open. The
 * longest test sends a fault report whose reply is lost, ends the session, signs in again and
 * submits the kept report a second time. The server is asked for the number of orders after each
 * attempt, and it has to be one both times.
 */
import { choosePhoto, expect, signIn, test, untilTold } from './session'

/**
 * Dialogs can lie on top of each other, and the last in the page is taken as the one in front. It
 * is worked out at each use, so it moves on when another opens.
 */
const drawer = (page: import('@playwright/test').Page) => page.getByRole('dialog').last()

test('an inspection is started from home and shows as in progress', async ({ page }) => {
  await signIn(page)
  const card = page.locator('.pending .card', { hasText: '立式加工中心 月度点检' }).first()
  await card.tap()
  await drawer(page).getByRole('button', { name: '点检' }).tap()
  await expect(page.getByRole('heading', { name: '工单详情' })).toBeVisible()
  await page.goBack()
  await expect(card.getByText('进行中')).toBeVisible()
})

test('a group opens with its orders, and its inspection with all of them', async ({ page }) => {
  await signIn(page)
  await page.locator('.pending .card', { hasText: 'JC-01 立式加工中心 月度联合点检' }).tap()
  await expect(drawer(page).getByRole('heading', { name: '设备清单' })).toBeVisible()
  await drawer(page).getByRole('button', { name: 'SOP' }).tap()
  await expect(drawer(page).getByText('上锁挂牌作业规程').first()).toBeVisible()
  await drawer(page).getByRole('button', { name: '关闭' }).tap()
  await drawer(page).getByRole('button', { name: '点检' }).tap()
  await expect(page.getByRole('heading', { name: /联合点检/ })).toBeVisible()
})

test('on a low phone the actions scroll away with the heading of the orders', async ({ page }) => {
  await page.setViewportSize({ width: 320, height: 640 })
  await signIn(page)
  await page.getByRole('button', { name: '更多' }).tap()
  await page.locator('.pending .card').last().scrollIntoViewIfNeeded()
  await expect(page.getByRole('heading', { name: '待处理工单' })).not.toBeInViewport()
})

test('large texts neither run into each other nor are cut off', async ({ page }) => {
  await signIn(page)
  // The value is stored as JSON, hence the quotes inside the quotes. It takes effect with the
  // reload below.
  await page.evaluate(() => localStorage.setItem('kalvio_language', '"ja"'))
  await page.reload()
  // Set after the reload, because a style put on the document by script is lost with the old page.
  await page.evaluate(() => document.documentElement.style.setProperty('--text-scale', '1.5'))
  await page.getByRole('button', { name: 'もっと見る' }).tap()
  const edges = await page.locator('.quick-actions .label').evaluateAll((labels) =>
    labels.map((label) => {
      // A range measures the text itself. The label's own box could keep its width while the
      // letters run out of it.
      const text = document.createRange()
      text.selectNodeContents(label)
      const { left, right, top } = text.getBoundingClientRect()
      return { left, right, top }
    }),
  )
  for (const [at, { right, top }] of edges.entries()) {
    const next = edges[at + 1]
    // Only neighbours at the same height are compared. If one text ends at 100, the next must
    // begin beyond 102. The last label has no neighbour and is passed over.
    if (next?.top === top) expect(next.left - right).toBeGreaterThan(2)
  }

  await page.setViewportSize({ width: 320, height: 640 })
  await page.getByRole('button', { name: '修理依頼' }).tap()
  const tile = drawer(page).locator('.add .text')
  // Text that is cut off makes the scroll height larger than the visible height; one pixel is
  // allowed for rounding.
  expect(await tile.evaluate((text) => text.scrollHeight - text.clientHeight)).toBeLessThanOrEqual(1)
})

test('a fault is reported with photos, and those that have no room are told', async ({ page }) => {
  await signIn(page)
  await page.getByRole('button', { name: '报修' }).tap()
  await drawer(page).getByRole('button', { name: '点击选择故障设备' }).tap()
  await page.getByPlaceholder(/搜索/).last().fill('QD-01')
  await page
    .getByRole('button', { name: /EQ-0001 / })
    .first()
    .tap()
  await page.getByLabel('故障简述').fill('吊钩晃动')
  await page.getByRole('button', { name: '添加照片' }).tap()
  // Five are chosen where three fit: the message speaks of the other 2, and the third photo has
  // its button.
  await choosePhoto(page, 5)
  await untilTold(page, '另外 2 张未添加')
  await expect(page.getByRole('button', { name: '添加照片 3' })).toBeVisible()
  await page.getByRole('button', { name: '提交报修' }).tap()
  await expect(page.getByRole('dialog')).toHaveCount(0)
})

test('a fault reported in a cellar outlives a closed app and an ended session, and reaches the server once', async ({
  page,
  context,
  server,
}) => {
  // The time makes the title unique, so the search for it counts this report alone.
  const title = `吊钩晃动 ${Date.now()}`
  const report = drawer(page)
  const query = new URLSearchParams({ search: title, include_hierarchy_children: 'true' })
  const count = async () => (await server.read(`work-orders?${query}`)).items.length
  await signIn(page)
  await page.getByRole('button', { name: '报修' }).tap()
  await report.getByRole('button', { name: '点击选择故障设备' }).tap()
  await page.getByRole('button', { name: /EQ-0001 / }).tap()
  await page.getByLabel('故障简述').fill(title)
  await page.getByRole('button', { name: '添加照片' }).tap()
  await choosePhoto(page)
  await expect(page.getByRole('button', { name: '添加照片 1' })).toBeVisible()

  // The server gets it, but its reply is lost, and nobody can look for it, neither before nor after.
  const isOrder = (url: URL) => url.pathname.endsWith('/work-orders')
  await context.route(isOrder, (route) =>
    route.request().method() === 'GET' ? route.abort() : route.continue(),
  )
  await server.fail('/work-orders', { method: 'POST', lost: true })
  await page.getByRole('button', { name: '提交报修' }).tap()
  await expect(report.getByText('保存在本机，尚未提交')).toBeVisible()
  // The phone calls the report not submitted, but the server already has it. This is the state in
  // which a careless second attempt would create another.
  expect(await count()).toBe(1)

  // Without its token the app has to ask for a sign-in again. Only this one entry is removed, so
  // the report and its photo stay on the phone.
  await page.evaluate(() => localStorage.removeItem('kalvio_token'))
  await context.unroute(isOrder)
  await signIn(page)
  await page.getByRole('button', { name: '报修' }).tap()
  await expect(page.getByLabel('故障简述')).toHaveValue(title)
  await expect(page.getByRole('button', { name: '添加照片 1' })).toBeVisible()
  // Set up before the tap so as not to miss the reply. It shows that the second attempt delivers
  // the photo too.
  const sent = page.waitForResponse(/\/attachments$/)
  await page.getByRole('button', { name: '提交报修' }).tap()
  expect((await sent).ok()).toBe(true)
  await expect(page.getByRole('dialog')).toHaveCount(0)

  // The second attempt has to join the order that exists and not add one.
  expect(await count()).toBe(1)
})
