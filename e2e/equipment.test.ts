/*
 * Scans a label on the home screen and follows what the popup of the equipment leads to: the
 * favourite mark, a component, a fault report and a past inspection. Each detour is closed again
 * before the next begins, because all of them start from the same popup.
 */
import { expect, signIn, test } from './session'

test('a scanned label opens the equipment, its components and its history', async ({ page }) => {
  await signIn(page)
  // Its history shows, though the server has nothing to sum up.
  await page.route('**/history-summary', (route) => route.fulfill({ json: null }), { times: 1 })
  await page.getByRole('button', { name: '扫码' }).tap()
  const popup = page.getByRole('dialog', { name: /QD-01 桥式起重机/ })
  const inspection = popup.getByRole('button', { name: /班前巡检/ }).first()
  await expect(inspection).toBeVisible()
  const star = popup.getByRole('button', { name: /收藏/ })
  // The star may be set or not when the test begins. Comparing its name with the former one proves
  // the change in either case.
  const before = (await star.getAttribute('aria-label')) ?? ''
  await star.tap()
  await expect(star).not.toHaveAccessibleName(before)

  await popup.getByRole('button', { name: /子件清单/ }).tap()
  await popup.getByRole('button', { name: /^QD-01 起升机构/ }).tap()
  const component = page.getByRole('dialog', { name: /起升机构/ })
  await expect(component.getByText('EQ-0002')).toBeVisible()
  // Going back from the component must lead to the crane it was opened from, not out of the popups
  // altogether.
  await component.getByRole('button', { name: '返回' }).tap()
  await expect(popup).toBeVisible()

  // Reported from the equipment, a fault already knows which one it is.
  await popup.getByRole('button', { name: '报修' }).tap()
  await expect(page.getByRole('dialog', { name: '快速报修' }).getByText('EQ-0001')).toBeVisible()
  await page.getByRole('dialog', { name: '快速报修' }).getByRole('button', { name: '关闭' }).tap()

  // The entry is looked up again here, so the history must have outlasted the detours.
  await inspection.tap()
  await expect(page.getByRole('dialog', { name: '工单详情' })).toBeVisible()
})
