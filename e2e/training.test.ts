/*
 * Leads one course from its first lesson through the exam to its completed state. A completed
 * lesson opens the next by itself, so the steps depend on their order, and `isShown` tells that
 * the last one was accepted. Twice a reply is lost, and the same button is tapped again to go on.
 */
import { expect } from '@playwright/test'
import { signIn, test, untilTold } from './session'

test('a course leads from its first lesson to the passed exam, though replies get lost', async ({
  page,
  server,
}) => {
  await signIn(page)
  await page.getByRole('button', { name: '更多' }).tap()
  await page.getByRole('button', { name: '我的学习' }).tap()
  const course = page.locator('section', { has: page.getByRole('heading', { name: '有限空间作业' }) })
  const complete = page.getByRole('button', { name: '完成本课时' })
  const isShown = (lesson: string) =>
    expect(page.getByRole('heading', { name: lesson, level: 2 })).toBeVisible()

  // A tap waits until the button isn't grey any more.
  const openedAt = Date.now()
  await course.getByRole('button', { name: '学习', exact: true }).tap()
  await isShown('进入之前')
  // It may still slide in.
  await complete.dispatchEvent('click')
  // The event goes to the button without Playwright's wait for an enabled one, so the lesson's
  // refusal itself is seen.
  await untilTold(page, '尚未达成完成条件：还需停留')
  await page.getByText('培训网站').scrollIntoViewIfNeeded()
  await expect(page.getByText('100/90%')).toBeVisible()
  // `6/5s` and `12/5s` fit, `5/5s` doesn't. The lower bound of 6 further down rests on this.
  await expect(page.getByText(/([6-9]|\d\d)\/5s/)).toBeVisible()
  await server.fail('view-logs', { lost: true })
  await complete.tap()
  await untilTold(page, '暂时无法提交')
  await complete.tap()
  await isShown('吊运示范')
  const [studied] = (await server.read('training/my/courses/CO-001/progress')).items
  expect(studied.dwell_seconds).toBeGreaterThanOrEqual(6)
  // Time that was reported twice must not count twice: 6 + 6 seconds within 9 would break this
  // bound.
  expect(studied.dwell_seconds).toBeLessThanOrEqual((Date.now() - openedAt) / 1000)

  await page.locator('video').evaluate((video: HTMLVideoElement) => void (video.currentTime = 11))
  await expect(page.getByText('92/80%')).toBeVisible()
  await complete.tap()
  await isShown('制动器间隙')
  await complete.tap()

  await isShown('上锁挂牌规程')
  await page.getByRole('button', { name: '打开资料' }).tap()
  await expect(page.locator('[data-screen=pdf-preview]')).toBeVisible()
  await page.goBack()
  await complete.tap()
  await isShown('法规原文')
  await complete.tap()
  await page.goBack()

  // The lessons alone don't complete the course; the exam is still open.
  await expect(course.getByText('进行中')).toBeVisible()
  await course.getByRole('button', { name: '考试' }).tap()
  await page.getByRole('radio', { name: 'B. 19.5%' }).tap()
  for (const answer of ['锁定能源', '强制通风', '检测气体']) {
    await page.getByRole('checkbox', { name: answer }).tap()
  }
  await page.goBack()
  await page.getByRole('button', { name: '继续填写' }).tap()
  await server.fail('submit', { lost: true })
  await page.getByRole('button', { name: '提交答卷' }).tap()
  await untilTold(page, '试卷可能已经提交')
  await page.getByRole('button', { name: '提交答卷' }).tap()
  // 67 is enough to pass, as the course's state shows next.
  await expect(page.getByText('成绩：67 / 100')).toBeVisible()
  await page.goBack()
  await expect(course.getByText('已完成')).toBeVisible()
})
