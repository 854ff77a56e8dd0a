import { expect, test } from '@playwright/test'
import { signIn } from './session'

test('a meter is read from a photo, and a value is spoken', async ({ page }) => {
  await signIn(page)
  await page.getByRole('navigation').getByText('任务').tap()
  const order = page.locator('[data-screen=workorders] .card', { hasText: 'QD-01 桥式起重机 月度点检' })
  await order.first().tap()
  const start = page.getByRole('button', { name: /^(开始|继续)点检$/ })
  await start.waitFor()
  await page.waitForTimeout(400)
  await start.tap()

  const item = page.locator('.item', { hasText: '电机温度' })
  await item.getByRole('button', { name: '拍照识别' }).tap()
  const picking = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '相册' }).tap()
  await (await picking).setFiles('public/icon-192.png')
  await page.getByRole('button', { name: '使用结果' }).tap()
  const value = item.getByRole('textbox').first()
  await expect(value).toHaveValue(/^-?[\d.]+$/)

  await value.fill('')
  await item.getByRole('button', { name: '语音输入' }).tap()
  const hold = page.getByRole('button', { name: '按住说话' })
  await hold.hover()
  await page.mouse.down()
  await page.waitForTimeout(900)
  await page.mouse.up()
  await expect(value).toHaveValue(/^-?[\d.]+$/)
  await expect(page.getByRole('dialog')).toHaveCount(0)
})
