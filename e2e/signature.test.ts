import { expect, signIn, test, type Page, untilTold } from './session'

/** The pad stands sideways on the page: down the page is along the line of writing. */
async function write(page: Page) {
  // The pad has slid in by then.
  await page.locator('canvas').hover()
  const { x, y, width, height } = (await page.locator('canvas').boundingBox())!
  await page.mouse.move(x + width / 2, y + height * 0.2)
  await page.mouse.down()
  for (let step = 1; step <= 10; step += 1) {
    await page.mouse.move(x + width * (0.5 + 0.2 * Math.sin(step)), y + height * (0.2 + step * 0.05))
  }
  await page.mouse.up()
  await page.getByRole('button', { name: '确认' }).tap()
  await expect(page.locator('canvas')).toHaveCount(0)
}

test('a customer signs, and the technician later', async ({ page }) => {
  // The work is older than the month that the list of signatures begins with.
  await page.clock.setSystemTime(Date.now() + 40 * 86_400_000)
  await signIn(page)
  await page.getByRole('button', { name: '服务签字' }).tap()
  const screen = page.locator('[data-screen=service-signature]')
  const all = screen.getByRole('button', { name: /^\S+ \d{4}/ })
  await all.nth(9).tap()
  await expect(screen.getByRole('button', { name: '提交签字' })).toBeVisible()
  await page.goBack()
  await expect(all.nth(9)).toBeInViewport()

  const waiting = all.first()
  const name = (await waiting.getAttribute('aria-label'))!
  await waiting.tap()
  await screen.getByRole('button', { name: '提交签字' }).tap()
  await untilTold(page, '请先完成客户签字')
  await screen.getByRole('button', { name: '点击签字' }).first().tap()
  await write(page)

  // The back key doesn't throw a signature away.
  await page.goBack()
  await page.getByRole('button', { name: '继续填写' }).tap()
  await screen.getByRole('button', { name: '提交签字' }).tap()
  await expect(screen.getByRole('tab', { name: '已签' })).toHaveAttribute('aria-selected', 'true')

  await screen.getByRole('button', { name }).first().tap()
  await expect(screen.getByText('技师未签')).toBeVisible()
  await screen.getByRole('button', { name: '补技师签' }).tap()
  await expect(screen.getByRole('img', { name: '客户签字' })).toBeVisible()
  await screen.getByRole('button', { name: '点击签字' }).tap()
  await write(page)
  await screen.getByRole('button', { name: '提交签字' }).tap()
  await screen.getByRole('button', { name }).first().tap()
  // Written along the long side of the phone, read from left to right.
  for (const who of ['客户签字', '技师签字']) {
    const picture = screen.getByRole('img', { name: who })
    await expect(picture).toBeVisible()
    const shape = await picture.evaluate(
      (image: HTMLImageElement) => image.naturalWidth / image.naturalHeight,
    )
    expect(shape).toBeGreaterThan(1.5)
  }
})
