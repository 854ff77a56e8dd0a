/*
 * Checks that unsent work keeps its owner on a phone where the tenant or the server changes. In
 * the first test two tabs share one browser context, and so its storage: one saves while the other
 * switches the tenant. In the second, one page moves between two demo servers with the same users
 * and orders. Both look at what the phone has kept and where it turns up in the end.
 */
import { createDemo } from '../demo/server'
import { choosePhoto, expect, signIn, test, type Page, untilStored, untilTold } from './session'

/** What a tab writes, and for whom. */
function writesOf(page: Page) {
  // The list goes on growing after it is returned: requests add to it while the test runs.
  const writes: string[] = []
  page.on('request', async (request) => {
    if (['GET', 'OPTIONS'].includes(request.method()) || /\/auth\//.test(request.url())) return
    const { 'x-tenant-id': tenant } = await request.allHeaders()
    // A POST to a path ending in `/close` for the tenant `TENANT-EAST` becomes `TENANT-EAST
    // close`.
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
  // Holds the closing of the order until `goOn` is called, so the tenant changes in the middle of
  // the save.
  await page.route(/\/close$/, async (route) => {
    await switched
    await route.continue()
  })
  // Starts to listen before the tap; otherwise the request could be gone before anybody waits for
  // it.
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
  // The first tab has to arrive on the home screen by itself. Going on sooner could let the save
  // finish before it knows of the change.
  await page.locator('[data-screen=index]').waitFor()
  goOn()
  // The photo waits for the order's own tenant.
  await untilStored(page, '/attachments')
  // A photo sent under the other tenant would stand here as a second entry.
  expect(writes).toEqual(['TENANT-EAST close'])

  await choose('港口物流中心', '华东制造一厂')
  await other.getByRole('navigation').getByText('我的').tap()
  await other.getByRole('button', { name: /离线数据/ }).tap()
  await other.getByRole('button', { name: '立即同步' }).tap()
  await untilTold(other, '成功1 失败0')
  expect(await server.read(files)).toHaveLength(before + 1)
})

test('what is unsent waits for its server, though another one has the same users and orders', async ({
  page,
}) => {
  const restored = createDemo({ push: 0 })
  const { port } = await restored.listen(0, 0)
  const remark = page.locator('.item textarea.remark')
  const inspect = async () => {
    await page.locator('.pending .card', { hasText: 'JC-01 立式加工中心 月度联合点检' }).tap()
    await page.getByRole('dialog').getByRole('button', { name: '点检' }).tap()
    await page.locator('.item').first().waitFor()
  }
  const moveTo = async (address: string) => {
    await page.goto('/')
    await page.getByRole('navigation').getByText('我的').tap()
    await page.getByRole('button', { name: '退出登录' }).tap()
    await page.getByRole('button', { name: '确认' }).tap()
    await page.getByRole('tab', { name: '授权设定' }).tap()
    await page.getByLabel('服务器地址').fill(address)
    await page.getByRole('button', { name: '保存地址' }).tap()
    await untilTold(page, '服务器地址已保存')
    await signIn(page)
    await inspect()
  }

  await signIn(page)
  // Names the first server, so its drafts fail and the remark stays on the phone, while drafts to
  // the other one pass.
  await page.route(/localhost:8000.*draft$/, (route) => route.abort())
  await inspect()
  await page.locator('.item').first().getByRole('button', { name: '备注' }).tap()
  await remark.fill('制动器异响')
  await untilStored(page, '制动器异响')
  await moveTo(`localhost:${port}`)
  // `moveTo` has waited for the first item, so a count of 0 means no remark, not a list still
  // empty.
  await expect(remark).toHaveCount(0)
  await moveTo('localhost:8000')
  await expect(remark).toHaveValue('制动器异响')
  restored.close()
})
