/*
 * Finds equipment on the map and on a floor plan, and creates the missing components of a crane.
 * `openEquipment` signs in and hands back the equipment screen, from which both tests go on.
 * Requests are made to fail just before the step that needs them, so each view first shows an
 * alert and has to recover through its refresh button. The second test then fills in as many rows
 * as the screen offers and expects that same number in the final message.
 */
import { expect, signIn, test, type Locator, type Page, untilTold } from './session'

async function openEquipment(page: Page) {
  await signIn(page)
  await page.locator('[data-screen=index]').getByRole('button', { name: '设备', exact: true }).tap()
  return page.locator('[data-screen=equipment]')
}

test('equipment is found on the map and on a floor plan', async ({ page, server }) => {
  const screen = await openEquipment(page)
  await server.fail('gis/equipments/map')
  await screen.getByRole('tab', { name: '地图' }).tap()
  await screen.getByRole('alert').getByRole('button', { name: '刷新' }).tap()
  // "QD-0" is only the beginning of a number, so the crane meant is picked from the list of
  // matches.
  await screen.getByPlaceholder(/搜索设备/).fill('QD-0')
  await screen.getByRole('listitem').getByRole('button', { name: /QD-03/ }).tap()
  await expect(screen.getByRole('button', { name: '查看详情' })).toBeVisible()
  await screen.getByRole('button', { name: 'QD-03 桥式起重机' }).tap()
  const popup = page.getByRole('dialog', { name: /QD-03/ })
  await popup.getByRole('button', { name: '关闭' }).tap()
  // Closing the popup has to end the selection on the map too, and with it the button for the
  // details.
  await expect(screen.getByRole('button', { name: '查看详情' })).toBeHidden()

  await screen.getByRole('tab', { name: '平面图' }).tap()
  await server.fail('/media/floor-plans')
  await screen.getByRole('button', { name: '选择位置' }).tap()
  await page.getByRole('dialog').getByRole('searchbox').fill('西跨')
  await page.getByRole('dialog').getByText(/^西跨/).tap()
  await screen.getByRole('alert').getByRole('button', { name: '刷新' }).tap()
  // Marks on the plan are named with a number, a full stop and the equipment, for example "3.
  // QD-03". The number may be any.
  await screen.getByRole('button', { name: /^\d+\. QD-03/ }).tap()
  // `popup` is found by its name, so the same locator serves for the map and the plan.
  await expect(popup).toBeVisible()
})

test('missing components are made, and one that is in use stays', async ({ page, server }) => {
  const screen = await openEquipment(page)
  await screen.getByPlaceholder(/搜索设备/).fill('QD-02')
  await screen.getByRole('button', { name: 'QD-02 桥式起重机' }).tap()
  const popup = page.getByRole('dialog', { name: /QD-02/ })
  await popup.getByRole('button', { name: '更多' }).tap()
  await server.fail('/leaves')
  await page.getByRole('menuitem', { name: /补齐/ }).tap()

  const components = page.locator('[data-screen=equipment-generate]')
  await components.getByRole('alert').getByRole('button', { name: '刷新' }).tap()
  await components.getByRole('button', { name: /^删除/ }).first().tap()
  await page.getByRole('dialog').getByRole('button', { name: '确认' }).tap()
  // This component is tied to a work order, so the deletion is refused with that reason.
  await expect(page.getByRole('dialog', { name: '无法删除' })).toContainText('工单')
  await page.getByRole('button', { name: '知道了' }).tap()

  const types = components.getByRole('button', { name: /^类型/ })
  // Counted once, before anything is chosen. The count limits the loop and is expected in the
  // message: with 4 rows, 4 components created and 0 skipped.
  const amount = await types.count()
  const chooseFirst = async (field: Locator) => {
    await field.tap()
    await components.getByRole('option').first().tap()
  }
  for (let index = 0; index < amount; index++) {
    await chooseFirst(types.nth(index))
    // Type and model are paired by position, which holds as long as each row has one button of
    // either kind.
    const model = components.getByRole('button', { name: /^型号/ }).nth(index)
    // `textContent` reads once and doesn't wait for the model to be ready, so this has to come
    // first.
    await expect(model).toBeEnabled()
    // Only a model that still asks for a choice gets one; a row that is already filled in is left
    // as it is.
    if (/请选择/.test((await model.textContent()) ?? '')) await chooseFirst(model)
  }
  await components.getByRole('button', { name: '确认创建' }).tap()
  await untilTold(page, `成功生成 ${amount} 个子件，跳过 0 个`)
  await expect(page.getByRole('dialog', { name: /QD-02/ })).toBeVisible()
})
