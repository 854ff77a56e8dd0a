/*
 * Follows one purchase request from the form until it waits for approval, then books the arrival
 * of goods for another. Three writes lose their answers on the way. The number of requests and the
 * stock are read from the demo server before and after, so the walk does not rest on the screen
 * alone.
 */
import { expect, signIn, test, untilTold } from './session'

test('a purchase request is written and handed in once, though no answer comes, and its goods raise the stock', async ({
  page,
  server,
}) => {
  await signIn(page)
  await page.getByRole('button', { name: '更多' }).tap()
  await page.getByRole('button', { name: '采购申请' }).tap()
  const screen = page.locator('[data-screen=purchase-request]').last()
  const before = (await server.read('purchase-requests')).total

  await screen.getByRole('button', { name: '快速申请' }).tap()
  await screen.getByRole('button', { name: /选择备件/ }).tap()
  await screen.getByRole('searchbox').fill('6308')
  await screen.getByRole('option', { name: /6308-2RS/ }).tap()
  // What is usual for the part comes by itself.
  await expect(screen.getByLabel('单价')).toHaveValue('68')
  // No purchase request comes of this price; the toast names the part and the field to correct.
  await screen.getByLabel('单价').fill('1,200')
  await screen.getByRole('button', { name: '提交申请' }).tap()
  await untilTold(page, '「深沟球轴承 6308 · 单价」')
  await screen.getByLabel('单价').fill('60')
  await server.fail('/purchase-requests', { method: 'POST', lost: true })
  await screen.getByRole('button', { name: '提交申请' }).tap()

  await server.fail('/submit', { method: 'POST', lost: true })
  await screen.getByRole('button', { name: '提交审批' }).tap()
  await page.getByRole('button', { name: '确认', exact: true }).tap()
  await expect(screen.getByText('待审批').first()).toBeVisible()
  await expect(screen.getByRole('button', { name: '提交审批' })).toHaveCount(0)
  // A repeated write that the server took for a new one would give `before + 2`.
  expect((await server.read('purchase-requests')).total).toBe(before + 1)

  // Another one is approved already: half of it arrives.
  await page.goBack()
  const stock = async () => (await server.read('spare-parts?keyword=HK-20T')).items[0].quantity
  const old = await stock()
  await screen.getByRole('button', { name: 'DT-02 电机 抢修备件' }).tap()
  await screen.getByRole('button', { name: '登记到货' }).tap()
  const sheet = page.getByRole('dialog', { name: '登记到货' })
  await sheet.getByLabel('入库仓库').tap()
  await sheet.getByRole('option').first().tap()
  // `nth` counts from 0: the second and third lines get 0, and the first keeps the quantity it
  // came with, which is 1 by the stock below.
  for (const place of [1, 2]) await sheet.getByRole('textbox', { name: '本次数量' }).nth(place).fill('0')
  await server.fail('/receipts', { method: 'POST', lost: true })
  await sheet.getByRole('button', { name: '确认登记' }).tap()
  await expect(screen.getByText('到货记录 (1)')).toBeVisible()
  // A second booking of the same arrival would give `old + 2`.
  expect(await stock()).toBe(old + 1)
})
