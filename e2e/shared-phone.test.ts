import { choosePhoto, expect, signIn, test, type Page, untilStored, untilTold } from './session'

/** What a tab writes, and for whom. */
function writesOf(page: Page) {
  const writes: string[] = []
  page.on('request', async (request) => {
    if (['GET', 'OPTIONS'].includes(request.method()) || /\/auth\//.test(request.url())) return
    const { 'x-tenant-id': tenant } = await request.allHeaders()
    writes.push(`${tenant} ${new URL(request.url()).pathname.split('/').at(-1)}`)
  })
  return writes
}

test('what is left of a save stays for its owner when another tab changes the tenant', async ({
  page,
  context,
  server,
}) => {
  await signIn(page)
  await page.getByRole('navigation').getByText('任务').tap()
  await page.locator('[data-screen=workorders] .card').filter({ hasText: '进行中' }).first().tap()
  const order = page.locator('[data-screen=workorder-detail]')
  await order.getByRole('button', { name: /^关闭(工单)?$/ }).tap()
  const form = page.getByRole('dialog', { name: '关闭工单' })
  await form.getByRole('radio', { name: '处理完成' }).tap()
  await form.getByRole('button', { name: '选择照片' }).tap()
  await choosePhoto(page)
  await expect(form.getByRole('button', { name: '选择照片 1' })).toBeVisible()
  const writes = writesOf(page)
  let goOn = () => {}
  const switched = new Promise<void>((resolve) => (goOn = resolve))
  await page.route(/\/close$/, async (route) => {
    await switched
    await route.continue()
  })
  const asked = page.waitForRequest(/\/close$/)
  await form.getByRole('button', { name: '确认' }).tap()
  const files = `work-orders/${/work-orders\/([^/]+)/.exec((await asked).url())![1]}/attachments`
  const before = (await server.read(files)).length

  const other = await context.newPage()
  const choose = async (now: string, next: string) => {
    await other.getByRole('button', { name: now }).first().tap()
    await other.getByRole('button', { name: next }).last().tap()
    await expect(other.locator('.screen-header')).toContainText(next)
  }
  await other.goto('/')
  await choose('华东制造一厂', '港口物流中心')
  await page.locator('[data-screen=index]').waitFor()
  goOn()
  // The photo waits for the order's own tenant.
  await untilStored(page, '/attachments')
  expect(writes).toEqual(['TENANT-EAST close'])

  await choose('港口物流中心', '华东制造一厂')
  await other.getByRole('navigation').getByText('我的').tap()
  await other.getByRole('button', { name: /离线数据/ }).tap()
  await other.getByRole('button', { name: '立即同步' }).tap()
  await untilTold(other, '成功1 失败0')
  expect(await server.read(files)).toHaveLength(before + 1)
})
