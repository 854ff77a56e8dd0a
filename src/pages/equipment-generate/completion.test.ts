/*
 * Runs the completion state inside a mounted screen, with the server calls replaced by mocks and
 * the offline storage kept real. Before each test the storage, the mocks and the toast are reset,
 * and a template asking for two components of kind K is set up; each test then overrides single
 * answers. Opening the screen starts the first load and hands back the live state, so that the
 * tests can change rows and look at the result. Much depends on the order in which answers arrive,
 * so some are held back as open promises and let go at a chosen moment.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeAll, beforeEach, expect, it, vi, type MockInstance } from 'vitest'
import { defineComponent, h } from 'vue'
import { openQuestion } from '@/composables/asking/confirm'
import * as pages from '@/platform/screens/pages'
import { mountScreen } from '@/platform/test-screen'
import { shownToast } from '@/platform/messages/toast'
import type { Equipment } from '@/types'
import { ensureTexts, initLocale } from '@/utils/i18n'
import { OfflineStorage } from '@/utils/offline-storage'
import { RequestError } from '@/utils/server/request-error'
import { useCompletion, type Completion } from './completion'

/**
 * Hoisted, because vi.mock is moved above the imports and its factory needs this object by then.
 */
const api = vi.hoisted(() => ({
  apiRequest: vi.fn(),
  deleteEquipment: vi.fn(),
  getCustomFieldOptions: vi.fn(),
  getEquipment: vi.fn(),
  getEquipmentModelOptions: vi.fn(),
  getEquipments: vi.fn(),
  getEquipmentTypes: vi.fn(),
}))
vi.mock('@/utils/api', () => api)
vi.mock('@/utils/permissions', () => ({ can: () => true, requirePermission: () => true }))
/**
 * Spied on anew before each test, so that leaving the screen can be seen without going anywhere.
 */
let redirect: MockInstance

/**
 * A failure without a status: it doesn't tell whether the request reached the server.
 */
const noAnswer = new RequestError('offline')
const root: Equipment = { equipment_id: 'EQ1', name: 'Crane', structure_template_id: 'T' }
const leaves = { leaves: [{ code: 'K', count: 2 }] }
const models = (...codes: string[]) => codes.map((code) => ({ code }))

beforeAll(async () => {
  await initLocale()
  await ensureTexts()
})
beforeEach(async () => {
  await OfflineStorage.clearAll()
  // A reset also drops answers queued with the "Once" calls, which would otherwise reach the next
  // test.
  for (const mock of Object.values(api)) mock.mockReset()
  redirect = vi.spyOn(pages, 'redirect').mockResolvedValue()
  shownToast.value = null
  api.getEquipment.mockResolvedValue(root)
  api.getCustomFieldOptions.mockResolvedValue([])
  // Two types share the kind K, so no type is filled in by itself and new rows start without one.
  api.getEquipmentTypes.mockResolvedValue([
    { type_id: 'A', component_kind: 'K' },
    { type_id: 'B', component_kind: 'K' },
  ])
  api.getEquipments.mockResolvedValue({ rows: [] })
  api.apiRequest.mockResolvedValue(leaves)
})

/**
 * Can be called several times in one test: the storage is cleared only between tests, so a second
 * opening finds the drafts of the first.
 */
async function open() {
  let state!: Completion
  const view = defineComponent(() => {
    // Called within setup, where composables can tie themselves to the component; the state is
    // handed out through the variable outside.
    state = useCompletion(pages.usePage('equipment-generate'))
    void state.load()
    return () => h('div')
  })
  // The odd spelling of the view mode is on purpose: the way back has to arrive at "map".
  const screen = mountScreen(view, 'equipment-generate', { id: 'EQ1', return_view_mode: ' MAP ' })
  await flushPromises()
  return { state, ...screen }
}

it('has no plan as long as template or components are unknown, and another try', async () => {
  // Each source fails once and then falls back to its default answer, so the second load gives the
  // two rows of the template.
  for (const broken of [api.apiRequest, api.getEquipments, api.getEquipmentTypes]) {
    broken.mockRejectedValueOnce(noAnswer)
    const { state, close } = await open()
    expect([state.failed.value, state.rows.value, state.canGenerate.value]).toEqual([true, [], false])
    await state.load()
    expect([state.failed.value, state.rows.value.length, state.canGenerate.value]).toEqual([false, 2, true])
    close()
  }
})

it('reads all pages of existing components', async () => {
  const page = (from: number, size: number) => ({
    rows: Array.from({ length: size }, (_, index) => ({
      equipment_id: `EQ1-K-${from + index}`,
      component_kind: 'K',
    })),
    more: size === 200,
  })
  // 200 rows with more set call for a second page, which brings the last one. All 201 exist
  // already, so nothing is left to generate.
  api.getEquipments.mockResolvedValueOnce(page(1, 200)).mockResolvedValueOnce(page(201, 1))
  const { state, close } = await open()
  expect(state.rows.value).toHaveLength(201)
  expect(state.canGenerate.value).toBe(false)
  close()
})

it('fills in the only model of a type, unless the row has another type by then', async () => {
  const { state, close } = await open()
  const row = state.rows.value[0]!
  let answer!: (reply: object[]) => void
  // The models of type A are held back until the row has type B.
  api.getEquipmentModelOptions.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  state.selectRowType(row, 'A')
  expect(state.canGenerate.value).toBe(false)
  // B's models fail to load, so an empty model afterwards shows that the late A-1 wasn't put into
  // a row of type B.
  api.getEquipmentModelOptions.mockRejectedValueOnce(noAnswer)
  state.selectRowType(row, 'B')
  answer(models('A-1'))
  await flushPromises()
  expect(row).toMatchObject({ edit_type: 'B', edit_model: '' })

  // Choosing the same type again after the failure asks for its models once more.
  api.getEquipmentModelOptions.mockResolvedValueOnce(models('B-1'))
  state.selectRowType(row, 'B')
  await flushPromises()
  expect(row.edit_model).toBe('B-1')
  close()
})

it('takes components for made when the server has them, whatever became of its answer', async () => {
  // Only setTimeout is faked: that holds the pause after a successful generation until the timers
  // are run.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const { state, cover, uncover, close } = await open()
  // Filled in directly and not through selectRowType, so no models are asked for and the plan
  // doesn't count as changed.
  for (const row of state.rows.value) Object.assign(row, { edit_type: 'A', edit_model: 'A-1' })
  api.apiRequest.mockRejectedValueOnce(noAnswer)
  // The request itself gets no answer, but the check afterwards finds both codes that were sent,
  // and so two count as created.
  api.getEquipments.mockResolvedValue({ rows: [{ equipment_id: 'EQ1-K-01' }, { equipment_id: 'EQ1-K-02' }] })
  const done = state.generate()
  await flushPromises()
  expect(shownToast.value?.text).toContain('2')

  // Whoever has gone on to another screen isn't taken away from it.
  cover()
  // The pause is over here, and only the covered screen still holds the redirect back.
  await vi.runAllTimersAsync()
  expect(redirect).not.toHaveBeenCalled()
  uncover()
  await done
  expect(redirect).toHaveBeenCalledWith('equipment', { viewMode: 'map', equipment_id: 'EQ1' })
  close()
  vi.useRealTimers()
})

it('doesn’t number anew what the server may have made already', async () => {
  const { state, close } = await open()
  // Number 07 appears on the server only after the plan with 01 and 02 was built; a plan built
  // from this answer would no longer be the one that was sent.
  api.getEquipments.mockResolvedValue({ rows: [{ equipment_id: 'EQ1-K-07', component_kind: 'K' }] })
  let answer!: (reply: object) => void
  // Held back, so that the fresh read started by the change of mode is still under way when the
  // components are sent.
  api.apiRequest.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  await state.changeGenerateMode('create_all')
  for (const row of state.rows.value) Object.assign(row, { edit_type: 'A', edit_model: 'A-1' })
  api.apiRequest.mockRejectedValueOnce(noAnswer)
  const done = state.generate()
  // The read now ends with the new component in it, while the rows have to keep the numbers that
  // were sent.
  answer(leaves)
  await done
  await flushPromises()
  expect(state.rows.value.map(({ code }) => code)).toEqual(['EQ1-K-01', 'EQ1-K-02'])
  close()
})

it('tells what stands in the way of a deletion, and asks for a new component after one', async () => {
  api.getEquipments.mockResolvedValue({ rows: [{ equipment_id: 'EQ1-K-05', component_kind: 'K' }] })
  const { state, close } = await open()
  const existing = state.rows.value[0]!
  const confirmDeletion = async () => {
    // Not awaited, since the deletion goes on only once the question has been answered.
    void state.deleteExisting(existing)
    await flushPromises()
    await openQuestion.value!.answer(true)
    await flushPromises()
  }
  const references = [{ type: 'work_orders', count: 2 }, { type: 'others' }]
  api.deleteEquipment.mockRejectedValueOnce(new RequestError('used', 409, { detail: { references } }))
  await confirmDeletion()
  // A reference without a count is shown with 0, and a type without a label of its own appears
  // under its raw name.
  expect(openQuestion.value?.message).toMatch(/• .+2.*\n• others.*0/)
  await openQuestion.value!.answer(true)
  await flushPromises()

  api.deleteEquipment.mockResolvedValueOnce({})
  await confirmDeletion()
  // The plan held 05 as existing and 06 as new. After the deletion the replacement becomes 07; the
  // freed 05 isn't used again.
  expect(state.rows.value.map(({ code }) => code)).toEqual(['EQ1-K-06', 'EQ1-K-07'])
  close()
})

it('has a plan again that was worked on before the app was closed, unless its numbers are taken by now', async () => {
  const first = await open()
  const [row] = first.state.rows.value
  first.state.selectRowType(row!, 'B')
  row!.edit_asset_number = 'A-7'
  await OfflineStorage.getAllDrafts()
  await flushPromises()
  first.close()
  const assetOf = async (wanted: string) => {
    const { state, close } = await open()
    await OfflineStorage.getAllDrafts()
    await flushPromises()
    expect(state.rows.value[0]!.edit_asset_number).toBe(wanted)
    close()
  }
  await assetOf('A-7')
  // With 01 taken, the plan built now differs from the one the draft began with, so the draft
  // isn't shown and the asset number is empty.
  api.getEquipments.mockResolvedValue({ rows: [{ equipment_id: 'EQ1-K-01', component_kind: 'K' }] })
  await assetOf('')
})

it('lays no dialog over the screen to which its user has gone on when the server fails', async () => {
  const { state, cover, close } = await open()
  for (const row of state.rows.value) Object.assign(row, { edit_type: 'A', edit_model: 'A-1' })
  // The text is long enough for a dialog, so it is the covered screen alone that turns it into a
  // toast.
  api.apiRequest.mockRejectedValueOnce(new RequestError('the server is down for maintenance', 503))
  const done = state.generate()
  cover()
  await done
  expect(openQuestion.value).toBeNull()
  expect(shownToast.value?.text).toContain('down for maintenance')
  close()
})
