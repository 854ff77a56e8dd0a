/*
 * Checks that the list of notifications keeps its place. The first test opens an alarm, an
 * inspection that falls due and a stock warning, goes back each time and expects the tapped row in
 * view again. The second adds a notification above a row that is being read and measures that this
 * row doesn't move.
 */
import { expect, signIn, test, untilTold } from './session'

test('a notification leads to its place, and back to the same row', async ({ page }) => {
  await signIn(page)
  await page.getByRole('button', { name: '通知' }).first().tap()
  const center = page.locator('[data-screen=notifications]')
  await center.getByRole('tab', { name: '报警' }).tap()

  const alert = center.getByText('传感器报警：QD-01 桥式起重机')
  await alert.tap()
  await expect(page.getByRole('dialog', { name: '报警详情' }).getByText('电机温度 92')).toBeVisible()
  await page.goBack()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(alert).toBeInViewport()

  // This alarm can't be loaded. The user is told so and stays in the list, where the next row can
  // be tapped without a step back.
  await center.getByText('传感器报警：旧空压机').tap()
  await untilTold(page, '报警信息加载失败')
  await center.getByText('强制检验即将到期：QD-01 桥式起重机').tap()
  await expect(page.getByRole('dialog').getByText('ZC-QD-00001')).toBeVisible()
  await page.goBack()

  const stock = center.getByText('库存不足').first()
  await stock.tap()
  await expect(page.locator('[data-screen=inventory-alerts]')).toBeVisible()
  await page.goBack()
  await expect(stock).toBeInViewport()
})

test('new notifications leave what is read in its place, in Safari too', async ({ page, server }) => {
  // It is the one browser that doesn't see to that by itself.
  await page.addInitScript(() => {
    // The real function still answers every other question. It has a form with one argument, a
    // whole condition, so the second one is passed on only if it was given.
    const { supports } = CSS
    CSS.supports = (name: string, value?: string) =>
      name !== 'overflow-anchor' && (value === undefined ? supports(name) : supports(name, value))
    const style = Object.assign(document.createElement('style'), {
      textContent: '* { overflow-anchor: none }',
    })
    // The script runs before the page is parsed, when there may be no head to append to.
    addEventListener('DOMContentLoaded', () => document.head.append(style))
  })
  await signIn(page)
  await page.getByRole('button', { name: '通知' }).first().tap()
  const rows = page.locator('[data-screen=notifications] .notice')
  // A handle stays with this very element, whereas the ninth row of the locator is another one as
  // soon as a new row comes in above.
  const read = await rows.nth(8).elementHandle()
  await read!.evaluate((row) => row.scrollIntoView({ block: 'center' }))
  // What a tap has opened may still move it.
  await page.waitForTimeout(500)
  const place = () => read!.evaluate((row) => Math.round(row.getBoundingClientRect().top))
  const before = await place()
  const count = await rows.count()
  await server.notify('work_order_assigned', 'demo')
  await expect.poll(() => rows.count()).toBeGreaterThan(count)
  // Measured after the count has grown, as an unchanged list would prove nothing. Rounding may
  // cost a pixel: from 300 to 301 passes, to 302 fails.
  expect(Math.abs((await place()) - before)).toBeLessThanOrEqual(1)
})
