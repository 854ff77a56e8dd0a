import type { Page } from '@playwright/test'

/** Where the tests themselves reach the demo server; the app finds it on its usual port. */
export const server = `http://127.0.0.1:${process.env.TEST_PORT ?? 18000}`

/** Signs in through the form and waits for the home screen. */
export async function signIn(page: Page, name = 'demo', address = '/') {
  await page.goto(address)
  await page.getByLabel('用户名').fill(name)
  await page.getByLabel('密码', { exact: true }).fill(name)
  await page.getByRole('button', { name: '登录', exact: true }).tap()
  await page.locator('[data-screen=index]').waitFor()
}
