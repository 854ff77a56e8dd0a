/*
 * Enters inspection findings, parts and photos, and checks that work done without a network
 * survives and is sent once. The first test loads what it needs while online, goes offline, saves
 * a finding and a part, and leaves a second finding half written when the page is closed. A new
 * page in the same context shares that storage and finds all of it before the network returns and
 * the data is sent. The result is then read from the server, where one finding and one booking
 * must have arrived. The second test attaches a photo while online.
 */
import { choosePhoto, expect, signIn, test, untilKeptOffline, untilStored, type Page } from './session'

// The app is opened again below without a network, which works only if a service worker can answer
// for the page.
test.use({ serviceWorkers: 'allow' })

const dialog = (page: Page) => page.getByRole('dialog').last()

async function openInspection(page: Page) {
  await page.getByRole('navigation').getByText('任务').tap()
  const tasks = page.locator('[data-screen=workorders]')
  await tasks.locator('.card', { hasText: 'QD-01 桥式起重机 月度点检' }).first().tap()
  // Both names are accepted, because the inspection has already been started when it is opened for
  // the second time.
  await page.getByRole('button', { name: /^(开始|继续)点检$/ }).tap()
  await page.locator('.item').first().waitFor()
}
const openFinding = (page: Page) => page.getByRole('button', { name: '添加发现' }).tap()

test('a finding with its photo and a part, entered in a cellar, outlive the app and reach the server once', async ({
  page,
  context,
  server,
}) => {
  await signIn(page)
  await untilKeptOffline(page)
  // What a booking will need has been read.
  await page.waitForLoadState('networkidle')
  await openInspection(page)
  await context.setOffline(true)

  await openFinding(page)
  await dialog(page).getByLabel('问题描述').fill('井道照明损坏')
  await dialog(page).getByRole('radio', { name: '严重' }).tap()
  await dialog(page).getByRole('button', { name: '添加照片' }).tap()
  await choosePhoto(page)
  await dialog(page).getByRole('button', { name: '添加照片 1' }).waitFor()
  await dialog(page).getByRole('button', { name: '提交' }).tap()
  await expect(page.getByText('待同步')).toBeVisible()

  await page.getByRole('button', { name: '添加用料' }).tap()
  await dialog(page)
    .getByRole('button', { name: /^备件 / })
    .tap()
  await page.getByRole('option').first().tap()
  await dialog(page).getByRole('button', { name: '添加用料' }).tap()
  await expect(dialog(page).getByText('离线')).toBeVisible()
  await dialog(page).getByRole('button', { name: '关闭' }).last().tap()

  // Another one is only begun when the phone closes the app.
  await openFinding(page)
  await dialog(page).getByLabel('问题描述').fill('底坑积水')
  // The draft must have reached storage before the page is closed, or there would be nothing to
  // restore.
  await untilStored(page, '底坑积水')
  await page.close()

  // The context is still offline, so this page too has to start from what the phone has kept.
  const again = await context.newPage()
  await again.goto('/')
  await again.locator('[data-screen=index]').waitFor()
  await openInspection(again)
  await expect(again.getByText('井道照明损坏')).toHaveCount(1)
  await openFinding(again)
  // The unfinished finding comes back only in its form; the saved one above is already in the
  // list.
  await expect(dialog(again).getByLabel('问题描述')).toHaveValue('底坑积水')
  await dialog(again).getByRole('button', { name: '取消' }).tap()
  await again.goto('/')
  await context.setOffline(false)
  await again.getByRole('navigation').getByText('我的').tap()
  await again.getByRole('button', { name: /离线数据/ }).tap()
  await again.getByRole('button', { name: '立即同步' }).tap()
  // Two entries were waiting, the finding and the part. The photo travels with its finding and
  // isn't counted separately.
  await expect(again.getByText('成功2 失败0')).toBeVisible()

  // The search may match several orders of this name, so the records of all of them are collected.
  const { items: orders } = await server.read(
    'work-orders?search=QD-01 桥式起重机 月度点检&include_hierarchy_children=true&page_size=200',
  )
  // Some replies wrap their list in `items` and others are the list itself; both kinds end up in
  // one flat array.
  const all = async (path: string) =>
    (
      await Promise.all(
        orders.map(({ work_order_id }: { work_order_id: string }) =>
          server.read(`work-orders/${work_order_id}/${path}`),
        ),
      )
    ).flatMap((reply) => reply.items ?? reply)
  // For arrays `toMatchObject` also compares the length, so a second finding, or a second photo on
  // this one, would fail here.
  expect(await all('additional-findings')).toMatchObject([
    { description: '井道照明损坏', severity: 'critical', photo_urls: [expect.stringContaining('http')] },
  ])
  // The limit lies 600,000 milliseconds, or ten minutes, in the past. A part booked eleven minutes
  // ago belongs to something earlier and is left out.
  const today = Date.now() - 600_000
  const booked = (await all('materials')).filter(
    ({ created_at }: { created_at: string }) => Date.parse(created_at) > today,
  )
  expect(booked).toHaveLength(1)
})

test('a photo is attached to an inspection and opens in full', async ({ page }) => {
  await signIn(page)
  await openInspection(page)
  const upload = page.getByRole('button', { name: '上传' })
  // Cards are drawn when they come into sight: nobody taps before they stand still.
  await upload.scrollIntoViewIfNeeded()
  await upload.tap()
  await choosePhoto(page)
  const file = page.getByRole('button', { name: /icon-192/ }).first()
  // The picture itself has to be visible before the tap, not just the entry that holds it.
  await expect(file.locator('img')).toBeVisible()
  await file.tap()
  await expect(page.locator('.viewer, .picture-view, [role=dialog]').last()).toBeVisible()
})
