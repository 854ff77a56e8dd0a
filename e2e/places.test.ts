/** What somebody is about to tap stays where it is while late answers come. */
import { expect, signIn, test, type Locator, type Page } from './session'

const more = async (page: Page, name: string) => {
  await page.getByRole('button', { name: '更多' }).tap()
  await page.getByRole('button', { name }).tap()
}

/**
 * `late` is a piece of a request path, handed to the server's `fail`; `open` sets off that
 * request, and `aim` is what must not move when its answer lands.
 */
const cases: {
  name: string
  late: string
  open(page: Page): Promise<unknown>
  aim(page: Page): Locator
  /** Comes with the late answer. */
  follows(page: Page): Locator
}[] = [
  {
    name: 'the answers of an inspection',
    late: 'category-pictures',
    async open(page) {
      await page.getByRole('navigation').getByText('任务').tap()
      await page.getByRole('searchbox').fill('WO-310000-0089')
      const found = page.locator('[data-screen=workorders] .card')
      // Waits until the search has narrowed the cards to one. A tap on a locator with several
      // matches throws.
      await expect(found).toHaveCount(1)
      await found.tap()
      await page.getByRole('button', { name: /^(开始|继续)点检$/ }).tap()
    },
    aim: (page) => page.locator('.item').first(),
    follows: (page) => page.getByRole('tab', { name: '部件图' }),
  },
  {
    name: 'work that waits for somebody',
    late: 'assignee-options',
    open: (page) => more(page, '快速分配'),
    aim: (page) => page.getByRole('button', { name: '批量分配' }).first(),
    follows: (page) => page.getByRole('switch').nth(1),
  },
  {
    name: 'the lists of approvals',
    late: 'approvals/pending',
    open: (page) => page.getByRole('navigation').getByText('审批').tap(),
    aim: (page) => page.getByRole('tab', { name: '我发起的' }),
    follows: (page) => page.getByRole('button', { name: '批量' }),
  },
]

for (const { name, late, open, aim, follows } of cases) {
  test(name, async ({ page, server }) => {
    await signIn(page)
    // Set before the screen is opened, as its requests start at once. With `times: 50`, repeated
    // requests are held back as well.
    await server.fail(late, { silent: 4, times: 50 })
    await open(page)
    await aim(page).waitFor()
    // An answer that is already here would make both measurements the same, and the comparison
    // below would prove nothing. An element that doesn't exist counts as hidden.
    await expect(follows(page)).toBeHidden()
    const place = await aim(page).boundingBox()
    await follows(page).waitFor()
    // Compares x, y, width and height, so a change of size fails too.
    expect(await aim(page).boundingBox()).toEqual(place)
  })
}

test('nothing is offered for a report before it is known how its approval stands', async ({
  page,
  server,
}) => {
  await signIn(page)
  await page.getByRole('button', { name: '汇总报工' }).tap()
  await server.fail('approval-status', { silent: 0.5 })
  await page
    .getByRole('button', { name: /华东制造一厂 月度点检报告/ })
    .first()
    .tap()
  const foot = page.locator('[data-screen=aggregate-report-detail] footer')
  await foot.getByRole('button').first().waitFor()
  // Read once, as soon as a button stands there. An assertion that retries would wait until a
  // wrong button had gone again, and then pass.
  expect(await foot.innerText()).not.toContain('提交审批')
})

test('the rows of a list that cannot be read again', async ({ page, server }) => {
  await signIn(page)
  const tabs = page.getByRole('navigation')
  const row = page.locator('[data-screen=workorders] [role=list] .card').first()
  await tabs.getByText('任务').tap()
  await row.waitFor()
  await tabs.getByText('首页').tap()
  // Comes after the first visit, which has filled the list; those rows are what the second visit
  // can still show.
  await server.fail('/work-orders', { status: 503, silent: 1, times: 9 })
  await tabs.getByText('任务').tap()
  // The screen of before makes room for the new one.
  await expect.poll(() => row.boundingBox()).not.toBeNull()
  // Measured before the notice of old content is waited for: the notice must find its room without
  // pushing the row.
  const place = await row.boundingBox()
  await page.locator('[data-screen=workorders]').getByText('显示上次的内容').waitFor()
  expect(await row.boundingBox()).toEqual(place)
})

test('the line of a chosen tab stands below its word, also when its list cannot be read', async ({
  page,
  server,
}) => {
  await signIn(page)
  const lists = [
    ['approvals', () => page.getByRole('navigation').getByText('审批').tap()],
    ['cross-tenant', () => more(page, '派单管理')],
    ['purchase-requests', () => more(page, '采购申请')],
    ['inventory/alerts', () => more(page, '库存预警')],
  ] as const
  for (const [path, open] of lists) {
    await page.getByRole('navigation').getByText('首页').tap()
    await server.fail(path, { times: 9 })
    await open()
    await page.getByRole('alert').getByRole('button', { name: '刷新' }).waitFor()
    // An element at x 100 with a width of 80 has its middle at 140.
    const middle = async (place: Locator) => {
      const { x, width } = (await place.boundingBox())!
      return x + width / 2
    }
    const tab = page.getByRole('tab', { selected: true })
    // Zero digits allow a difference of less than half a pixel.
    expect(await middle(tab.locator('span'))).toBeCloseTo(await middle(tab), 0)
  }
})
