/*
 * Decides approvals singly and in a batch from the list in the approval centre. The first part
 * checks that paging and the scroll position survive a visit to the detail page; the second that a
 * batch reports its refusal by name. The counts at the end depend on both parts having run.
 */
import { expect, signIn, test } from './session'

test('a request of the second page is decided, and of several that are decided at once one is refused', async ({
  page,
  server,
}) => {
  await signIn(page)
  await page.getByRole('navigation').getByText('审批').tap()
  const center = page.locator('[data-screen=approval]')
  const cards = center.getByRole('listitem')
  await expect(cards).toHaveCount(20)
  await cards.last().scrollIntoViewIfNeeded()
  // Scrolling to the last card loads the next 20.
  await expect(cards).toHaveCount(40)

  // Index 25 lies among the cards 20 to 39, so on the second page.
  const one = cards.nth(25)
  await one.scrollIntoViewIfNeeded()
  // The neighbour above serves as a mark: its height on the screen must be the same after coming
  // back.
  const above = cards.nth(24)
  const { y } = (await above.boundingBox())!
  const decided = await one.getByRole('heading').innerText()
  await one.tap()
  await page.getByRole('button', { name: '通过', exact: true }).tap()
  await page.getByRole('button', { name: '确认通过' }).tap()
  await expect(page.getByText('审批操作已完成')).toBeVisible()
  await page.goBack()
  // Waits for the decided card to go before measuring, as its removal could still move the list.
  await expect(center.getByRole('heading', { name: decided })).toHaveCount(0)
  expect((await above.boundingBox())!.y).toBe(y)

  await center.getByRole('button', { name: '批量', exact: true }).tap()
  // Who approved the first step may not approve the second one, too.
  const refused = '备件出库：制动闸瓦 × 2'
  for (const title of ['深沟球轴承 6308 大修备件', 'QD-01 桥式起重机 制动系统修复', refused]) {
    await center.getByRole('checkbox', { name: title }).tap()
  }
  await center.getByRole('button', { name: '批量通过' }).tap()
  await page.getByRole('button', { name: '确认', exact: true }).tap()
  const result = page.getByRole('dialog', { name: '批量处理结果' })
  await expect(result.getByText('成功 2 条，失败 1 条')).toBeVisible()
  await expect(result.getByRole('listitem')).toContainText(refused)
  await result.getByRole('button', { name: '关闭' }).tap()
  // One approved singly and two in the batch have left the list, while the refused one still
  // counts. The tab and the server must agree on the number.
  await expect(center.getByRole('tab', { name: '待审批' })).toContainText('42')
  expect((await server.read('approvals/stats')).pending_count).toBe(42)
})
