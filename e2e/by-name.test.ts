/*
 * Leads through the main tasks of the app by keyboard, finding controls by role and accessible
 * name. keysOf supplies the three moves: reach tabs to a control, and press and type build on it.
 * Focus carries over from step to step, so the order of the keys is part of what is tested. The
 * mouse comes in only for drawing a signature.
 */
import { expect, signIn, test, untilTold, type Locator, type Page } from './session'

type Role = Parameters<Page['getByRole']>[0]

/** A phone without a finger on it: the Tab key alone leads to each control, and its name tells which one it is. */
function keysOf(page: Page) {
  // Compared inside the page, where the element that has the focus is known.
  const at = (control: Locator) => control.evaluate((element) => element === document.activeElement)
  // Takes the first visible match and waits until it is enabled, as a disabled control would never
  // get the focus. Returns the locator for further checks.
  async function reach(role: Role, name: string | RegExp, within: Page | Locator = page) {
    const control = within.getByRole(role, { name }).filter({ visible: true }).first()
    await expect(control).toBeEnabled()
    // The focus is checked before each Tab, so a control that already has it needs none.
    for (let steps = 0; !(await at(control)); steps += 1) {
      // Ends the walk after 200 Tabs; otherwise an unreachable control would keep the loop going
      // until the test times out. The message names the control.
      expect(steps, `${role} ${name}`).toBeLessThan(200)
      await page.keyboard.press('Tab')
    }
    return control
  }
  return {
    reach,
    // Leaving out within passes undefined on, and reach then searches the whole page.
    async press(role: Role, name: string | RegExp, within?: Locator) {
      await reach(role, name, within)
      await page.keyboard.press('Enter')
    },
    async type(name: string | RegExp, text: string, role: Role = 'textbox') {
      await reach(role, name)
      await page.keyboard.type(text)
    },
  }
}

test('a fault is reported and an inspection submitted', async ({ page }) => {
  const { reach, press, type } = keysOf(page)
  await page.goto('/')
  await type('用户名', 'demo')
  await type('密码', 'demo')
  // Reached but not pressed: the company is already set, and its button must tell so by name.
  await reach('button', /^账套 华东/)
  await press('button', '登录')

  await press('button', '报修')
  await press('button', '点击选择故障设备')
  await type(/搜索/, 'QD-01', 'searchbox')
  await press('button', /EQ-0001 /)
  await reach('button', /^故障设备 .*QD-01/)
  await type('故障简述', '吊钩晃动')
  await reach('radio', '中')
  // Arrow keys move the choice within a radio group, here one step from 中 to 高.
  await page.keyboard.press('ArrowRight')
  await expect(page.getByRole('radio', { name: '高' })).toBeChecked()
  await reach('button', '提交报修')
  // What the sheet covers is out of reach.
  await page.keyboard.press('Tab')
  await expect(page.locator('[data-screen] :focus')).toHaveCount(0)
  // The Tab above has taken the focus off this button, so press walks round to it again.
  await press('button', '提交报修')
  await expect(page.getByRole('dialog')).toHaveCount(0)

  const card = page.getByRole('button', { name: /月度点检$/ }).first()
  await press('button', /月度点检$/)
  await press('button', '点检', page.getByRole('dialog'))
  // A CSS selector also counts dialogs hidden from assistive technology, which getByRole would
  // pass over. The sheet must be gone, not just hidden.
  await expect(page.locator('[role=dialog]')).toHaveCount(0)
  // The sheet that led there is gone: back from it, the keys go on at the card.
  await press('button', '返回')
  await expect(card).toBeFocused()
  // Sent without a Tab before it, so it works only because the focus has returned to the card.
  await page.keyboard.press('Enter')
  await press('button', '点检', page.getByRole('dialog'))
  await press('button', '继续点检')
  await press('button', /全部正常/)
  await type(/电机温度/, '60')
  await type(/制动间隙/, '0.9')
  await type(/绝缘电阻/, '2')
  await press('button', '点击签名')
  // A signature is drawn.
  await page.locator('canvas').hover({ position: { x: 60, y: 80 } })
  await page.mouse.down()
  // Moving in six steps gives the canvas points in between, not just the two ends.
  await page.mouse.move(160, 400, { steps: 6 })
  await page.mouse.up()
  await press('button', '确认', page.getByRole('dialog'))
  await press('button', '提交')
  await press('button', '确认', page.getByRole('dialog'))
  await untilTold(page, '点检已提交')
})

test('a part is booked and an order closed', async ({ page }) => {
  const { reach, press } = keysOf(page)
  await signIn(page)
  await press('button', '任务', page.getByRole('navigation'))
  // What is chosen shows in a high contrast, too.
  await page.emulateMedia({ forcedColors: 'active' })
  // Reads the text colour as the browser computes it under forced colours, where a page's own
  // colours are largely replaced.
  const colour = (selected: boolean) =>
    page
      .getByRole('tab', { selected })
      .first()
      .evaluate((tab) => getComputedStyle(tab).color)
  expect(await colour(true)).not.toBe(await colour(false))
  await press('button', /年度检验准备/)
  await press('button', '添加用料记录')
  await press('button', /^备件 /)
  await press('option', /轴承/)
  await reach('button', /^备件 .*轴承/)
  await press('button', /^库位 /)
  // Any option with a name will do; the first visible one is taken.
  await press('option', /./)
  const adjust = await reach('switch', /允许调整库存/)
  // Animations are switched off so that two pictures differ by the state of the switch and not by
  // a transition.
  const look = () => adjust.screenshot({ animations: 'disabled' })
  // Taken after the switch was reached, so the focus mark is in both pictures and cannot make the
  // difference.
  const off = await look()
  await page.keyboard.press('Space')
  await expect(adjust).toBeChecked()
  expect(off.equals(await look())).toBe(false)
  await press('button', '确认添加')
  await expect(page.getByRole('heading', { name: '用料记录 (1)' })).toBeVisible()

  await press('button', '关闭工单')
  await press('radio', '处理完成')
  await press('button', '确认', page.getByRole('dialog'))
  await untilTold(page, '工单已关闭')
})

test('a request is approved, an equipment found and a notice read', async ({ page }) => {
  const { press, type } = keysOf(page)
  await signIn(page)
  await press('button', '设备')
  await type(/搜索/, 'QD-02', 'searchbox')
  await press('button', 'QD-02 桥式起重机')
  await expect(page.getByRole('dialog', { name: /QD-02/ })).toBeVisible()
  await page.keyboard.press('Escape')
  await press('button', '返回')

  await press('button', '通知中心')
  // The name begins with 未读, so the unread state must be told in words and not by looks alone.
  await press('button', /^未读 .*制动器异响/)
  await expect(page.getByRole('button', { name: /^您被分配了新工单.*制动器异响/ })).toBeVisible()
  await page.keyboard.press('Escape')
  await press('button', '返回')

  await press('button', '审批', page.getByRole('navigation'))
  await press('button', '深沟球轴承 6308 大修备件')
  await press('button', '通过')
  await press('button', '确认通过')
  await expect(page.getByText('审批操作已完成')).toBeVisible()
  await press('button', '返回')
  // Its card has gone.
  await expect(page.getByRole('heading', { name: '审批中心' })).toBeFocused()
})
