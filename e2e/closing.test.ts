/*
 * Closes repair orders under trouble: an ended session, a lost answer, a slow photo and a
 * colleague who was quicker. The helpers open the first order in progress, so a test that opens it
 * twice relies on that order still being open. Forms are held as locators, which find the dialog
 * again after a new sign-in. The order's id is taken from the address of the closing request and
 * used to ask the server for its photos.
 */
import { choosePhoto, expect, signIn, test, type Page, untilTold } from './session'

/**
 * Returns the closing button without tapping it, so that a test can let something happen in
 * between.
 */
async function openOrder(page: Page) {
  await page.getByRole('navigation').getByText('任务').tap()
  await page.locator('[data-screen=workorders] .card').filter({ hasText: '进行中' }).first().tap()
  return page.locator('[data-screen=workorder-detail]').getByRole('button', { name: /^关闭(工单)?$/ })
}

async function openClosing(page: Page) {
  await (await openOrder(page)).tap()
  return page.getByRole('dialog', { name: '关闭工单' })
}

test('a close survives the end of the session, and its photo arrives once though the answer got lost', async ({
  page,
  server,
}) => {
  await signIn(page)
  const form = await openClosing(page)
  await form.getByRole('radio', { name: '处理完成' }).tap()
  await form.getByRole('textbox').fill('换了接触器')
  await form.getByRole('button', { name: '选择照片' }).tap()
  await choosePhoto(page)
  await expect(form.getByRole('button', { name: '选择照片 1' })).toBeVisible()
  await server.fail('/close', { status: 401 })
  // Set up before the tap, so that the request cannot slip by unseen.
  const asked = page.waitForRequest(/\/close$/)
  await form.getByRole('button', { name: '确认' }).tap()
  // Takes what stands between the slashes: work-orders/abc/close gives abc.
  const id = /work-orders\/([^/]+)/.exec((await asked).url())![1]
  await expect(page.getByLabel('用户名', { exact: true })).toBeVisible()

  await signIn(page)
  // The 401 kept the order from being closed, so it is again the first one in progress, and its
  // draft is there.
  await openClosing(page)
  await expect(form.getByRole('textbox')).toHaveValue('换了接触器')
  await expect(form.getByRole('button', { name: '选择照片 1' })).toBeVisible()
  const files = `work-orders/${id}/attachments`
  // Counted before the upload, as the order may already have photos.
  const before = (await server.read(files)).length
  // The server stores the photo, but the app takes it as still to be sent and tries again on
  // syncing.
  await server.fail('/attachments', { method: 'POST', lost: true })
  await form.getByRole('button', { name: '确认' }).tap()
  await untilTold(page, '1 张照片待上传')

  await page.getByRole('button', { name: '稍后评价' }).tap()
  await page.goBack()
  await page.getByRole('navigation').getByText('我的').tap()
  await page.getByRole('button', { name: /离线数据/ }).tap()
  await page.getByRole('button', { name: '立即同步' }).tap()
  await untilTold(page, '成功1 失败0')
  // Two more would mean that the second sending was stored beside the first: from 2 photos the
  // count must go to 3, not 4.
  expect(await server.read(files)).toHaveLength(before + 1)
})

test('a close takes along a photo that the phone is still making smaller, also after a stray step back', async ({
  page,
  server,
}) => {
  await signIn(page)
  const form = await openClosing(page)
  await form.getByRole('radio', { name: '处理完成' }).tap()
  // As on a slow phone with a large photo.
  await page.evaluate(() => {
    // Settles when the test dispatches the ready event, which holds the photo back for as long as
    // the test wants.
    const ready = new Promise((done) => addEventListener('ready', done, { once: true }))
    const draw = createImageBitmap
    // Replaces the browser's function by one that waits first; draw keeps the original, without
    // which the photo could not be finished.
    globalThis.createImageBitmap = (async (file: Blob) => {
      await ready
      return draw(file)
    }) as typeof draw
  })
  await form.getByRole('button', { name: '选择照片' }).tap()
  await choosePhoto(page)
  await expect(page.getByText('加载中...')).toBeVisible()
  // The step back comes while the photo is in work and must cost neither the form nor the photo.
  await page.goBack()
  await page.evaluate(() => dispatchEvent(new Event('ready')))
  const asked = page.waitForRequest(/\/close$/)
  // Confirmed right after the release, so the close may have to wait for the photo to be finished.
  await form.getByRole('button', { name: '确认' }).tap()
  const id = /work-orders\/([^/]+)/.exec((await asked).url())![1]
  await untilTold(page, '工单已关闭')
  // The name is matched in part, so a changed ending does not matter.
  expect(await server.read(`work-orders/${id}/attachments`)).toContainEqual(
    expect.objectContaining({ filename: expect.stringContaining('icon-192') }),
  )
})

test('a repair that a colleague has closed says so before its form is filled in', async ({
  page,
  otherPhone: other,
}) => {
  await signIn(page)
  const close = await openOrder(page)
  // The order must be on this screen before the other phone closes it, or there would be no
  // outdated view to test.
  await expect(close).toBeVisible()

  await signIn(other)
  const form = await openClosing(other)
  await form.getByRole('radio', { name: '处理完成' }).tap()
  await form.getByRole('button', { name: '确认' }).tap()
  await untilTold(other, '工单已关闭')

  // This page still offers the button; the tap must bring the news at once and no form to fill in.
  await close.tap()
  await untilTold(page, '同事已关闭该工单')
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(close).toBeHidden()
})
