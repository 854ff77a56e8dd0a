/*
 * Tests the calendar in both its views: the orders of a day, and the user's own shifts. Days are
 * addressed by their date as the button's name, counted from the current month, so the tests hold
 * in whatever month they run. The shift test walks through a published shift, a clash and a valid
 * move in turn, and depends on the month left on screen by the step before.
 */
import { expect, signIn, test, type Page, untilTold } from './session'

async function openCalendar(page: Page) {
  await page.getByText('日历', { exact: true }).tap()
  return page.locator('[data-screen=calendar]')
}
/**
 * Builds the name from local date parts with leading zeros: month index 2 and day 5 end in -03-05.
 * getMonth counts from 0, hence the + 1.
 */
const day = (page: Page, date: Date) =>
  page.getByRole('button', {
    name: `${date.getFullYear()}-${String(date.getMonth() + 1).padStart(2, '0')}-${String(date.getDate()).padStart(2, '0')}`,
  })
const now = new Date()
/**
 * Date carries over by itself: one month after index 11 is January of the next year, and day 0 is
 * the last day of the month before.
 */
const inMonth = (months: number, date: number) => new Date(now.getFullYear(), now.getMonth() + months, date)

test('a day shows its orders, and they open', async ({ page, server }) => {
  await signIn(page)
  // The first loading of orders fails, which is why the refresh button is needed below.
  await server.fail('/work-orders', { method: 'GET' })
  const screen = await openCalendar(page)
  await screen.getByRole('button', { name: '刷新' }).tap()
  await page.getByRole('button', { name: '下月' }).tap()
  await day(page, inMonth(1, 15)).tap()
  await expect(screen.getByText(/15日 暂无任务/)).toBeVisible()
  await page.getByRole('button', { name: '回到今天' }).tap()
  // Matches only days with orders, as their names go on after the date with a number of tasks.
  await screen
    .getByRole('button', { name: /^[\d-]+, \d+ 个任务$/ })
    .last()
    .tap()
  await screen.locator('.card').first().getByRole('button').tap()
  const drawer = page.getByRole('dialog')
  await drawer.getByRole('button', { name: /详情|列表/ }).tap()
  await expect(page.locator('[data-screen=workorder-detail], [data-screen=workorders]')).toBeVisible()
})

test('an own shift is moved over the end of the month, but not into another one', async ({
  page,
  server,
}) => {
  await signIn(page, 'tech')
  await openCalendar(page)
  await page.getByRole('tab', { name: '我的排班' }).tap()
  await page.getByRole('button', { name: '上月' }).tap()
  await day(page, inMonth(-1, 12)).tap()
  // force skips the checks that the button can be acted on; the tap must bring the explanation,
  // not the sheet.
  await page.getByRole('button', { name: '调整时间' }).tap({ force: true })
  await expect(page.getByText(/该班次已发布/)).toBeVisible()
  await page.getByRole('dialog').getByRole('button', { name: '确认' }).tap()

  // Two steps, since the view stands at the month before the current one and the next month is
  // wanted.
  await page.getByRole('button', { name: '下月' }).tap()
  await page.getByRole('button', { name: '下月' }).tap()
  await day(page, inMonth(1, 10)).tap()
  const sheet = page.getByRole('dialog', { name: '调整班次时间' })
  // The fields are told apart by position; field 0 is the starting hour, as the 21 chosen below
  // becomes 21:00.
  const choose = async (field: number, value: string) => {
    await sheet.getByRole('group').getByRole('button').nth(field).tap()
    await page.getByRole('option', { name: value }).tap()
  }
  await page.getByRole('button', { name: '调整时间' }).first().tap()
  await choose(2, '19')
  await sheet.getByRole('button', { name: '确认' }).tap()
  await untilTold(page, '与其他班次时间冲突')
  await sheet.getByRole('button', { name: '取消' }).tap()
  await page.getByRole('button', { name: '放弃' }).tap()

  // Day 0 of the month after next is the last day of next month, so a shift from 21:00 to 06:00
  // ends in the month after.
  await day(page, inMonth(2, 0)).tap()
  await page.getByRole('button', { name: '调整时间' }).tap()
  await choose(0, '21')
  // The change is stored but its answer is lost; the history below must still show a single
  // change.
  await server.fail('/shift-schedules', { method: 'PUT', lost: true })
  await sheet.getByRole('button', { name: '确认' }).tap()
  await untilTold(page, '班次时间已调整')
  await expect(page.getByText('21:00 - 次日 06:00')).toBeVisible()
  await page.getByRole('button', { name: '变更记录' }).tap()
  await expect(page.getByRole('dialog').getByText('修改')).toHaveCount(1)
})
