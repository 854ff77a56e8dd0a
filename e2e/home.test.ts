import { expect, test } from '@playwright/test'
import { signIn } from './session'

const drawer = (page: import('@playwright/test').Page) => page.getByRole('dialog').last()

test('an inspection is started from home and shows as in progress', async ({ page }) => {
  await signIn(page)
  const card = page.locator('.pending .card', { hasText: '立式加工中心 月度点检' }).first()
  await card.tap()
  await drawer(page).getByRole('button', { name: '点检' }).tap()
  await expect(page.getByRole('heading', { name: '工单详情' })).toBeVisible()
  await page.goBack()
  await page.getByRole('button', { name: '刷新', exact: true }).tap()
  await expect(card.getByText('进行中')).toBeVisible()
})

test('a group opens with its orders, and its inspection with all of them', async ({ page }) => {
  await signIn(page)
  await page.locator('.pending .card', { hasText: '刀库 月度点检' }).tap()
  await expect(drawer(page).getByRole('heading', { name: '设备清单' })).toBeVisible()
  await drawer(page).getByRole('button', { name: 'SOP' }).tap()
  await expect(drawer(page).getByText('上锁挂牌作业规程').first()).toBeVisible()
  await drawer(page).getByRole('button', { name: '关闭' }).tap()
  await drawer(page).getByRole('button', { name: '点检' }).tap()
  await expect(page.getByRole('heading', { name: '批量点检' })).toBeVisible()
})

test('a fault is reported with a photo', async ({ page }) => {
  await signIn(page)
  await page.getByRole('button', { name: '报修' }).tap()
  await drawer(page).getByRole('button', { name: '点击选择故障设备' }).tap()
  await page.getByPlaceholder(/搜索/).last().fill('QD-01')
  await page
    .getByRole('button', { name: /EQ-0001 / })
    .first()
    .tap()
  await page.getByLabel('故障简述').fill('吊钩晃动')
  await page.getByRole('button', { name: '添加照片' }).tap()
  const picking = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: /从相册选择/ }).tap()
  await (await picking).setFiles('public/icon-192.png')
  await expect(page.getByRole('button', { name: '添加照片 1' })).toBeVisible()
  await page.getByRole('button', { name: '提交报修' }).tap()
  await expect(page.getByRole('dialog')).toHaveCount(0)
})
