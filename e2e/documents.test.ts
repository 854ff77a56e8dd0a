/*
 * Opens a document from the home screen's pending work and checks the PDF preview, once with a
 * good file and once with a broken one. `openDocument` signs in and walks to the preview, and both
 * tests start with it. What was drawn can't be read from the page's text, so `ink` counts dark
 * pixels on the canvas instead.
 */
import { expect, signIn, test, type Page } from './session'

const preview = (page: Page) => page.locator('[data-screen=pdf-preview]')

async function openDocument(page: Page) {
  await signIn(page)
  await page.locator('.pending .card', { hasText: 'JC-01 立式加工中心 月度联合点检' }).tap()
  await page.getByRole('dialog').last().getByRole('button', { name: 'SOP' }).tap()
  await page.getByRole('button', { name: '打开原文' }).first().tap()
  await preview(page).waitFor()
}

/** How much of the first page isn't white: nothing before it is drawn. */
const ink = (page: Page) =>
  preview(page)
    .locator('canvas')
    .first()
    .evaluate((canvas: HTMLCanvasElement) => {
      // `getImageData` throws when asked for a width of zero, so a canvas without a size counts as
      // no ink.
      if (!canvas.width) return 0
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
      // Each pixel has four values, red first: indexes 0, 4, 8 and so on are the reds, and a pixel
      // counts as dark when its red is below 128.
      return data.filter((value, index) => index % 4 === 0 && value < 128).length
    })

test('a document is read, enlarged and handed to another app', async ({ page }) => {
  await openDocument(page)
  await expect(preview(page).getByRole('heading', { name: '上锁挂牌作业规程' })).toBeVisible()
  await expect(preview(page).getByText('1 页')).toBeVisible()
  await expect.poll(() => ink(page)).toBeGreaterThan(500)
  const before = await ink(page)
  await page.getByRole('button', { name: '放大' }).tap()
  // Larger letters cover more pixels: 1000 dark ones before must become more than 1200. It is
  // polled because the page is drawn again some time after the tap.
  await expect.poll(() => ink(page)).toBeGreaterThan(before * 1.2)

  // The waiting begins before the tap, or a quick download could pass unnoticed.
  const saving = page.waitForEvent('download')
  await page.getByRole('button', { name: '外部打开' }).tap()
  expect((await saving).suggestedFilename()).toBe('上锁挂牌作业规程.pdf')
  await preview(page).getByRole('button', { name: '返回' }).tap()
  await expect(preview(page)).toHaveCount(0)
})

test('a damaged document says so and leads back', async ({ page }) => {
  // This has to stand before the document is opened, as its request must already meet the broken
  // file.
  await page.route('**/documents/*', (route) =>
    route.fulfill({ body: '%PDF-1.4 cut short', contentType: 'application/pdf' }),
  )
  await openDocument(page)
  await expect(preview(page).getByRole('alert')).toContainText('报告预览加载失败')
  await preview(page).getByRole('alert').getByRole('button', { name: '返回' }).tap()
  await expect(preview(page)).toHaveCount(0)
})
