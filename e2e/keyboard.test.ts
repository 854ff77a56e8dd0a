import { expect, signIn, test, type Locator, type Page } from './session'

/** As Safari does: the keyboard lies over the page, and what is left of it moves up. */
const see = (page: Page, part: { height: number; offsetTop?: number; scale?: number }) =>
  page.evaluate((values) => {
    for (const [name, value] of Object.entries(values))
      Object.defineProperty(visualViewport, name, { value, configurable: true })
    visualViewport!.dispatchEvent(new Event('resize'))
  }, part)
const bottomOf = async (element: Locator) => {
  const { y, height } = (await element.boundingBox())!
  return y + height
}

test('an iPhone lays its keyboard over nothing that is needed', async ({ page }) => {
  await signIn(page)
  await page.getByRole('button', { name: '设备', exact: true }).tap()
  await page.getByRole('button', { name: '新增设备' }).tap()
  const form = page.locator('[data-screen=equipment-create]')
  const save = form.getByRole('button', { name: '保存设备' })
  await form.getByLabel('备注').tap()
  await see(page, { height: 500, offsetTop: 60 })
  await expect.poll(() => bottomOf(save)).toBeLessThan(560)
  expect(await bottomOf(form.getByLabel('备注'))).toBeLessThan((await save.boundingBox())!.y)

  // On its side it leaves no room for more than the field.
  await see(page, { height: 200 })
  await expect(save).toBeHidden()
  await see(page, { height: 500 })
  await expect(save).toBeVisible()

  await form.getByRole('combobox').tap()
  await expect.poll(() => bottomOf(form.getByRole('listbox'))).toBeLessThan((await save.boundingBox())!.y)
  await form.getByRole('option').first().tap()

  // Who zooms in has no keyboard.
  await see(page, { height: 422, offsetTop: 200, scale: 2 })
  await expect.poll(() => bottomOf(save)).toBeGreaterThan(800)

  await page.goBack()
  await see(page, { height: 300, offsetTop: 0, scale: 1 })
  await expect.poll(() => bottomOf(page.getByRole('dialog'))).toBeLessThan(300)
})
