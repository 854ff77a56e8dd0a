/*
 * Takes a quotation from a report through draft, change and approval, and another one through the
 * upload of a photo. Requests are made to fail or lose their answers on the way, and
 * `page.goto('/')` drops what the page holds in memory, so unsent work that appears afterwards was
 * kept on the phone. At the end the server's own records are compared, not just the screen.
 */
import { choosePhoto, expect, signIn, test, untilStored, type Page, untilTold } from './session'

async function openList(page: Page) {
  await page.getByRole('button', { name: '更多' }).tap()
  await page.getByRole('button', { name: '报价单' }).tap()
  return page.locator('[data-screen=quotation]')
}

test('a quotation made of a report outlives a closed app, and is saved, changed and handed in once', async ({
  page,
  server,
}) => {
  await signIn(page)
  const before = (await server.read('quotations')).data.total
  const form = page.locator('[data-screen=quotation-create]')
  // Exact, because names otherwise match by part of the text.
  const tap = (name: string) => form.getByRole('button', { name, exact: true }).tap()
  await (await openList(page)).getByRole('button', { name: '新建报价单' }).tap()
  await form.getByRole('button', { name: /请选择客户/ }).tap()
  const period = page.getByRole('dialog', { name: '筛选报价单' })
  await period.getByRole('button', { name: '重置' }).tap()
  await period.getByRole('button', { name: /华东制造一厂/ }).tap()
  await period.getByRole('button', { name: '确认' }).tap()

  // What couldn't be imported isn't taken for quoted.
  await server.fail('/abnormal-items')
  const report = form.getByRole('checkbox').first()
  await report.tap()
  await untilTold(page, '导入明细失败')
  await expect(report).not.toBeChecked()
  // `fail` without `times` concerns one request, so the second try goes through.
  await report.tap()
  await tap('请选择备件')
  const parts = page.getByRole('dialog', { name: '选择备件' })
  await parts.getByRole('searchbox').fill('CJX2-65')
  await parts.getByRole('button', { name: /交流接触器/ }).tap()
  // Waits for the price that comes with the part. Arriving later, it could overwrite the 199.5.
  await expect(form.getByLabel('单价')).not.toHaveValue('')
  await form.getByLabel('单价').fill('199.5')
  await server.fail('/upload/image')
  await form.getByRole('button', { name: '添加图片' }).first().tap()
  await choosePhoto(page)
  await untilTold(page, '1 张照片未上传')
  // The form names the photo that waits on the phone.
  await untilStored(page, '","local://')

  await page.goto('/')
  await (await openList(page)).getByRole('button', { name: '新建报价单' }).tap()
  await expect(form.getByLabel('单价')).toHaveValue('199.5')
  await server.fail('/quotations', { method: 'POST', lost: true })
  await tap('保存草稿')
  const view = page.locator('[data-screen=quotation-view]').last()
  await expect(view.getByRole('button', { name: /更换前图片/ })).toHaveCount(2)

  await view.getByRole('button', { name: '编辑' }).tap()
  await form.getByLabel('服务费').fill('100')
  await server.fail('/full', { lost: true })
  await tap('保存修改')
  // 199.50 for the part and 100 for the service make 299.50.
  await expect(view.getByText('¥299.50').first()).toBeVisible()
  // What is deleted here, or left, doesn't stand below once more as it was before.
  await expect(page.locator('[data-screen=quotation-view]')).toHaveCount(1)
  await server.fail('/submit-approval', { lost: true })
  await view.getByRole('button', { name: '提交审批' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: '提交审批' }).tap()
  await expect(view.getByText('审批中，暂不可操作')).toBeVisible()

  const { items, total } = (await server.read('quotations')).data
  // `before + 2` would mean that the draft, saved without an answer, was created twice.
  expect(total).toBe(before + 1)
  // Relies on the server listing the new quotation first.
  const [item] = (await server.read(`quotations/${items[0].id}`)).data.items
  expect([item.part_code, item.unit_price, item.before_images.length]).toEqual(['CJX2-65', 199.5, 2])
})

test('photos of the finished work wait on the phone until the quotation has them', async ({
  page,
  server,
}) => {
  await signIn(page)
  await (await openList(page)).getByRole('button', { name: /BJ-310000-002/ }).tap()
  const view = page.locator('[data-screen=quotation-view]')
  const photos = view.getByRole('button', { name: /^更换后图片/ })
  await expect(photos.first()).toBeVisible()
  // Those of the work orders come later, before the others.
  await page.waitForLoadState('networkidle')
  // Counted after the network has gone quiet: photos that arrive later would be taken for the one
  // added below.
  const count = await photos.count()
  await server.fail('/after-images')
  await view.getByRole('button', { name: '添加图片' }).first().tap()
  await choosePhoto(page)
  await untilTold(page, '1 张照片未上传')

  await page.goto('/')
  await (await openList(page)).getByRole('button', { name: /BJ-310000-002/ }).tap()
  // One more than before, although its upload has failed: the photo comes from the phone.
  await expect(photos).toHaveCount(count + 1)
  await page.waitForLoadState('networkidle')
  // A tap on the photo marked as failed sends it again; this time nothing stops the upload.
  await view.locator('.failed').tap()
  await untilTold(page, '上传成功')
  const { items } = (await server.read('quotations/QT-310000-002')).data
  expect(items[0].after_images).toHaveLength(2)
})
