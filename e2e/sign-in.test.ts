/*
 * Takes the sign-in screen through a refused password, a change of server address and a browser
 * that lacks newer functions. The first two tests fill in the form themselves, since its messages
 * and fields are what they check; the last leaves that to `signIn` and needs nothing but its
 * success.
 */
import { expect, signIn, test, untilTold } from './session'

test('a wrong password is told, the right one offers its tenants, and the session outlives a reload', async ({
  page,
}) => {
  await page.goto('/')
  await page.getByLabel('用户名', { exact: true }).fill('demo')
  await page.getByLabel('密码', { exact: true }).fill('wrong')
  await page.getByRole('button', { name: '登录', exact: true }).tap()
  await expect(page.getByText('用户名或密码错误').first()).toBeVisible()

  await page.getByLabel('密码', { exact: true }).fill('demo')
  await page.getByLabel('账套').tap()
  await page.getByRole('option', { name: '港口物流中心' }).tap()
  await page.getByRole('button', { name: '登录', exact: true }).tap()
  // A locator searches anew at each use, so this one serves before and after the reload.
  const home = page.locator('[data-screen=index]')
  await expect(home.getByText('港口物流中心')).toBeVisible()
  await page.reload()
  await expect(home.getByText('港口物流中心')).toBeVisible()
})

test('an address is tried and kept before anybody signs in to it', async ({ page }) => {
  await page.goto('/')
  const address = page.getByLabel('服务器地址')
  await page.getByRole('tab', { name: '授权设定' }).tap()
  await address.fill('http://')
  await page.getByRole('button', { name: '测试连接' }).tap()
  await expect(page.getByText('请输入正确的服务器地址')).toBeVisible()
  await address.fill('localhost:18001/somewhere')
  await page.getByRole('button', { name: '测试连接' }).tap()
  await expect(page.getByText('无法连接到服务器')).toBeVisible()
  await expect(address).toHaveValue('http://localhost:18001')

  await page.getByRole('tab', { name: '登录' }).tap()
  await page.getByLabel('用户名', { exact: true }).fill('tech')
  await page.getByLabel('密码', { exact: true }).fill('tech')
  // The new address was tried but not saved, so signing in has to stop with a message.
  await page.getByRole('button', { name: '登录', exact: true }).tap()
  await untilTold(page, '服务器地址已修改')

  await page.getByRole('tab', { name: '授权设定' }).tap()
  await page.getByRole('button', { name: '保存地址' }).tap()
  await page.getByRole('tab', { name: '登录' }).tap()
  const named = page.getByText('当前服务器地址：http://localhost:18001')
  await expect(named).toBeVisible()

  await page.getByRole('tab', { name: '授权设定' }).tap()
  await address.fill('localhost:8000')
  await page.getByRole('button', { name: '测试连接' }).tap()
  await expect(page.getByText('服务器连接成功')).toBeVisible()
  await page.getByRole('button', { name: '保存地址' }).tap()
  await page.getByRole('tab', { name: '登录' }).tap()
  await expect(named).toBeHidden()
  // Nobody fills the form again: `tech` from above must have outlived the changes of tab.
  await page.getByRole('button', { name: '登录', exact: true }).tap()
  await expect(page.locator('[data-screen=index]')).toBeVisible()
})

test('a browser without the functions of the last years signs in, too', async ({ page }) => {
  // An init script runs in the page before the page's own scripts, so the app starts without these
  // functions. The test's own process keeps them.
  await page.addInitScript(() => {
    const { prototype } = Array as { prototype: object }
    for (const name of ['findLast', 'findLastIndex', 'toReversed', 'toSorted', 'toSpliced']) {
      Reflect.deleteProperty(prototype, name)
    }
    Reflect.deleteProperty(Object, 'hasOwn')
    Reflect.deleteProperty(globalThis, 'structuredClone')
  })
  await signIn(page)
})
