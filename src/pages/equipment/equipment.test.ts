/*
 * Checks the equipment screen and the parts it is built from: filters, route, list, places and the
 * equipment that another screen names. Server calls are replaced by mocks, whose answers each test
 * sets before it reads. Some tests run a composable alone inside an effect scope, others mount the
 * whole screen and cover and uncover it as navigation would. Store, toast and mocks are shared by
 * the tests and are put back before each one.
 */
import { flushPromises } from '@vue/test-utils'
import { effectScope, reactive, type EffectScope } from 'vue'
import { afterEach, beforeAll, beforeEach, describe, expect, it, test, vi } from 'vitest'
import * as store from '@/platform/storage/store'
import { shownToast } from '@/platform/messages/toast'
import { mountScreen } from '@/platform/test-screen'
import type { Equipment } from '@/types'
import * as api from '@/utils/api'
import { tellChanged } from '@/utils/changes'
import { ensureTexts, initLocale } from '@/utils/i18n'
import { usePlaceFilter } from './choices'
import EquipmentScreen from './equipment.vue'
import { passesFilters, readRoute, saveFilters, useFilters, type EquipmentFilters } from './filters'
import { useEquipmentList } from './list'
import { showTarget } from './target'

vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  getEquipment: vi.fn(),
  getEquipments: vi.fn(),
  getLocationTree: vi.fn(),
  // A plain function and not a mock, so the reset before each test leaves its answer alone.
  getCustomerOptions: async () => [],
  getGISEquipments: vi.fn(async () => ({})),
}))
const mocked = vi.mocked(api)

const everything: EquipmentFilters = {
  keyword: '',
  status: 'all',
  locationId: 'all',
  customerId: 'all',
  includeComponents: false,
}
/**
 * Its translations hold just English, which the screen shows as its heading even though the tests
 * run in Chinese.
 */
const crane: Equipment = {
  equipment_id: 'EQ-7',
  name: '七号吊',
  name_i18n: { en: 'Crane 7' },
  asset_number: 'ZC-0815',
  status: 'RUNNING',
  customer_id: 'C-1',
  customer_name: '港务',
}

/**
 * Composables called outside a component have nobody to stop their effects. This scope collects
 * them, and stopping it after each test keeps them from reacting in the next.
 */
let scope: EffectScope
beforeAll(async () => {
  store.set('kalvio_language', 'zh-CN')
  await initLocale()
  await ensureTexts()
})
// Reset also drops answers that were queued but not used. Filters left in the store would be
// picked up by the next useFilters.
beforeEach(() => {
  vi.resetAllMocks()
  shownToast.value = null
  store.remove('kalvio.equipmentMap.filters')
  scope = effectScope()
})
afterEach(() => scope.stop())

// The keyword ignores case and outer blanks, so " zc-08 " finds ZC-0815, but the status must match
// exactly. A customer id decides where there is one: C-2 fails although the name is the same.
// Without an id the name decides, and a record with neither fails. Keyword and customer must both
// fit.
test.each([
  [{}, crane, true],
  [{ status: 'RUNNING' }, crane, true],
  [{ status: 'RUNNING' }, { ...crane, status: 'running' }, false],
  [{ keyword: ' zc-08 ' }, crane, true],
  [{ keyword: 'crane' }, crane, true],
  [{ keyword: 'lift' }, crane, false],
  [{ keyword: '门式' }, { ...crane, type: '门式起重机', type_i18n: { en: 'Gantry' } }, true],
  [{ customerId: 'C-1' }, crane, true],
  [{ customerId: 'C-1', keyword: 'lift' }, crane, false],
  [{ customerId: 'C-1' }, { ...crane, customer_id: 'C-2' }, false],
  [{ customerId: 'C-1' }, { ...crane, customer_id: null }, true],
  [{ customerId: 'C-1' }, { equipment_id: 'EQ-8' }, false],
])('%o lets %o pass: %s', (filters, record, passes) =>
  expect(passesFilters(record as Equipment, { ...everything, ...filters }, '港务')).toBe(passes),
)

it('trusts the server with the customer as long as nobody knows the name', () =>
  expect(passesFilters({ equipment_id: 'EQ-8' }, { ...everything, customerId: 'C-1' }, '')).toBe(true))

// The view is read without regard to blanks and case, and "list" leads to the grid. Beside "list"
// the id names no target, while equipment_id does without a view. "50%25" loses its blanks but
// isn't decoded once more.
test.each([
  [
    { viewMode: ' MAP ', id: 'EQ-1' },
    { view: 'map', target: 'EQ-1' },
  ],
  [
    { viewMode: 'list', id: 'EQ-1' },
    { view: 'grid', target: '' },
  ],
  [{ equipment_id: ' 50%25 ' }, { view: 'grid', target: '50%25' }],
])('the query %o asks for %o', (query, asked) =>
  expect(readRoute(query as Parameters<typeof readRoute>[0])).toEqual(asked),
)

describe('the filters', () => {
  const chosen = { ...everything, keyword: 'lift', locationId: 'L-1', includeComponents: true }

  it('reach the next equipment screen, and only that one', () => {
    saveFilters(chosen, 'map')
    expect(useFilters()).toEqual(chosen)
    // The first call used up what was saved, so the second one starts from the defaults.
    expect(useFilters()).toEqual(everything)
  })

  it('show on the map, too, and are forgotten on the way back from the form', () => {
    mocked.getEquipments.mockResolvedValue({ rows: [], more: false })
    mocked.getLocationTree.mockResolvedValue([])
    saveFilters({ ...everything, status: 'FAULT' }, 'map')
    const { wrapper, cover, uncover, close } = mountScreen(EquipmentScreen, 'equipment', { viewMode: 'map' })
    expect(wrapper.find('.filters').text()).toContain('故障')
    // Stands for leaving to the form, which saves the filters, and coming back. The same screen
    // still has its filters, so the saved ones must go, or a later screen would take them.
    saveFilters(chosen, 'map')
    cover()
    uncover()
    expect(useFilters()).toEqual(everything)
    close()
  })

  it('are everything when what was left is damaged', () => {
    // JSON that breaks off in the middle: reading it must neither throw nor yield half a filter.
    store.set('kalvio.equipmentMap.filters', '{"keyword"')
    expect(useFilters()).toEqual(everything)
    expect(store.get('kalvio.equipmentMap.filters')).toBe('{"keyword"')
  })
})

it('reads a map that nobody looks at again when a machine has changed, not at each return', async () => {
  mocked.getEquipments.mockResolvedValue({ rows: [crane], more: false })
  mocked.getLocationTree.mockResolvedValue([])
  const { wrapper, cover, uncover, close } = mountScreen(EquipmentScreen, 'equipment', { viewMode: 'map' })
  // A clock moved by hand, so that five seconds pass between leaving and returning without a wait.
  let now = Date.now()
  vi.spyOn(Date, 'now').mockImplementation(() => now)
  // Requests that are still under way finish first and the counts are cleared after them. What is
  // returned counts the calls of this return alone: the list, then the map.
  const comeBack = async () => {
    await flushPromises()
    vi.clearAllMocks()
    cover()
    now += 5000
    uncover()
    await flushPromises()
    return [mocked.getEquipments.mock.calls.length, mocked.getGISEquipments.mock.calls.length]
  }
  // With the map in view, both are read again.
  expect(await comeBack()).toEqual([1, 1])
  // The first tab leads away from the map, after which a return reads just the list.
  await wrapper.get('[role=tab]').trigger('click')
  expect(await comeBack()).toEqual([1, 0])
  tellChanged('equipment')
  // The last return made no map request, so the one counted here comes from the change.
  await vi.waitFor(() => expect(mocked.getGISEquipments).toHaveBeenCalledOnce())
  close()
})

it('finds equipment by name and by number, each once, and goes on while either search does', async () => {
  // The keyword is a full-width 7 between blanks, and the search by name is expected to ask for a
  // plain "7".
  const list = scope.run(() => useEquipmentList({ ...everything, keyword: ' ７ ' }))!
  const page = Array.from({ length: 50 }, (_, index) => ({ equipment_id: `EQ-${index}` }))
  // The search by name finds the crane and is done; any other search gets fifty records, EQ-7
  // among them, and has more. Together that is 51 less the double one, so 50, and the list goes on
  // because one search does.
  mocked.getEquipments.mockImplementation(async ({ name } = {}) =>
    name === '7' ? { rows: [crane], more: false } : { rows: page, more: true },
  )
  await list.load()
  expect(list.rows.value.filter(({ equipment_id }) => equipment_id === 'EQ-7')).toHaveLength(1)
  expect([list.rows.value.length, list.hasMore.value]).toEqual([50, true])
})

it('finds what was listed before a search until the server answers, and says "none" only then', async () => {
  const lift = { equipment_id: 'EQ-8', name: '八号梯' }
  mocked.getLocationTree.mockResolvedValue([])
  mocked.getEquipments.mockResolvedValueOnce({ rows: [crane, lift], more: false })
  const { wrapper, close } = mountScreen(EquipmentScreen, 'equipment', {})
  const shows = () => wrapper.findAll('[role=listitem] h2').map((name) => name.text())
  await vi.waitFor(() => expect(shows()).toHaveLength(2))
  // The request may follow the typing with a delay, so this waits for a call beyond those already
  // counted before it lets the answer arrive.
  const search = async (word: string) => {
    const asked = mocked.getEquipments.mock.calls.length
    await wrapper.get('input').setValue(word)
    await vi.waitFor(() => expect(mocked.getEquipments.mock.calls.length).toBeGreaterThan(asked))
    await flushPromises()
  }
  mocked.getEquipments.mockResolvedValue({ rows: [lift], more: false })
  await search('号梯')
  expect(shows()).toEqual(['八号梯'])

  // A promise that never settles holds the screen in the time before the answer.
  mocked.getEquipments.mockReturnValue(new Promise(() => {}))
  await search('号吊')
  // The last answer held just the lift. The crane comes from the first list, found by its Chinese
  // name though its heading is English.
  expect(shows()).toEqual(['Crane 7'])
  await search('叉车')
  // Nothing known fits, but the server hasn't answered, so the screen must not claim yet that
  // there is none.
  expect(wrapper.text()).not.toContain('暂无设备')
  mocked.getEquipments.mockResolvedValue({ rows: [], more: false })
  await search('叉车车')
  expect(wrapper.text()).toContain('暂无设备')
  close()
})

describe('the places', () => {
  const tree = (...names: string[]) => names.map((name) => ({ location_id: name, name, equipment_count: 2 }))
  function placesOf(filters: EquipmentFilters) {
    const vanished = vi.fn()
    return { places: scope.run(() => usePlaceFilter(filters, vanished))!, vanished }
  }

  it('count all levels, and tell when the chosen one is gone', async () => {
    const filters = reactive({ ...everything, locationId: 'hall' })
    const { places, vanished } = placesOf(filters)
    // The hall lies below the works, and each counts 2 of its own. The entry for all places adds
    // up both levels to 4.
    mocked.getLocationTree.mockResolvedValueOnce([{ ...tree('works')[0]!, children: tree('hall') }])
    await places.read()
    expect(places.options.value.map(({ label, count }) => `${label} ${count}`)).toEqual([
      '全部位置 4',
      'works 2',
      'hall 2',
    ])
    mocked.getLocationTree.mockRejectedValueOnce(new Error('no answer'))
    await places.read()
    // A failed reading proves nothing about the chosen place: its name stays, and it isn't
    // reported as gone.
    expect([places.nameOf('hall'), vanished.mock.calls.length]).toEqual(['hall', 0])
    // This answer arrives and lacks the hall, so now it is reported, once.
    mocked.getLocationTree.mockResolvedValueOnce(tree('works'))
    await places.read()
    expect(vanished).toHaveBeenCalledOnce()
  })

  it('are not taken for none when they could not be read', async () => {
    // With components the places are kept under another key, so those read by the test before
    // can't stand in for the failed answer.
    const { places, vanished } = placesOf({ ...everything, locationId: 'hall', includeComponents: true })
    mocked.getLocationTree.mockRejectedValueOnce(new Error('no answer'))
    await places.read()
    expect([places.failed.value, places.nameOf('hall'), vanished.mock.calls.length]).toEqual([true, '', 0])
  })
})

describe('the equipment that another screen names', () => {
  const show = async (word: string, focus: (record: Equipment) => boolean) => {
    const open = vi.fn()
    const view = () => ({ load() {}, renew() {}, focus })
    await scope.run(() => showTarget(word, { loaded: Promise.resolve(), view, open, seek: vi.fn() }))
    await flushPromises()
    return open
  }

  it('opens on the map only when it has no place there', async () => {
    mocked.getEquipment.mockResolvedValue(crane)
    // The view could show it, so no popup opens; when focus says no, the record itself is opened.
    expect(await show('EQ-7', () => true)).not.toHaveBeenCalled()
    expect(await show('EQ-7', () => false)).toHaveBeenCalledWith(crane)
  })

  test.each([
    ['is not there', { status: 404 }, /EQ-7/],
    ['could not be asked for', {}, /加载失败/],
  ])('is told of when it %s', async (_, reason, text) => {
    // The status on the error makes the difference: with 404 the message names the equipment,
    // without one it says that loading failed.
    mocked.getEquipment.mockRejectedValue(Object.assign(new Error('no'), reason))
    // The list has no match either, so no record can be opened from there.
    mocked.getEquipments.mockResolvedValue({ rows: [], more: false })
    expect(await show('EQ-7', () => false)).not.toHaveBeenCalled()
    expect(shownToast.value?.text).toMatch(text)
  })
})
