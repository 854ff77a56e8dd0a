/*
 * Fills one measured value of an inspection in two ways, from a photo and by voice. Both must end
 * as a plain number in the same field, whichever number it is.
 */
import { choosePhoto, expect, signIn, test } from './session'

test('a meter is read from a photo, and a value is spoken', async ({ page }) => {
  await signIn(page)
  await page.getByRole('navigation').getByText('任务').tap()
  const order = page.locator('[data-screen=workorders] .card', { hasText: 'QD-01 桥式起重机 月度点检' })
  await order.first().tap()
  // The label depends on whether the inspection was already begun.
  await page.getByRole('button', { name: /^(开始|继续)点检$/ }).tap()

  const item = page.locator('.item', { hasText: '电机温度' })
  await item.getByRole('button', { name: '拍照识别' }).tap()
  await choosePhoto(page)
  await page.getByRole('button', { name: '使用结果' }).tap()
  const value = item.getByRole('textbox').first()
  await expect(value).toHaveValue(/^-?[\d.]+$/)

  // Emptied first, or the number from the photo would pass for the spoken one.
  await value.fill('')
  await item.getByRole('button', { name: '语音输入' }).tap()
  const hold = page.getByRole('button', { name: '按住说话' })
  // On a busy machine the microphone may hear nothing of it.
  await expect(async () => {
    await hold.hover()
    await page.mouse.down()
    await page.waitForTimeout(1000)
    await page.mouse.up()
    await expect(value).toHaveValue(/^-?[\d.]+$/, { timeout: 5000 })
  }).toPass()
  await expect(page.getByRole('dialog')).toHaveCount(0)
})
