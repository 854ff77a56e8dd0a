/*
 * Tests the component tree by itself and the menu of the mounted popup, with two server calls
 * replaced by mocks. The tree is driven through a ref that holds the shown id, and the number of
 * requests tells what was kept and what was read again. Each test waits for replies before it
 * looks, since loading starts in a watcher. Texts are compared in English, so the locale is set
 * before the first test.
 */
import { mount } from '@vue/test-utils'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import * as store from '@/platform/storage/store'
import { setLocale } from '@/utils/i18n'
import { useComponentTree } from './component-tree'
import EquipmentDetailPopup from './EquipmentDetailPopup.vue'

/**
 * `vi.mock` is moved above the imports, so the mocks its factory uses must be hoisted too.
 */
const api = vi.hoisted(() => ({ getEquipments: vi.fn(), getCustomFieldOptions: vi.fn() }))
vi.mock('vant/es/pull-refresh/style/index', () => ({}))
// The rest of the module stays real; only the two mocks replace their namesakes.
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), ...api }))

beforeAll(async () => void (await setLocale('en')))
beforeEach(() => {
  // The reset also clears the call count, which the first test checks as a total. Any id gets the
  // same child B.
  api.getEquipments.mockReset().mockResolvedValue({ rows: [{ equipment_id: 'B', has_children: true }] })
  api.getCustomFieldOptions.mockResolvedValue([])
})
/**
 * A timer runs after the promise callbacks already waiting, so watchers and mocked replies are
 * through by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

test('the tree stands as it was left until the popup closes', async () => {
  const shown = ref<string>()
  const tree = useComponentTree(() => shown.value)
  const show = (id?: string) => {
    shown.value = id
    return settled()
  }
  await show('A')
  expect(tree.branch('A')!.children).toEqual([
    { equipment_id: 'B', has_children: true, __is_structure_child: true, __parent_equipment_id: 'A' },
  ])
  tree.setOpen(true)
  tree.toggle('B')
  await show('B')
  // Each shown equipment has its own view: B starts folded although A was left open.
  expect(tree.isOpen.value).toBe(false)
  await show('A')
  expect([tree.isOpen.value, tree.isUnfolded('B')]).toEqual([true, true])
  // One request for A, one for B when it was unfolded. Opening A and showing either again finds
  // the loaded branch.
  expect(api.getEquipments).toHaveBeenCalledTimes(2)
  // No id means a closed popup: the views are forgotten, the loaded branches stay.
  await show()
  await show('A')
  expect([tree.isOpen.value, tree.isUnfolded('B')]).toEqual([false, false])

  // The tree compares the version only when the shown id changes. Showing B then clears the
  // branches and asks for B alone, the third request.
  store.set('kalvio_equipment_refresh_version', 7)
  await show('B')
  expect(api.getEquipments).toHaveBeenCalledTimes(3)
})

test('components that could not be loaded are asked for again', async () => {
  // Only the first request fails; the next one gets the reply set before each test.
  api.getEquipments.mockRejectedValueOnce(new Error('offline'))
  const tree = useComponentTree(() => 'A')
  await settled()
  expect(tree.branch('A')!.state).toBe('failed')
  // Opening loads again because a failed branch, unlike a loading or loaded one, is replaced.
  tree.setOpen(true)
  await settled()
  expect(tree.branch('A')!.children).toHaveLength(1)
})

test('the menu offers what the record allows, and closes with another record only', async () => {
  const crane = {
    equipment_id: 'A',
    structure_template_id: 'T',
    gps_latitude: 31,
    gps_longitude: 121,
  }
  const popup = mount(EquipmentDetailPopup, {
    props: { visible: true, equipment: crane, showGenerateComponentsButton: true, showDeleteButton: true },
    attachTo: document.body,
  })
  const entries = () =>
    [...document.querySelectorAll('[role=menuitem]')].map((one) => one.textContent!.trim())
  const openMenu = async () => {
    document.querySelector<HTMLElement>('[aria-haspopup=menu]')!.click()
    await nextTick()
  }
  await openMenu()
  const all = ['Fill by Template', 'Equipment QR Code', 'Navigate', 'Delete']
  expect(entries()).toEqual(all)
  // A fresh object with the same id is the same equipment, so the open menu stays.
  await popup.setProps({ equipment: { ...crane, model: 'X' } })
  expect(entries()).toEqual(all)

  // The new id closes the menu. Reopened, it lacks the template entry and navigation for a
  // component at latitude 0.
  await popup.setProps({ equipment: { ...crane, equipment_id: 'B', is_component: true, gps_latitude: 0 } })
  expect(entries()).toEqual([])
  await openMenu()
  expect(entries()).toEqual(['Equipment QR Code', 'Delete'])

  // The tab is already selected, yet a click on it is still reported.
  document.querySelector<HTMLElement>('[role=tab][aria-selected=true]')!.click()
  expect(popup.emitted('switch-history-tab')).toEqual([['maintenance']])
  await popup.setProps({ equipment: null, showDeleteButton: false })
  expect(document.querySelector('[aria-haspopup=menu]')).toBeNull()
  expect(document.querySelector('h2')!.textContent).toBe('Equipment Details')
  popup.unmount()
})
