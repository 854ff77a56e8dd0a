import {
  choosePhoto,
  expect,
  signIn,
  test,
  untilKeptOffline,
  type Page,
  type Server,
  untilTold,
} from './session'

test.use({ serviceWorkers: 'allow' })

const dialog = (page: Page) => page.getByRole('dialog').last()
const item = (page: Page, name: string) => page.locator('.item', { hasText: name }).first()

/** A group of four orders: a machine and its parts. */
async function openGroup(page: Page) {
  await page.locator('.pending .card', { hasText: 'JC-01 立式加工中心 月度联合点检' }).tap()
  await dialog(page).getByRole('button', { name: '点检' }).tap()
  await expect(page.getByRole('heading', { name: /联合点检/ })).toBeVisible()
  await item(page, '电机温度').waitFor()
}

async function writeRemark(page: Page, name: string, text: string) {
  await item(page, name).getByRole('button', { name: '备注' }).tap()
  await item(page, name).locator('textarea.remark').fill(text)
}

async function sign(page: Page) {
  await item(page, '检查人签名').getByRole('button', { name: '点击签名' }).tap()
  const pad = page.locator('canvas')
  await pad.tap()
  const { x, y } = (await pad.boundingBox())!
  await page.mouse.move(x + 60, y + 80)
  await page.mouse.down()
  await page.mouse.move(x + 120, y + 300, { steps: 6 })
  await page.mouse.up()
  await page.getByRole('button', { name: '确认', exact: true }).tap()
  await expect(page.getByRole('button', { name: '重新签名' })).toBeVisible()
}

/** Nobody gets to these parts of the machine. */
async function markParts(page: Page, ...parts: string[]) {
  for (const part of parts) {
    await page.getByRole('button', { name: '批量点检' }).tap()
    const row = dialog(page).getByRole('listitem').filter({ hasText: part })
    await row.getByRole('button', { name: '标记不可达' }).tap()
    await dialog(page).getByRole('textbox').fill('防护罩无法打开')
    await dialog(page).getByRole('button', { name: '确认' }).tap()
    await expect(row.getByText('不可达：防护罩无法打开')).toBeVisible()
    await dialog(page).getByRole('button', { name: '关闭' }).tap()
  }
}

async function submitGroup(page: Page) {
  await page.getByRole('button', { name: '整组提交(4/4)' }).tap()
  await dialog(page).getByRole('button', { name: '确认' }).tap()
  await untilTold(page, '装备组提交成功（4/4）')
}

/** The order of the machine itself, or of a part, as the server has it then. */
async function submitted(server: Server, name = '立式加工中心') {
  const { items: orders } = await server.read(
    `work-orders?search=JC-01 ${name} 月度点检&include_hierarchy_children=true`,
  )
  const { work_order_id } = orders.find((one: { is_completed?: boolean }) => one.is_completed)
  const { items } = await server.read(`work-orders/${work_order_id}/checklist`)
  return { work_order_id, items }
}

/** A second of the phone's time, which a busy machine stretches, and whatever it has begun to store by then. */
const secondOf = (page: Page) =>
  page.evaluate(async () => {
    await new Promise((done) => setTimeout(done, 1000))
    await new Promise<void>((done) => {
      const opening = indexedDB.open('kalvio')
      opening.onsuccess = () => {
        opening.result.transaction('records').objectStore('records').count().onsuccess = () => done()
        opening.result.close()
      }
    })
  })

test('the order of a part opens the checklist of the part, not that of its machine', async ({ page }) => {
  await signIn(page)
  await page.locator('.pending .card', { hasText: 'JC-01 立式加工中心 月度联合点检' }).tap()
  await dialog(page).getByRole('button', { name: 'JC-01 刀库' }).tap()
  await page.locator('[data-screen=workorder-detail]').getByRole('button', { name: '点检' }).tap()
  await expect(page.getByText('3 / 4')).toBeVisible()
})

test('whenever the app ends, the answers of a second before are there again', async ({ page, context }) => {
  // The app starts seven times.
  test.slow()
  await signIn(page)
  const names = ['电机温度', '制动间隙', '绝缘电阻']
  let app = page
  /** What each item may hold now: the answer of a second before the end, or a later one. */
  let possible = new Map(names.map((name) => [name, ['']]))
  for (let round = 1; round <= 6; round++) {
    await openGroup(app)
    const entered: { name: string; value: string; isSure: boolean }[] = []
    for (const name of names) {
      const value = await item(app, name).locator('input').inputValue()
      expect(possible.get(name), `${name}, round ${round}`).toContain(value)
      entered.push({ name, value, isSure: true })
    }
    const end = Date.now() + 500 + Math.random() * 2000
    for (let count = 0; Date.now() < end; count++) {
      const name = names[count % names.length]!
      const value = `${round}.${count}`
      await item(app, name).locator('input').fill(value)
      const entry = { name, value, isSure: false }
      entered.push(entry)
      secondOf(app).then(
        () => (entry.isSure = true),
        () => {},
      )
    }
    await app.close()
    possible = new Map(
      names.map((name) => {
        const own = entered.filter((entry) => entry.name === name)
        const sure = own.findLastIndex(({ isSure }) => isSure)
        return [name, own.slice(sure).map(({ value }) => value)]
      }),
    )
    app = await context.newPage()
    await app.goto('/')
    await app.locator('[data-screen=index]').waitFor()
  }
})

test('a group is filled in without a network, survives a closed app, and is submitted whole', async ({
  page,
  context,
  server,
}) => {
  await signIn(page)
  await openGroup(page)
  await untilKeptOffline(page)
  await context.setOffline(true)
  await page.getByRole('button', { name: '本机构全部正常' }).tap()
  for (const [name, value] of [
    ['电机温度', '60'],
    ['制动间隙', '0.9'],
    ['绝缘电阻', '1.5'],
  ] as const) {
    // Grey as it is, the button leads to the next item that is open.
    await page.getByRole('button', { name: /^整组提交/ }).tap({ force: true })
    await expect(page.getByText(`「${name}」`)).toBeVisible()
    await expect(item(page, name).locator('input')).toBeFocused()
    await page.keyboard.type(value)
  }
  await page.getByRole('button', { name: '10 / 12' }).tap()
  await untilTold(page, '「现场照片」')
  await expect(item(page, '现场照片')).toBeInViewport()
  await item(page, '现场照片').getByRole('button', { name: '拍照' }).tap()
  await choosePhoto(page)
  await expect(page.getByRole('button', { name: '照片 1' })).toBeVisible()
  await sign(page)
  await expect(page.getByText('12 / 12')).toBeVisible()
  await secondOf(page)
  await page.close()

  await context.setOffline(false)
  const again = await context.newPage()
  // An iPhone goes on saying that it has no network.
  await again.addInitScript(() => Object.defineProperty(navigator, 'onLine', { value: false }))
  // It goes out before anybody opens the inspection, though the weak network breaks off its first photo.
  await server.fail('/attachments', { method: 'POST', dropped: true })
  const sent = again.waitForRequest(
    (request) => request.url().endsWith('/draft') && request.method() === 'POST',
  )
  await again.goto('/')
  expect((await sent).postData()).toContain('"result_value":"0.9"')
  await openGroup(again)
  await expect(again.getByText('12 / 12')).toBeVisible()
  // From an order that is done, the way leads to the next one.
  await again.getByRole('button', { name: '整组提交(1/4)' }).tap({ force: true })
  await expect(again.getByText('「外观与焊缝」')).toBeVisible()
  await expect(again.getByText('2 / 4')).toBeVisible()
  await writeRemark(again, '外观与焊缝', '远处可见漏油')

  await markParts(again, '主轴', '刀库', '液压系统')
  await submitGroup(again)
  await expect(again.getByRole('status').getByText('点检已完成')).toBeVisible()
  await expect(item(again, '电机温度').locator('input')).toBeDisabled()

  const { work_order_id, items } = await submitted(server)
  expect(items.find((one: { title: string }) => one.title === '制动间隙').result_value).toBe('0.9')
  // What was seen of a part that nobody got to.
  const spindle = await submitted(server, '主轴')
  expect(spindle.items.map((one: { remark?: string }) => one.remark)).toContain('远处可见漏油')
  // One photo and one signature, each once.
  expect(await server.read(`work-orders/${work_order_id}/attachments`)).toHaveLength(2)
})

test('two phones and two tabs inspect one group, and no answer is lost or made up', async ({
  page,
  context,
  otherPhone: other,
  server,
}) => {
  // Phones look only now and then for what others have sent.
  test.slow()
  const tab = await context.newPage()
  await signIn(page)
  await signIn(other, 'tech')
  await tab.goto('/')
  const all = [page, tab, other]
  for (const each of all) await openGroup(each)
  // The lists of the group are there before the network goes.
  await Promise.all(all.map((each) => each.waitForLoadState('networkidle')))
  await context.setOffline(true)
  await other.context().setOffline(true)

  const answers = [
    ['电机温度', '60'],
    ['制动间隙', '0.9'],
    ['绝缘电阻', '1.5'],
  ] as const
  await item(other, '超载保护').getByRole('radio', { name: '需修复' }).tap()
  await item(other, '限位开关').getByRole('radio', { name: '异常' }).tap()
  // One judges and remarks, the other photographs and remarks.
  await item(other, '急停按钮').getByRole('radio', { name: '异常' }).tap()
  await writeRemark(other, '急停按钮', '按下后不断电')
  await item(page, '急停按钮').getByRole('button', { name: '照片' }).tap()
  await choosePhoto(page)
  await writeRemark(page, '急停按钮', '已拍照留证')
  for (const [at, [name, value]] of answers.entries()) {
    await item(all[at]!, name).locator('input').fill(value)
    // Grey when the other tab has done it for both.
    await all[at]!.getByRole('button', { name: '本机构全部正常' }).tap({ force: true })
    await untilTold(all[at]!, '录入')
  }
  await markParts(page, '刀库')
  await page.getByRole('button', { name: '批量点检' }).tap()
  await dialog(page).getByRole('button', { name: '取消不可达' }).tap()
  await expect(dialog(page).getByRole('button', { name: '标记不可达' })).toHaveCount(4)

  await Promise.all([context.setOffline(false), other.context().setOffline(false)])
  // By itself: whoever finds its answers missing on the server sends them again, and everybody looks now and then.
  for (const [name, value] of answers) {
    await expect(item(other, name).locator('input')).toHaveValue(value, { timeout: 60_000 })
  }
  // A wrong defect that somebody corrects stays corrected.
  await dialog(page).getByRole('button', { name: '关闭' }).tap()
  const limit = (phone: Page, name: string) => item(phone, '限位开关').getByRole('radio', { name })
  await expect(limit(page, '异常')).toBeChecked({ timeout: 60_000 })
  await limit(page, '正常').tap()
  await expect(limit(other, '正常')).toBeChecked({ timeout: 60_000 })
  // Back in the cellar, one finds a defect, and the other submits without it.
  await tab.close()
  await context.setOffline(true)
  await item(page, '运行声音').getByRole('radio', { name: '异常' }).tap()
  await writeRemark(page, '运行声音', '轴承异响')
  await item(page, '运行声音').getByRole('button', { name: '照片' }).tap()
  await choosePhoto(page)
  await item(other, '现场照片').getByRole('button', { name: '拍照' }).tap()
  await choosePhoto(other)
  await sign(other)
  await markParts(other, '主轴', '刀库', '液压系统')
  await submitGroup(other)
  const { work_order_id, items } = await submitted(server)
  const found = Object.fromEntries(items.map((one: Record<string, unknown>) => [one.title, one.result_value]))
  const judged = { 超载保护: '需修复', 急停按钮: '异常', 限位开关: '正常', 运行声音: '正常' }
  expect(found).toMatchObject({ ...Object.fromEntries(answers), ...judged })
  const { remark, photos } = items.find((one: { title: string }) => one.title === '急停按钮')
  expect(remark.split('\n').toSorted()).toEqual(['已拍照留证', '按下后不断电'])
  expect(photos).toHaveLength(1)

  await context.setOffline(false)
  await untilTold(page, '未能送达')
  await page.goto('/')
  await page.getByRole('navigation').getByText('我的').tap()
  await page.getByRole('button', { name: /离线数据/ }).tap()
  await expect(page.getByText('运行声音：异常 · 轴承异响 · 1 张照片')).toBeVisible()
  await page.getByRole('button', { name: '补充到工单' }).tap()
  await untilTold(page, '已补充到工单')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  const [note] = await server.read(`work-orders/${work_order_id}/comments`)
  expect(note.content).toMatch(/^运行声音：异常 · 轴承异响 · 1 张照片 · \d{4}-\d\d-\d\d \d\d:\d\d$/)
  // Beside two photos and the signature that were submitted.
  const files: { filename: string }[] = await server.read(`work-orders/${work_order_id}/attachments`)
  expect(new Set(files.map(({ filename }) => filename)).size).toBe(4)
})
