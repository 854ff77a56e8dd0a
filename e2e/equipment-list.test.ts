/*
 * Searches and filters the equipment list by text, place, state and company, and checks that its
 * position, its errors and its deletions are handled. The steps of the first test build on each
 * other: each filter is lifted or replaced before the next one is judged, and the company is
 * changed last. The other two tests start from a fresh sign-in, one with requests that fail, one
 * with a deletion after the map has been opened. Locators such as `cards` and `row` are looked up
 * anew at each use, so they follow the list as it changes.
 */
import { expect, signIn, test } from './session'

test('equipment is found by number, place and state, and the list stands where it was after the popup', async ({
  page,
}) => {
  await signIn(page)
  await page.getByRole('button', { name: '设备', exact: true }).tap()
  const screen = page.locator('[data-screen=equipment]')
  const cards = screen.getByRole('listitem').getByRole('heading')
  const search = screen.getByRole('searchbox')
  // Typed in small letters, it must still find headings with "DT-" in capitals.
  await search.fill('zc-dt-000')
  await expect(cards.first()).toHaveText(/DT-/)
  await search.fill('')

  await screen.getByRole('button', { name: '全部位置' }).tap()
  const places = page.getByRole('dialog', { name: '选择位置' })
  await places.getByRole('searchbox').fill('b-01')
  // The bracket after the name belongs to the entry in the dialog. Together with the anchor it
  // rules out places whose names only contain "B-01 货位" or go on after it.
  await places.getByRole('button', { name: /^B-01 货位 \(/ }).tap()
  await expect(screen.getByText('共 2 台设备')).toBeVisible()
  await screen.getByRole('button', { name: 'B-01 货位', exact: true }).tap()
  // The place is set back to all, or the row looked for next would have to lie in B-01.
  await places.getByRole('button', { name: /^全部位置/ }).tap()

  const row = screen.getByRole('button', { name: /^GD-03/ })
  await row.tap()
  const popup = page.getByRole('dialog', { name: /GD-03/ })
  await expect(popup).toBeVisible()
  // Measured after the tap, which may itself scroll the row into sight. The list has to be in the
  // same position once the popup is gone, to the pixel.
  const place = await row.boundingBox()
  await popup.getByRole('button', { name: '关闭' }).tap()
  await expect(popup).toBeHidden()
  expect(await row.boundingBox()).toEqual(place)

  // The filters have left with the list.
  await screen
    .locator('.scroll-area')
    .first()
    .evaluate((list) => list.scrollTo(0, 0))
  await screen.getByRole('button', { name: '状态：全部' }).tap()
  await screen.getByRole('button', { name: '故障', exact: true }).tap()
  await expect(screen.getByRole('listitem').filter({ hasText: '运行中' })).toHaveCount(0)

  // Another company has other places, and nothing of the former one stays open, or is found.
  await screen.getByRole('button', { name: '全部客户' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: '钱江重工' }).tap()
  await screen.getByRole('tab', { name: '地图' }).tap()
  // A name is taken from the map while the first company is still chosen. Searching for it after
  // the change must find nothing, even though the map has already shown it.
  const known = (await screen.locator('.foot .name').first().textContent())!
  await screen.getByRole('tab', { name: '网格' }).tap()
  await screen.getByRole('button', { name: '华东制造一厂' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: /港/ }).first().tap()
  // The customer chosen before belongs to the former company, so the filter has to be back at all
  // customers.
  await expect(screen.getByRole('button', { name: '全部客户' })).toBeVisible()
  await expect(cards.first()).toBeVisible()
  await search.fill(known)
  await expect(screen.getByText('暂无设备')).toBeVisible()
})

test('what could not be loaded is told, and comes with another try', async ({ page }) => {
  // Both requests are answered with 503 before the sign-in, so neither the list nor the tree of
  // places can be loaded early.
  const addresses = ['**/v1/equipment?*', '**/v1/locations/tree*']
  await Promise.all(
    addresses.map((address) => page.route(address, (route) => route.fulfill({ status: 503, json: {} }))),
  )
  await signIn(page)
  await page.getByRole('button', { name: '设备', exact: true }).tap()
  const screen = page.locator('[data-screen=equipment]')
  const again = screen.getByRole('alert').getByRole('button', { name: '刷新' })
  await again.waitFor()
  // The routes are lifted only when the alert is there. The one tap that follows has to bring back
  // both the list and the places, which is why the dialog is opened as well.
  await Promise.all(addresses.map((address) => page.unroute(address)))
  await again.tap()
  await expect(screen.getByRole('listitem').first()).toBeVisible()
  await screen.getByRole('button', { name: '全部位置' }).tap()
  await expect(page.getByRole('dialog').getByRole('button', { name: /^一号厂区 \(/ })).toBeVisible()
})

test('a search finds no equipment that was deleted, though the map has shown it', async ({ page }) => {
  await signIn(page)
  await page.getByRole('button', { name: '设备', exact: true }).tap()
  const screen = page.locator('[data-screen=equipment]')
  // The map is opened first so that its equipment has been loaded before the deletion.
  await screen.getByRole('tab', { name: '地图' }).tap()
  await screen.locator('.foot .name').first().waitFor()
  await screen.getByRole('tab', { name: '网格' }).tap()
  await screen.getByRole('searchbox').fill('GD-12')
  const card = screen.getByRole('button', { name: /^GD-12/ })
  await card.tap()
  await page.getByRole('dialog').getByRole('button', { name: '更多' }).tap()
  await page.getByRole('menuitem', { name: '删除' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: '删除' }).tap()
  // The search for GD-12 is still in force here, so the card would stay if the equipment could
  // still be found.
  await expect(card).toHaveCount(0)
})
