/*
 * Fills in the forms for new and existing equipment and checks what reaches the server. The first
 * test adds a crane while the photo request and the reply to the save are made to fail, and counts
 * the requests that create it. The second one changes a lift with the app set to English, then
 * opens it again to see what was kept. In both, the last word comes from `server.read` and not
 * from the screen.
 */
import { choosePhoto, expect, signIn, test, type Page } from './session'

const openList = async (page: Page) => {
  await page.getByRole('button', { name: '设备', exact: true }).tap()
  await page.locator('[data-screen=equipment]').waitFor()
}

test('a new crane is added once, although the reply got lost, with its code, photo and own fields', async ({
  page,
  server,
}) => {
  // The time in the code keeps it apart from those of earlier runs, since a code that exists
  // already is refused by the form.
  const code = `QD-${Date.now()}`
  await signIn(page)
  await openList(page)
  await page.getByRole('button', { name: '新增设备' }).tap()
  const form = page.locator('[data-screen=equipment-create]')
  const save = form.getByRole('button', { name: '保存设备' })
  // A field's button is named after the field, a space and its present choice, as in "品牌类型 华工起重".
  // The pattern therefore fixes only the beginning and finds the button whatever is chosen.
  const choose = async (field: string, option: string) => {
    await form.getByRole('button', { name: new RegExp(`^${field} `) }).tap()
    await form.getByRole('option', { name: option, exact: true }).tap()
  }

  await form.getByLabel('设备名称').fill('七号 行车 ')
  // The camera sees the label of a crane that is there already.
  await form.getByRole('button', { name: '扫码' }).tap()
  await expect(form.getByRole('alert')).toHaveText('该编码已存在')
  await form.getByLabel('设备编码').fill(code)
  await form.getByRole('button', { name: '查重' }).tap()
  await expect(form.getByText('该编码可用')).toBeVisible()
  await choose('装备分类', '单梁')
  await expect(form.getByText('桥式起重机标准机构')).toBeVisible()
  // Both required fields are named while they are empty. The steps below fill them, so that from
  // then on only the track length can hold the save back.
  await expect(form.getByText('请填写必填扩展属性：责任人、品牌类型')).toBeVisible()
  await choose('品牌类型', '华工起重')
  await expect(form.getByRole('button', { name: '品牌类型 华工起重' })).toBeVisible()
  await form.getByLabel('责任人').fill('张强')
  // "80 米" is not a plain number, so saving stays disabled. The bare "80" entered further down is
  // accepted, and the popup shows it as "80m".
  await form.getByLabel('轨道长度 (m)').fill('80 米')
  await expect(save).toBeDisabled()
  // The keyboard takes half of the window: what is wrong with the number stays in sight.
  const { width, height } = page.viewportSize()!
  await page.setViewportSize({ width, height: height / 2 })
  await expect(form.getByRole('alert')).toBeInViewport({ ratio: 1 })
  await page.setViewportSize({ width, height })
  // So does a field with a list of what may be typed.
  const maker = form.getByRole('combobox')
  await maker.tap()
  await page.setViewportSize({ width, height: height / 2 })
  await expect(form.getByRole('option').first()).toBeInViewport()
  await expect(maker).toBeInViewport({ ratio: 1 })
  await page.setViewportSize({ width, height })
  await form.getByLabel('轨道长度 (m)').fill('80')
  // The failure is arranged before a photo is chosen, so that an upload can't get ahead of it.
  await server.fail('/equipment-image')
  await form.getByRole('button', { name: '添加' }).tap()
  await choosePhoto(page)
  await form.getByRole('button', { name: /^添加: / }).waitFor()

  // A stray step back doesn't throw it away.
  await page.goBack()
  await page.getByRole('button', { name: '继续填写' }).tap()

  // Counting starts just before the save. Only a POST whose address ends in the collection's own
  // path counts, which leaves out requests to longer paths such as the one for the image.
  let posts = 0
  page.on('request', (request) => {
    if (request.method() === 'POST' && request.url().endsWith('/api/v1/equipment')) posts += 1
  })
  await server.fail('/api/v1/equipment', { method: 'POST', lost: true })
  await save.tap()
  await page.getByRole('button', { name: '稍后' }).tap()
  const popup = page.getByRole('dialog', { name: '七号 行车' })
  await expect(popup.getByText(code)).toBeVisible()
  await expect(popup.getByText('80m')).toBeVisible()
  await expect(form).toHaveCount(0)
  // The reply to this single request was lost, yet the popup has opened with the right code. A
  // save that was simply sent again would make it 2.
  expect(posts).toBe(1)
  // No save leaves a photo behind.
  expect((await server.read(`equipment/${code}`)).image_url).toContain('/media/')
})

test('what is changed in English leaves the Chinese name, and what is emptied stays empty', async ({
  page,
  server,
}) => {
  await signIn(page)
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).tap()
  await page.getByRole('button', { name: '语言' }).tap()
  await page.getByRole('button', { name: 'English' }).tap()
  await page.getByRole('navigation').getByRole('button', { name: 'Home' }).tap()
  await page.getByRole('button', { name: 'Equipment', exact: true }).tap()
  await page.getByRole('button', { name: 'Goods lift DT-02' }).tap()

  const form = page.locator('[data-screen=equipment-edit]')
  // A function, because the popup is opened twice and the button has to be tapped in each.
  const edit = () => page.getByRole('dialog').getByRole('button', { name: 'Edit' }).tap()
  await edit()
  await form.getByRole('button', { name: 'Equipment Status' }).tap()
  await form.getByRole('option', { name: 'Reserved' }).tap()
  await form.getByLabel('Asset Number').fill('')
  // Once unticked, the box no longer matches `checked: true`, so the count below covers the
  // remaining ones: of three ticked, two are left, and two must be found after the save.
  await form.getByRole('checkbox', { checked: true }).first().tap()
  const ticked = await form.getByRole('checkbox', { checked: true }).count()
  await form.getByRole('button', { name: 'Save Changes' }).tap()
  await expect(form).toHaveCount(0)

  await page.getByRole('button', { name: 'Goods lift DT-02' }).tap()
  await edit()
  await expect(form.getByRole('button', { name: 'Equipment Status' })).toHaveText('Reserved')
  await expect(form.getByLabel('Asset Number')).toHaveValue('')
  await expect(form.getByRole('checkbox', { checked: true })).toHaveCount(ticked)
  // The screen shows English names here, so the Chinese one is read from the server, where the
  // save must not have overwritten it.
  const { items } = await server.read('equipment?keyword=DT-02&include_components=false')
  expect(items[0].name).toBe('DT-02 载货电梯')
})
