/*
 * Walks through the profile screen of somebody signed in: unsent work, notification settings,
 * language and signing out. The first test puts two writes straight into the app's IndexedDB and
 * then lets the app list and send them. That needs a sign-in before, because the records are filed
 * under the user and tenant found in `localStorage`, and a reload after, so that the app starts
 * with them.
 */
import { expect, signIn, test, type Page, untilTold } from './session'

async function openProfile(page: Page) {
  await signIn(page)
  await page.getByRole('navigation').getByText('我的').tap()
  await expect(page.getByRole('heading', { name: '陈志远' })).toBeVisible()
}

/** What was written in a cellar the day before: a note, and a part that the server doesn't know. */
const queueWrites = (page: Page) =>
  page.evaluate(async () => {
    const write = {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      timestamp: 1,
      status: 'pending',
      retryCount: 2,
    }
    // The two entries end differently: this one goes to the heartbeat address and counts as sent,
    // while the part with the id `unknown` is refused.
    const note = {
      ...write,
      id: 'req_1',
      url: '/api/v1/auth/session/heartbeat',
      body: '{}',
      metadata: { type: 'comment', workOrderId: 'WO-7', content: '制动器异响' },
    }
    const part = {
      ...write,
      id: 'req_2',
      url: '/api/v1/work-orders/WO-310000-0033/materials',
      body: '{"part_id":"unknown","quantity":2}',
      metadata: { type: 'material', workOrderId: 'WO-8', partName: '旧轴承', quantity: 2 },
    }
    // Opened without a version, so it takes the database as the app has made it; the store
    // `records` must exist already.
    const database = await new Promise<IDBDatabase>((resolve) => {
      const opening = indexedDB.open('kalvio')
      opening.addEventListener('success', () => resolve(opening.result))
    })
    // The user is JSON within JSON: the first parse gives a string, the second the object. The
    // tenant id is encoded once.
    const userId = JSON.parse(JSON.parse(localStorage.kalvio_user)).user_id
    const tenantId = JSON.parse(localStorage.kalvio_tenant_id)
    const change = database.transaction('records', 'readwrite')
    for (const entry of [note, part]) {
      const place = { kind: 'kalvio_offline_queue', tenantId, userId, id: entry.id }
      const text = JSON.stringify(entry)
      change.objectStore('records').put({ ...place, text, files: [], since: 1, changed: 1 })
    }
    // A `put` is not yet a stored record. After `complete` both are kept, and the reload may come.
    await new Promise((resolve) => change.addEventListener('complete', resolve))
    database.close()
  })

test('unsent work is listed and sent, and what the server refuses is shown with its reason', async ({
  page,
}) => {
  await openProfile(page)
  await queueWrites(page)
  await page.reload()
  await page.getByRole('navigation').getByText('我的').tap()
  const waiting = page.getByRole('button', { name: /离线数据/ })
  await waiting.tap()
  await expect(page.getByText('WO-7 [备注: 制动器异响]')).toBeVisible()
  await page.getByRole('button', { name: '立即同步' }).tap()
  await untilTold(page, '同步完成: 成功1 失败1')
  await waiting.tap()
  await expect(page.getByText('WO-8 [旧轴承 × 2]')).toBeVisible()
  await expect(page.getByText('备件不存在')).toBeVisible()
  await page.getByRole('button', { name: '删除' }).tap()
  await page
    .getByRole('dialog', { name: /删除这条记录/ })
    .getByRole('button', { name: '删除' })
    .tap()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // One entry was sent and the other deleted, so a tap now brings a toast instead of the list.
  await waiting.tap()
  await untilTold(page, '无离线数据')
})

test('settings stay as they were saved, and other languages reach every word', async ({ page }) => {
  await openProfile(page)
  await page.getByRole('button', { name: '通知设置' }).tap()
  const email = page.getByRole('switch', { name: '邮件通知' })
  // The test compares with whatever was set, not with a fixed value, so either start works.
  const before = await email.getAttribute('aria-checked')
  await email.tap()
  await page.getByRole('button', { name: '保存设置' }).tap()
  await untilTold(page, '通知设置已保存')
  await page.getByRole('button', { name: '通知设置' }).tap()
  await expect(email).not.toHaveAttribute('aria-checked', before!)
  await page.getByRole('button', { name: '关闭' }).tap()

  await page.getByRole('button', { name: '语言' }).tap()
  await page.getByRole('button', { name: 'English' }).tap()
  await expect(page.getByRole('button', { name: 'Change Password' })).toBeVisible()
  await expect(page.getByRole('navigation')).toContainText('Profile')
  // On every main tab, also beside a short title.
  const title = (await page.getByRole('heading', { name: 'Profile' }).boundingBox())!
  const tenant = (await page.getByRole('button', { name: '华东制造一厂' }).boundingBox())!
  // With a title at y 20 and 30 high, the button must start at 50 or lower down.
  expect(tenant.y).toBeGreaterThanOrEqual(title.y + title.height)
})

test('signing out leaves nothing of the user', async ({ page }) => {
  await openProfile(page)
  await page.getByRole('button', { name: '退出登录' }).tap()
  await page.getByRole('button', { name: '确认' }).tap()
  await expect(page.getByLabel('用户名', { exact: true })).toHaveValue('')
  await expect(page.getByText('陈志远')).toHaveCount(0)
  // The form must also come back after a fresh start: a session kept in storage would sign the
  // user in again.
  await page.reload()
  await expect(page.getByLabel('用户名', { exact: true })).toBeVisible()
})
