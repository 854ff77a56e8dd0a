/*
 * Plays the dispatch screen through twice: one test refuses an offered dispatch and then gives a
 * waiting order to somebody, the other lets two signed-in people give the same order away. Cards
 * are found by their visible text, the first match being taken, and each assignment passes a
 * confirming dialog before its message is awaited. In the second test both phones are brought as
 * far as that dialog first. Only then is one confirmed after the other, so that the later request
 * meets an order that already has an owner.
 */
import { expect, signIn, test, untilTold, type Page } from './session'

test('a dispatch is refused with a reason, and waiting work is given to somebody', async ({ page }) => {
  await signIn(page)
  const home = page.locator('[data-screen=index]')
  await home.getByText('更多', { exact: true }).tap()
  await page.getByText('派单管理').last().tap()
  const screen = page.locator('[data-screen=dispatch]')
  const offered = screen.locator('.card', { hasText: '单个派单' }).first()
  // The title is read before the refusal, because the same card is looked up by it under the tab
  // of refused ones.
  const title = await offered.getByRole('heading').innerText()
  await offered.getByRole('button', { name: '拒绝' }).tap()
  const question = page.getByRole('dialog')
  await question.getByPlaceholder('请输入拒绝原因').fill('本周人手不足')
  await question.getByRole('button', { name: '拒绝' }).tap()
  await expect(question).toBeHidden()
  await screen.getByRole('tab', { name: '已拒绝' }).tap()
  await expect(screen.locator('.card', { hasText: title }).first()).toContainText('本周人手不足')

  await page.goBack()
  await page.getByText('快速分配').last().tap()
  const waiting = screen.locator('.card', { hasText: '单工单' }).first()
  // The number has to be read while the card still stands there. Afterwards `waiting` would match
  // the next card in the list, so only the number can show that this order has left.
  const id = await waiting.getByText(/^#WO-/).innerText()
  await waiting.getByRole('switch').tap()
  await waiting.getByRole('button', { name: '分配给' }).tap()
  await page.getByRole('option', { name: '陈志远' }).tap()
  await waiting.getByRole('button', { name: '分配', exact: true }).tap()
  await page.getByRole('dialog').getByRole('button', { name: '分配', exact: true }).tap()
  await untilTold(page, '工单已分配')
  await expect(screen.getByText(id)).toBeHidden()
})

test('two people give the same work away: the second one hears who has it, and is asked nothing more', async ({
  page,
  otherPhone: other,
}) => {
  const choose = async (phone: Page, name: string, person: string) => {
    await signIn(phone, name)
    await phone.getByRole('button', { name: '更多' }).tap()
    await phone.getByRole('button', { name: '快速分配' }).tap()
    const waiting = phone.locator('[data-screen=dispatch] .card', { hasText: '单工单' }).first()
    await waiting.getByRole('switch').tap()
    await waiting.getByRole('button', { name: '分配给' }).tap()
    await phone.getByRole('option', { name: person }).tap()
    await waiting.getByRole('button', { name: '分配', exact: true }).tap()
    // The confirming button is handed back untapped, which lets the caller decide who confirms
    // first.
    return phone.getByRole('dialog').getByRole('button', { name: '分配', exact: true })
  }
  const first = await choose(page, 'demo', '陈志远')
  const second = await choose(other, 'wangfang', '王芳')
  await first.tap()
  await untilTold(page, '工单已分配')
  await second.tap()
  await untilTold(other, '工单已分配给陈志远')
  await expect(other.getByRole('dialog')).toBeHidden()
})
