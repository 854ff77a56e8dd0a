/*
 * Walks one summary report from choosing a customer and inspections through creation and approval
 * to its PDF. On the way the page is reloaded, and requests are made to fail or lose their
 * answers, while the app must still tell the user of success. What the server holds is read
 * directly to prove that a single report was made. The stages build on each other, so their order
 * is fixed.
 */
import { expect, signIn, test, untilStored, untilTold } from './session'

test("a report is made of a customer's inspections, handed in and read, each once though answers get lost", async ({
  page,
  server,
}) => {
  await signIn(page)
  await page.getByRole('button', { name: '汇总报工' }).tap()
  await page.getByRole('button', { name: '新建汇总报工' }).tap()
  const form = page.locator('[data-screen=aggregate-report-create]')
  await form.getByRole('button', { name: /~/ }).tap()
  const sheet = page.getByRole('dialog')
  await sheet.getByText('钱江重工 (KH-002)').tap()
  // Also on the first of a month there is work to report.
  await sheet.getByLabel('开始日期').tap()
  await sheet.getByRole('button', { name: '清空日期' }).tap()
  await sheet.getByRole('button', { name: '确认并检索' }).tap()

  // Locators are looked up anew at each use, so this one also serves after the reload. Rows whose
  // box is disabled are not counted by nth.
  const free = form.locator('li').getByRole('checkbox', { disabled: false })
  // Waits until the list has come and is preselected; the tap on the second box then takes it out.
  await expect(free.first()).toBeChecked()
  await free.nth(1).tap()
  // The row's text is kept because a position alone could mean another inspection after the
  // reload.
  const left = await free.nth(1).evaluate((box) => box.closest('li')!.textContent)
  await form.getByLabel('报告标题').fill('钱江年底汇总')
  // A reload before the draft is written would lose it.
  await untilStored(page, '钱江年底汇总')

  // The phone closes the app. What was left out is still left out.
  await page.reload()
  await page.getByRole('button', { name: '汇总报工' }).tap()
  await page.getByRole('button', { name: '新建汇总报工' }).tap()
  await expect(free.first()).toBeChecked()
  await expect(free.nth(1)).not.toBeChecked()
  expect(await free.nth(1).evaluate((box) => box.closest('li')!.textContent)).toBe(left)

  // Nobody knows then which reports were there before.
  await server.fail('aggregate-reports', { method: 'GET' })
  // Both failures must be set up before the button is tapped. The report is created, but the app
  // does not hear of it.
  await server.fail('aggregate-reports', { method: 'POST', lost: true })
  await form.getByRole('button', { name: '生成报告' }).tap()
  await untilTold(page, '创建成功')
  const list = page.locator('[data-screen=aggregate-report]')
  await list.getByRole('button', { name: '钱江年底汇总' }).tap()
  const { data } = await server.read('aggregate-reports?page_size=50')
  const made = data.items.filter((one: { title: string }) => one.title === '钱江年底汇总')
  // Two entries would mean that a repeat after the lost answer had created the report again.
  expect(made).toHaveLength(1)

  const detail = page.locator('[data-screen=aggregate-report-detail]')
  // Handing in gets the same treatment: done on the server, unanswered on the phone.
  await server.fail('submit-approval', { lost: true })
  await detail.getByRole('button', { name: '提交审批' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: '提交审批' }).tap()
  await untilTold(page, '已提交审批')
  await expect(detail.getByText('审批中，暂不可操作')).toBeVisible()
  await detail.getByRole('button', { name: '导出PDF' }).tap()
  await expect(page.locator('[data-screen=pdf-preview] canvas').first()).toBeVisible()
})
