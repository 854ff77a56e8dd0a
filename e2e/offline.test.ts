import { expect, test } from '@playwright/test'

test('opened once, the app starts without a network, also from a link', async ({ page, context }) => {
  const first = page.locator('[data-screen=login]')
  await page.goto('/')
  await expect(first).toBeVisible()
  await page.evaluate(async () => {
    await navigator.serviceWorker.ready
    while (!navigator.serviceWorker.controller) await new Promise((resolve) => setTimeout(resolve, 50))
  })
  await context.setOffline(true)
  await page.reload()
  await expect(first).toBeVisible()
  await page.goto('/app/open/landing/abc')
  await expect(first).toBeVisible()
  await expect(page).toHaveURL('/')
})
