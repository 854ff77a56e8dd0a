/*
 * Opens the popups of an order and of an equipment from the workbench, and checks that the list
 * behind them follows what is done there. One test changes a star and looks again after a reload;
 * the other answers the deletion itself and waits for the list to be requested again.
 */
import { expect, signIn, test } from './session'

test('a star that is taken from an order leaves the workbench, and comes back with it', async ({ page }) => {
  await signIn(page)
  await page.getByRole('navigation').getByText('工作台').tap()
  const bench = page.locator('[data-screen=workbench]')
  const favorite = bench.getByRole('button', { name: '工单 QD-01 桥式起重机 班前巡检' })
  await favorite.tap()
  const popup = page.getByRole('dialog')
  await popup.getByRole('button', { name: '取消收藏' }).tap()
  await expect(favorite).toHaveCount(0)
  // `exact` is needed: `取消收藏` contains `收藏`, too.
  await popup.getByRole('button', { name: '收藏', exact: true }).tap()
  // Just one: an entry that comes back must not stand there twice.
  await expect(favorite).toHaveCount(1)
  await page.reload()
  await page.getByRole('navigation').getByText('工作台').tap()
  await expect(favorite).toBeVisible()
})

test('the workbench is read again once an equipment was deleted from its popup', async ({ page }) => {
  await signIn(page)
  await page.getByRole('navigation').getByText('工作台').tap()
  await page
    .locator('[data-screen=workbench]')
    .getByRole('button', { name: /^设备 QD-01/ })
    .tap()
  const popup = page.getByRole('dialog', { name: /QD-01/ })
  await popup.getByRole('button', { name: '更多', exact: true }).tap()
  await page.getByRole('menuitem', { name: '删除' }).tap()
  // This one has orders: the server would refuse it.
  await page.route('**/equipment/EQ-0001', (route) =>
    route.request().method() === 'DELETE' ? route.fulfill({ json: {} }) : route.fallback(),
  )
  // Begun before the tap, or a quick request would be missed.
  const reading = page.waitForRequest('**/workbench/overview')
  await page.getByRole('dialog').getByRole('button', { name: '删除' }).tap()
  await reading
  await expect(popup).toHaveCount(0)
})
