/*
 * Writes shift handovers under bad conditions and checks that each is stored once: with lost
 * replies, with the app closed in between, and with the same draft open in two tabs.
 * `openHandovers` signs in and opens the screen, and `loseReply` saves in such a way that the app
 * can't learn the result. The first test carries one record from its draft through submission to a
 * reader on another phone. The second relies on the draft being kept in storage that both tabs
 * share, and compares the totals on the server.
 */
import { expect, signIn, test, type Page, untilStored, untilTold } from './session'

async function openHandovers(page: Page, user?: string) {
  await signIn(page, user)
  await page.getByRole('button', { name: '更多' }).tap()
  await page.getByText('交接班管理', { exact: true }).tap()
  return page.locator('[data-screen=shift-handover]')
}

test('a handover is saved once and whole, submitted, and read by the next shift', async ({
  page,
  browser,
  server,
}) => {
  await server.fail('/shift-handovers', { method: 'GET' })
  const screen = await openHandovers(page)
  await screen.getByRole('button', { name: '刷新' }).tap()
  // What is searched for hides the new one: it is found all the same.
  await screen.getByRole('searchbox').fill('钢丝绳')
  await screen.getByRole('button', { name: '搜索' }).tap()

  await screen.getByRole('button', { name: '新建交接班' }).tap()
  const form = page.getByRole('dialog', { name: '新建交接班' })
  await form.getByRole('radio', { name: '晚班' }).tap()
  await form.getByLabel('班长').tap()
  await page.getByRole('option', { name: /李伟/ }).tap()
  await form.getByLabel('交接内容').fill('二号泵已停机，阀门全关。')
  await form.getByRole('button', { name: '工具归还' }).tap()
  await form.getByPlaceholder('请输入待办事项').fill('复查二号泵密封')
  // Its reply is lost, and nobody can tell whether it has arrived: what is changed then goes into the same one.
  const isList = (url: URL) => url.pathname.endsWith('/shift-handovers')
  // The POST is let through to the server, which is told to lose its reply, while each GET of the
  // list is aborted so that the app can't look the record up either. The route is removed at the
  // end, and the next attempt can find out what happened.
  const loseReply = async () => {
    await page.route(isList, (route) =>
      route.request().method() === 'GET' ? route.abort() : route.continue(),
    )
    await server.fail('/shift-handovers', { method: 'POST', lost: true })
    await form.getByRole('button', { name: '保存草稿' }).tap()
    await untilTold(page, '网络连接失败')
    await page.unroute(isList)
  }
  await loseReply()
  // This is added after the first save has gone out. The single card and the text the reader sees
  // further down show that both saves ended in one record.
  await form.getByLabel('异常情况').fill('压力表读数偏低')
  await form.getByRole('button', { name: '保存草稿' }).tap()
  await untilTold(page, '交接班记录已创建')
  await expect(form).toBeHidden()

  // The next one arrives, too, but the app is closed before anybody can tell: its form is for another one by then.
  await screen.getByRole('button', { name: '新建交接班' }).tap()
  await form.getByLabel('班长').tap()
  await page.getByRole('option', { name: /李伟/ }).tap()
  await form.getByLabel('交接内容').fill('吊钩待换')
  await loseReply()
  // Loading the app anew clears what it held in memory, so only what the phone has stored can tell
  // it about the unfinished save.
  await page.goto('/')
  await page.getByRole('button', { name: '更多' }).tap()
  await page.getByText('交接班管理', { exact: true }).tap()
  await screen.getByRole('button', { name: '新建交接班' }).tap()
  await untilTold(page, '上次填写的内容已保存')
  // The earlier text has been saved by now, and finding it here again would invite a second record
  // of it.
  await expect(form.getByLabel('交接内容')).toHaveValue('')
  await form.getByRole('button', { name: '取消' }).tap()

  await screen.getByRole('searchbox').fill('二号泵')
  await screen.getByRole('button', { name: '搜索' }).tap()
  const card = screen.locator('li .card')
  await expect(card).toHaveCount(1)
  // The 2 stands for the item that was tapped and the one that was typed.
  await expect(card).toContainText(/待办事项：2.*工具归还.*复查二号泵密封/)
  // This reply is lost as well, yet the card has to show the handover as submitted and offer no
  // more editing.
  await server.fail('/submit', { lost: true })
  await card.getByRole('button', { name: '提交' }).tap()
  await page.getByRole('button', { name: '确认' }).tap()
  await expect(card.getByText('已提交')).toBeVisible()
  await expect(card.getByRole('button', { name: '编辑' })).toHaveCount(0)

  // A page made by `browser` has a storage of its own, so it needs its own sign-in. The second
  // test uses `context.newPage` for the opposite reason.
  const other = await browser.newPage()
  const theirs = await openHandovers(other, 'tech')
  // No name is given for the button: Playwright refuses to tap when several match, so the reader's
  // card must offer exactly one.
  await theirs.locator('li .card', { hasText: '二号泵' }).getByRole('button').tap()
  await expect(other.getByRole('dialog')).toContainText(/压力表读数偏低.*复查二号泵密封/)
  await expect(theirs.getByRole('button', { name: '新建交接班' })).toHaveCount(0)
  await other.close()
})

test('a handover that is open in two tabs is sent once', async ({ page, context, server }) => {
  const first = await openHandovers(page)
  const count = async () => (await server.read('shift-handovers')).total
  const before = await count()
  const form = (tab: Page) => tab.getByRole('dialog', { name: '新建交接班' })
  await first.getByRole('button', { name: '新建交接班' }).tap()
  await form(page).getByLabel('班长').tap()
  await page.getByRole('option', { name: /李伟/ }).tap()
  await form(page).getByLabel('交接内容').fill('吊钩已换')
  // The second tab gets its text from storage, so it may not be opened before the text has arrived
  // there.
  await untilStored(page, '吊钩已换')

  const other = await context.newPage()
  await other.goto('/')
  await other.getByRole('button', { name: '更多' }).tap()
  await other.getByText('交接班管理', { exact: true }).tap()
  await other.getByRole('button', { name: '新建交接班' }).tap()
  await expect(form(other).getByLabel('交接内容')).toHaveValue('吊钩已换')
  await form(page).getByRole('button', { name: '保存草稿' }).tap()
  await untilTold(page, '交接班记录已创建')
  const question = other.getByRole('dialog', { name: '再次提交？' })
  // Until the phone has forgotten it, it counts as being sent.
  await expect(async () => {
    await form(other).getByRole('button', { name: '保存草稿' }).tap()
    await expect(question).toBeVisible()
  }).toPass()
  await question.getByRole('button', { name: '取消' }).tap()
  await expect(question).toBeHidden()
  // Starting at 7, for example, the pair must be 7 and 8. With both numbers in one comparison, a
  // failure shows where the count began.
  expect([before, await count()]).toEqual([before, before + 1])
})
