/*
 * Plays a day without a network: loads the app, cuts the connection, books a part and reports a
 * fault, then reconnects and sends both. Everything needed offline must be on the phone before the
 * cut, and the app is then opened anew to prove that it is. At the end the server is searched for
 * the two entries, and each must be there exactly once. A timestamped title and an unusual
 * quantity make them recognisable.
 */
import { choosePhoto, expect, signIn, test, untilKeptOffline, untilStored, untilTold } from './session'

// The app is opened below with no network at all, so a service worker must be allowed to answer
// for the server.
test.use({ serviceWorkers: 'allow' })

test('a day in a cellar: all that was entered arrives once', async ({ page: first, context, server }) => {
  await signIn(first)
  await untilKeptOffline(first)
  await first.locator('.pending .card').first().waitFor()
  // These three stores feed the later steps offline: places and parts for the booking, equipment
  // for the report. Going offline before they are written would leave the lists empty.
  await untilStored(first, 'storage places')
  await untilStored(first, 'equipment to report')
  await untilStored(first, 'all spare parts')
  await context.setOffline(true)
  await first.close()

  // A new page in the same context shares its storage and is offline as well.
  const page = await context.newPage()
  await page.goto('/')
  await page.locator('.pending .card', { hasText: 'JC-01 立式加工中心 月度联合点检' }).tap()
  await expect(page.getByText('网络不可用，其余内容未能加载')).toBeVisible()
  await page.getByRole('button', { name: '统一领料' }).tap()
  const booking = page.getByRole('dialog', { name: /领料/ })
  await booking.getByRole('button', { name: 'JC-01 刀库' }).tap()
  await booking.getByRole('button', { name: /^备件 / }).tap()
  await booking.getByPlaceholder(/搜索/).fill('轴承')
  await page.getByRole('option').first().tap()
  // The quantity doubles as the mark by which the booking is found at the end.
  await booking.getByRole('textbox', { name: '数量' }).fill('7')
  await booking.getByRole('button', { name: '添加领料' }).tap()
  await expect(booking.getByText('离线').first()).toBeVisible()
  // Two steps back, each checked: the first closes the booking, the second the sheet beneath it.
  await page.goBack()
  await expect(booking).toHaveCount(0)
  await page.goBack()
  await expect(page.getByRole('dialog')).toHaveCount(0)

  // Reported with a photo, of equipment that was never looked at before.
  const title = `地下室渗水 ${Date.now()}`
  await page.getByRole('button', { name: '报修' }).tap()
  await page.getByRole('button', { name: '点击选择故障设备' }).tap()
  await page.getByRole('button', { name: /EQ-0001 / }).tap()
  await page.getByLabel('故障简述').fill(title)
  await page.getByRole('button', { name: '添加照片' }).tap()
  await choosePhoto(page)
  await page.getByRole('button', { name: '提交报修' }).tap()
  await expect(page.getByText('保存在本机，尚未提交')).toBeVisible()

  // Still offline here, so the form's content can only come from what the phone has kept.
  await page.reload()
  await context.setOffline(false)
  await page.getByRole('button', { name: '报修' }).tap()
  await expect(page.getByLabel('故障简述')).toHaveValue(title)
  // Listening starts before the tap, or a quick upload could be missed.
  const sent = page.waitForResponse(/\/attachments$/)
  await page.getByRole('button', { name: '提交报修' }).tap()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await page.getByRole('navigation').getByText('我的').tap()
  await page.getByRole('button', { name: /离线数据/ }).tap()
  await page.getByRole('button', { name: '立即同步' }).tap()
  await untilTold(page, '成功1 失败0')

  // The upload must have been answered before the orders are read and the test ends.
  await sent
  const orders = await server.read(`work-orders?${new URLSearchParams({ search: title })}`)
  expect(orders.items).toHaveLength(1)
  // The part was booked on one order of the group, so the materials of all orders found are
  // gathered before counting.
  const group = new URLSearchParams({ search: 'JC-01 刀库', include_hierarchy_children: 'true' })
  const children = (await server.read(`work-orders?${group}`)).items as { work_order_id: string }[]
  const replies = await Promise.all(
    children.map(({ work_order_id }) => server.read(`work-orders/${work_order_id}/materials`)),
  )
  // Accepts a reply that is a page with items as well as a bare list.
  const booked = replies.flatMap((reply) => reply.items ?? reply) as { quantity: number }[]
  expect(booked.filter(({ quantity }) => quantity === 7)).toHaveLength(1)
})
