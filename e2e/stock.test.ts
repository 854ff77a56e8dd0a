/*
 * Follows three tasks about stock from the home screen to their result: counting spare parts,
 * counting equipment, and ordering for an alert. Where a reply is to fail, `server.fail` is called
 * just before the tap that sends the request, so these pairs must keep their order. `server.read`
 * asks for the stock past the page, which makes the final comparison independent of what the app
 * shows.
 */
import { expect, signIn, test, type Page, untilTold } from './session'

async function openFromHome(page: Page, name: string) {
  await signIn(page)
  await page.getByRole('button', { name: '更多' }).tap()
  await page.getByText(name, { exact: true }).tap()
}

test('counted parts change the stock by just their differences', async ({ page, server }) => {
  const stock = async () => (await server.read('spare-parts?keyword=TW-640')).items[0].quantity
  const before = await stock()
  await openFromHome(page, '备件盘点')
  await page.getByRole('button', { name: '油品间抽盘' }).tap()
  // Typed in small letters, while the card carries capitals: the search must not mind the case.
  await page.getByPlaceholder(/搜索/).fill('tw-640')
  const card = page.locator('li .card', { hasText: 'TW-640' })
  await card.getByRole('button').first().tap()

  // A refusal leaves what was entered; a lost reply is none.
  const quantity = page.getByLabel('实际数量', { exact: true })
  // The field comes filled in. One tap on the plus makes this number `expected + 1`, hence the
  // difference of 1 below.
  const expected = Number(await quantity.inputValue())
  await page.getByRole('button', { name: /^增加/ }).tap()
  await server.fail('/items/', { method: 'PUT', status: 409, message: '库位正在移库' })
  await page.getByRole('button', { name: '确认盘点' }).tap()
  await untilTold(page, '库位正在移库')
  await expect(quantity).toHaveValue(String(expected + 1))
  await server.fail('/items/', { method: 'PUT', lost: true })
  await page.getByRole('button', { name: '确认盘点' }).tap()
  // No second tap comes before this: the count must be taken although its reply was lost.
  await expect(card.getByText('差异 1')).toBeVisible()

  await page.getByRole('button', { name: '完成盘点' }).tap()
  await expect(page.getByText('+1 / -0')).toBeVisible()
  await server.fail('/complete', { lost: true })
  await page.getByRole('button', { name: '确认完成' }).tap()
  await expect(page.getByRole('button', { name: '年终备件盘点' })).toBeVisible()
  // With 12 in stock before, 13 must be there now. A completion that was booked twice would give
  // 14.
  expect(await stock()).toBe(before + 1)
})

test('a crane is found by its label and recorded at another place', async ({ page }) => {
  await openFromHome(page, '设备盘点')
  await page.getByRole('button', { name: '年度设备盘点' }).tap()
  await page.getByRole('button', { name: '扫码盘点' }).tap()
  await page.getByRole('button', { name: /摄像头扫码/ }).tap()
  const sheet = page.getByRole('dialog', { name: '盘点确认' })
  await expect(sheet.getByText('EQ-0001')).toBeVisible()
  await sheet.getByLabel('实际位置').tap()
  await page.getByRole('option', { name: '冲压车间' }).tap()
  await sheet.getByRole('radio', { name: '故障' }).tap()
  await sheet.getByRole('button', { name: '确认盘点' }).tap()
  const card = page.locator('li .card', { hasText: 'EQ-0001' })
  await expect(card.getByText('位置异常')).toBeVisible()
  // The pattern also fixes the order: the place in the books first, then the one that was found.
  await expect(card).toContainText(/账面位置 东跨.*实际位置 冲压车间/)
})

test('an alert becomes one purchase request', async ({ page, server }) => {
  await openFromHome(page, '库存预警')
  const card = page.locator('li .card', { hasText: 'TW-640' })
  await card.getByRole('button', { name: '一键生成采购草稿' }).tap()
  await server.fail('/create-pr', { lost: true })
  await page.getByRole('button', { name: '确认', exact: true }).tap()
  await expect(page.locator('[data-screen=purchase-request]')).toBeVisible()
  await page.goBack()
  // It is no open alert any more.
  await page.getByRole('tab', { name: '处理中' }).tap()
  await expect(card.getByText('关联采购申请')).toBeVisible()
  // This stands after the check for the link, because a card that hasn't loaded would have no such
  // button either.
  await expect(card.getByRole('button', { name: '一键生成采购草稿' })).toHaveCount(0)
})
