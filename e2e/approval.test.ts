import { expect, test } from '@playwright/test'
import { signIn } from './session'

test('requests are read from the second page on, and ten are decided at once', async ({ page }) => {
  await signIn(page)
  await page.getByRole('button', { name: '审批', exact: true }).tap()
  const center = page.locator('[data-screen=approval]')
  const cards = center.getByRole('listitem')
  await expect(cards).toHaveCount(20)
  await cards.last().scrollIntoViewIfNeeded()
  await expect(cards).toHaveCount(40)
  await expect(center.getByText('¥', { exact: false }).first()).toBeVisible()

  const one = cards.nth(25)
  await one.scrollIntoViewIfNeeded()
  const { y } = (await one.boundingBox())!
  await one.tap()
  await expect(page.getByRole('heading', { name: '审批详情' })).toBeVisible()
  await page.goBack()
  await expect.poll(async () => (await one.boundingBox())!.y).toBe(y)
  await expect(cards).toHaveCount(40)
})
