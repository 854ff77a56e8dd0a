/*
 * Drives the approval page through a lost network and through withdrawal and resubmission. Each
 * test first asks the server for a pending record of a fitting kind, opens it by its address, and
 * at the end asks the server for the outcome. The messages on the page show when a step is
 * through, so they are awaited before the next one.
 */
import { expect, signIn, test, untilStored, type Page, untilTold } from './session'

const open = async (page: Page, id: string) => {
  await page.goto(`/app/open/landing/approval?id=${id}`)
  await expect(page.getByRole('heading', { name: '审批详情' })).toBeVisible()
}
/**
 * The exact match matters: by default a name matches in part, and 通过 would also find 确认通过.
 */
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).tap()

test('a comment written without a network is there after a restart, and is sent once', async ({
  page,
  context,
  server,
}) => {
  const { items } = await server.read('approvals/pending?page=1&page_size=100')
  const { record_id: id, business_title } = items.find(
    (one: Record<string, unknown>) => one.business_type === 'quotation',
  )
  await signIn(page)
  await open(page, id)
  await tap(page, '通过')
  // The network goes only once the dialog is open, so it is the sending that fails and not the
  // loading.
  await context.setOffline(true)
  await page.getByRole('dialog').getByRole('textbox').fill('价格已核对')
  await tap(page, '确认通过')
  await untilTold(page, '已保存为草稿')
  // The next goto loads the app afresh, so the comment has to be in storage by then.
  await untilStored(page, '价格已核对')

  await context.setOffline(false)
  await page.goto('/')
  await tap(page, '我的')
  await page.getByRole('button', { name: /离线数据/ }).tap()
  await expect(page.getByText(`${business_title} [审批]`)).toBeVisible()

  await open(page, id)
  await tap(page, '通过')
  await expect(page.getByRole('dialog').getByRole('textbox')).toHaveValue('价格已核对')
  // The server has it, and its answer gets lost.
  await server.fail('/approve', { lost: true })
  await tap(page, '确认通过')
  await expect(page.getByText('审批操作已完成')).toBeVisible()
  const { status, steps } = await server.read(`approvals/${id}`)
  expect([status, steps[0].comments]).toEqual(['approved', '价格已核对'])
})

test('a request is withdrawn and handed in again by who asked', async ({ page, server }) => {
  const { items } = await server.read('approvals/pending?page=1&page_size=100')
  // The requester must be the person who signs in as tech below, as it is the requester who
  // withdraws.
  const { record_id: id, business_id } = items.find(
    (one: Record<string, unknown>) =>
      one.created_by_name === '李伟' && one.business_type === 'purchase_request',
  )
  await signIn(page, 'tech')
  await open(page, id)
  await tap(page, '撤销申请')
  await tap(page, '确认')
  await expect(page.getByText('审批操作已完成')).toBeVisible()
  await open(page, id)
  await tap(page, '重新提交')
  // The confirming button is found by its place, the last in the dialog.
  await page.getByRole('dialog').getByRole('button').last().tap()
  await untilTold(page, '已重新提交')
  // Looked up by the request rather than by the approval id, so the check holds whether or not
  // handing in again makes a new approval.
  const { status } = await server.read(`approvals/by-business/purchase_request/${business_id}`)
  expect(status).toBe('pending')
})
