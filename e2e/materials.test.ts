/*
 * Takes the form for booking parts on an order through a bad network. The first test books while
 * offline, so the entry waits on the phone, outlasts a reload and is sent from the profile. The
 * second breaks single requests, so the form has to list the parts from elsewhere, and then taps
 * beside it to see that a chosen part isn't thrown away.
 */
import { expect, signIn, test, untilKeptOffline, untilTold } from './session'

test.use({ serviceWorkers: 'allow' })

test('parts booked in a cellar wait on the phone and are sent from the profile', async ({
  page,
  context,
}) => {
  await signIn(page)
  // Has to come before the network goes, since the reload further down happens offline and can
  // only be served from what the phone has stored.
  await untilKeptOffline(page)
  await page.locator('.pending .card', { hasText: 'JC-01 立式加工中心 月度联合点检' }).tap()
  await page.getByRole('button', { name: '统一领料' }).tap()
  const drawer = page.getByRole('dialog', { name: /领料/ })
  await drawer.getByRole('button', { name: 'JC-01 主轴' }).tap()
  await drawer.getByRole('button', { name: /^备件 / }).tap()
  // The keyboard comes: what is found stays above it.
  const { width, height } = page.viewportSize()!
  await drawer.getByPlaceholder(/搜索备件/).tap()
  await page.setViewportSize({ width, height: 420 })
  await expect(page.getByRole('option').nth(1)).toBeInViewport({ ratio: 1 })
  await page.setViewportSize({ width, height })
  await page.getByRole('option').first().tap()
  await context.setOffline(true)
  await drawer.getByRole('button', { name: '添加领料' }).tap()
  await expect(drawer.getByText('离线').first()).toBeVisible()

  // The phone closes the app, still in the cellar.
  await page.reload()
  await page.getByRole('navigation').getByText('我的').tap()
  await context.setOffline(false)
  await page.getByRole('button', { name: /离线数据/ }).tap()
  await page.getByRole('button', { name: '立即同步' }).tap()
  await untilTold(page, '成功1 失败0')
})

test('a form on a bad network lists what it can, and keeps its entry from a stray tap', async ({ page }) => {
  await signIn(page)
  await page.locator('.pending .card', { hasText: 'JC-01 立式加工中心 月度联合点检' }).tap()
  // Just the first matching request is aborted. Later ones go through, so the hint about the list
  // can disappear once the parts field is opened.
  await page.route(/bom_equipment_id/, (route) => route.abort(), { times: 1 })
  await page.getByRole('button', { name: '统一领料' }).tap()
  const drawer = page.getByRole('dialog', { name: /领料/ })
  await drawer.getByRole('button', { name: 'JC-01 主轴' }).tap()
  const missing = drawer.getByText('型号BOM未能加载，已列出全部备件')
  await expect(missing).toBeVisible()
  await drawer.getByRole('button', { name: /^备件 / }).tap()
  await expect(missing).toBeHidden()

  // The server has gone silent: the parts on the phone are searched.
  await page.route(/keyword=/, () => {})
  // The handler above neither answers nor aborts, so this search hangs without an error. The
  // option has to appear although no answer ever comes.
  await drawer.getByPlaceholder(/搜索/).fill('接触器')
  await page.getByRole('option', { name: /交流接触器/ }).tap()
  // The point lies near the top edge of the screen. With a part chosen, the tap must bring up a
  // question instead of closing the drawer.
  await page.touchscreen.tap(200, 20)
  await page.getByRole('button', { name: '继续填写' }).tap()
  await expect(drawer.getByRole('button', { name: '添加领料' })).toBeEnabled()
})
