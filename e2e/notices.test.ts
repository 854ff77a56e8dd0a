/*
 * Follows notices from the server to the screen they lead to: as a banner on home, above other
 * screens, after the phone has slept, and through a link. The live tests wait for the socket
 * first, because a notice that is sent earlier could miss the page. The link tests need no socket:
 * they make a notification, open its address and check who gets to see it and how often.
 */
import { expect, signIn, test, type Page } from './session'

/** The socket has to stand before something is sent over it. */
const online = (page: Page) =>
  page.waitForEvent('websocket').then(async (socket) => {
    // The websocket event tells only that a connection was begun. A first frame from the page
    // shows that it is open and in use.
    await socket.waitForEvent('framesent')
    return socket
  })

test('a notice shows on home as a banner and above other screens, and leads to its screen', async ({
  page,
  server,
}) => {
  // Begun before the sign-in and awaited after it: waitForEvent sees only what happens from its
  // call on, and the socket may come up during the sign-in.
  const connected = online(page)
  await signIn(page, 'tech')
  await connected
  await server.notify('approval_submit')
  const banner = page.locator('.top-notice')
  await expect(banner.getByText('审批', { exact: true })).toBeVisible()
  await banner.getByRole('button').first().tap()
  await expect(page.getByRole('heading', { name: '审批详情' })).toBeVisible()

  await page.goBack()
  await page.getByRole('button', { name: '日历' }).tap()
  await expect(page.getByRole('heading', { name: '任务日历' })).toBeVisible()
  await server.notify('system_notice')
  const overlay = page.getByRole('button', { name: /^系统维护通知/ })
  await expect(overlay).toBeVisible()
  await overlay.tap()
  await expect(page.getByRole('heading', { name: '通知中心' })).toBeVisible()
})

test('an order that is approved while it is looked at offers its next step by itself', async ({
  page,
  otherPhone: other,
}) => {
  // Both phones take this way to the same group of orders. It returns a locator, so what is found
  // is looked up afresh at each use, also after the list has changed.
  const findGroup = async (phone: Page) => {
    await phone.getByRole('navigation').getByText('任务').tap()
    await phone.getByRole('tab', { name: '装备' }).tap()
    await phone.getByRole('searchbox').fill('JC-03')
    return phone.locator('.group', { hasText: '季度联合点检' })
  }
  const connected = online(page)
  await signIn(page, 'tech')
  await connected
  const group = await findGroup(page)
  await group.locator('.counts').tap()
  await group.locator('.open').first().tap()
  const order = page.locator('[data-screen=workorder-detail]')
  await expect(order.getByText('审批中').first()).toBeVisible()

  await signIn(other)
  await (await findGroup(other)).getByRole('button', { name: '审批详情' }).tap()
  await other.getByRole('button', { name: '通过', exact: true }).tap()
  await other.getByRole('button', { name: '确认通过' }).tap()
  // The first phone is not touched after the approval. The button can only come from news that
  // reached the open screen.
  await expect(order.getByRole('button', { name: '开始点检' })).toBeVisible()
})

/** As when the phone is locked, and when it wakes up. */
const turn = (page: Page, state: 'hidden' | 'visible') =>
  page.evaluate((next) => {
    // Without configurable, the second call, which makes the page visible again, would throw, as
    // the property could not be defined anew.
    Object.defineProperty(document, 'visibilityState', { value: next, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  }, state)

test('an order that was assigned while the phone slept shows on return, over any screen, and opens', async ({
  page,
  server,
}) => {
  const connected = online(page)
  await signIn(page, 'tech')
  const socket = await connected
  // A screen that doesn't draw notices itself.
  await page.getByRole('button', { name: '服务签字' }).tap()
  await expect(page.getByRole('heading', { name: '服务签字' })).toBeVisible()
  await turn(page, 'hidden')
  // Listening starts before the notice is sent, or its frame could pass unnoticed. Awaiting it
  // makes sure that the notice arrives while the page still counts as hidden.
  const arrival = socket.waitForEvent('framereceived')
  await server.notify('work_order_assigned')
  await arrival
  await turn(page, 'visible')
  await page.getByRole('button', { name: /您被分配了新工单/ }).tap()
  await expect(page.getByRole('dialog').getByRole('heading', { name: 'MG-01' })).toBeVisible()
})

test('a link waits for the right person', async ({ page, server }) => {
  const id = await server.notify('work_order_assigned')
  // The notification was not made for demo by name, so this sign-in must end on the plain home
  // address with the mismatch told, not on the order.
  await signIn(page, 'demo', `/app/open/landing/${id}`)
  await expect(page.getByText('账号不匹配')).toBeVisible()
  await expect(page).toHaveURL('/')
})

test('a link opens its notification after the sign-in, also when the browser has dropped the page, and once', async ({
  page,
  server,
}) => {
  const id = await server.notify('approval_submit')
  await page.goto(`/app/open/landing/${id}`)
  // Nobody is signed in yet. The link's address is gone from the page at this point, so its target
  // must be kept elsewhere until the sign-in.
  await expect(page).toHaveURL('/')
  await signIn(page, 'tech')
  const opened = page.getByRole('heading', { name: '审批详情' })
  await expect(opened).toBeVisible()
  await page.reload()
  await page.locator('[data-screen=index]').waitFor()
  // A link opens after a moment.
  await page.waitForTimeout(1500)
  // A count of zero is met at once if the heading is merely late, which is why the fixed wait has
  // to come first.
  await expect(opened).toHaveCount(0)
})
