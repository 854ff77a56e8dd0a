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
  await popup.getByRole('button', { name: '收藏', exact: true }).tap()
  await expect(favorite).toHaveCount(1)
  await page.reload()
  await page.getByRole('navigation').getByText('工作台').tap()
  await expect(favorite).toBeVisible()
})
