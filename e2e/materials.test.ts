import { expect, test } from '@playwright/test'
import { signIn } from './session'

test('parts booked in a cellar wait on the phone and are sent from the profile', async ({
  page,
  context,
}) => {
  await signIn(page)
  await page.evaluate(async () => {
    while (!navigator.serviceWorker.controller) await new Promise((resolve) => setTimeout(resolve, 50))
  })
  await page.locator('.pending .card', { hasText: '刀库 月度点检' }).tap()
  await page.getByRole('button', { name: '统一领料' }).tap()
  const drawer = page.getByRole('dialog', { name: /领料/ })
  await drawer.getByRole('button', { name: 'JC-01 主轴' }).tap()
  await drawer.getByRole('button', { name: '备件', exact: true }).tap()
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
  await expect(page.getByText('成功1 失败0')).toBeVisible()
})
