/*
 * Works on groups of orders in the tasks screen and switches between its two views. The first test
 * carries one group of five through start, closing and rating, where each step needs the state
 * that the one before has left. The second holds back a reply to see what the screen shows
 * meanwhile.
 */
import { expect, signIn, test, untilTold } from './session'

test('a group of repairs is started, closed with its photos, and rated without a network', async ({
  page,
  context,
}) => {
  await signIn(page)
  await page.getByRole('navigation').getByText('任务').tap()
  const tasks = page.locator('[data-screen=workorders]')
  await tasks.getByRole('tab', { name: '装备' }).tap()
  await tasks.getByRole('button', { name: '类型: 全部' }).tap()
  await tasks.getByRole('button', { name: '故障维修' }).tap()
  const group = tasks.locator('.group', { hasText: 'DT-03 载货电梯 进水检修' })

  await group.getByRole('button', { name: '开始' }).tap()
  await page.getByRole('button', { name: '确认' }).tap()
  await expect(group.getByText('进行中 5')).toBeVisible()

  await group.getByRole('button', { name: '关闭' }).tap()
  const panel = page.getByRole('dialog', { name: '关闭' })
  await panel.getByRole('radio', { name: '处理完成' }).tap()
  await panel.getByRole('button', { name: '确认' }).tap()
  await expect(group.getByText('已完成 5')).toBeVisible()

  // The network stays off to the end of the test, so the ratings can only be kept on the device: 0
  // sent, 5 saved.
  await context.setOffline(true)
  await group.getByRole('button', { name: '更多' }).tap()
  await page.getByRole('menuitem', { name: '评价 (5)' }).tap()
  const rating = page.getByRole('dialog', { name: '批量评价' })
  await rating.getByRole('button', { name: '提交评价' }).press('Enter')
  await expect(rating.getByRole('alert')).toHaveText('必填')
  await rating.getByRole('radio', { name: '4' }).first().tap()
  await rating.getByRole('button', { name: '提交评价' }).tap()
  await untilTold(page, '在线成功 0，离线保存 5')
  // All five are rated with a mean of 4.0, so the group must count ratings that haven't been sent.
  await expect(group.getByText('5/5 4.0')).toBeVisible()
})

test('a filter that was set in one view never makes the other look empty', async ({ page }) => {
  await signIn(page)
  await page.getByRole('navigation').getByText('任务').tap()
  const tasks = page.locator('[data-screen=workorders]')
  await tasks.getByRole('tab', { name: '装备' }).tap()
  await expect(tasks.locator('.group').first()).toBeVisible()
  await tasks.getByRole('tab', { name: '机构' }).tap()
  await tasks.getByRole('button', { name: '状态: 全部' }).tap()
  await tasks.getByRole('button', { name: '进行中', exact: true }).tap()
  // A promise runs its function at once, so `answer` is the real `resolve` before any request can
  // wait for it.
  let answer = () => {}
  const slow = new Promise<void>((resolve) => (answer = resolve))
  // Set only now, after the first visit has loaded its groups. Once `answer` is called, later
  // requests pass without a wait.
  await page.route('**/hierarchy-groups?*', async (route) => {
    await slow
    await route.continue()
  })
  await tasks.getByRole('tab', { name: '装备' }).tap()
  await expect(tasks.locator('.skeleton').last()).toBeVisible()
  answer()
  await expect(tasks.locator('.group').first()).toContainText('进行中')
  // A tap on the view that is shown reads it anew.
  const anew = page.waitForRequest('**/hierarchy-groups?*')
  await tasks.getByRole('tab', { name: '装备' }).tap()
  // The waiting began before the tap; begun here, it could miss the request.
  await anew
})
