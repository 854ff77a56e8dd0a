/*
 * Drives the booking form from choosing or scanning a part to the sent, queued or refused booking,
 * and checks what stays in the entry, the queue and the drafts. The server and the camera are
 * mocks, while the queue and the drafts on the device are the modules that the app uses. Tests
 * steer the form through the shared `target` and through replies that they hold back and release
 * by hand. `beforeEach` puts order, user, tenant and storage back to the same start, and
 * `afterEach` stops the scope that was opened last.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, nextTick, ref, type EffectScope } from 'vue'
import { useBookedMaterials } from '@/composables/materials/booked-materials'
import { openQuestion } from '@/composables/asking/confirm'
import { scanCode } from '@/composables/asking/scan'
import * as database from '@/platform/storage/database'
import * as store from '@/platform/storage/store'
import { loadingText } from '@/platform/messages/loading'
import { shownToast } from '@/platform/messages/toast'
import type { WorkOrder } from '@/types'
import * as api from '@/utils/api'
import { tellChanged } from '@/utils/changes'
import { ensureTexts } from '@/utils/i18n'
import { MobileAuth } from '@/utils/mobile-auth'
import { OfflineStorage } from '@/utils/offline-storage'
import { useMaterialForm } from './material-form'
import MaterialFields from './MaterialFields.vue'
import { materialTexts } from './texts'

// The reset before each test has to leave the implementations given here in place: without the
// shelf L-1 no part would find its usual place, and no entry would be complete.
vi.mock('@/utils/api', () => ({
  addWorkOrderMaterials: vi.fn(),
  getSparePartCategoryOptions: vi.fn(async () => []),
  getSpareParts: vi.fn(async () => []),
  getStorageLocationOptions: vi.fn(async () => [{ location_id: 'L-1', name: 'Shelf' }]),
  getWorkOrderMaterials: vi.fn(),
  parseBarcode: vi.fn(),
}))

// Only the camera is replaced. Labels still go through the module's own `parseLabel`, so a test
// sets the scanned text here and its meaning in `parseBarcode`.
vi.mock('@/composables/asking/scan', async (load) => ({ ...(await load<object>()), scanCode: vi.fn() }))
vi.mock('@/utils/mobile-auth', () => ({
  MobileAuth: { get: vi.fn(async () => []) },
}))

/**
 * Its usual shelf is the one that the mocked places know, so choosing this part is enough to
 * complete an entry. The quantity starts at 1, well below the stock of 5.
 */
const part = {
  spare_part_id: 'P-1',
  name: 'Bearing',
  unit_price: 68,
  storage_location_id: 'L-1',
  quantity: 5,
}
/**
 * Without a status it stands for a server out of reach, and the booking is queued. With one, the
 * server has answered no, and nothing may be queued.
 */
const refusal = (status?: number, detail?: string) =>
  Object.assign(new Error(detail ?? 'no'), { status, detail })
/**
 * The form reads it anew whenever it needs the order, but doesn't load another order's parts by
 * itself: a test that changes it calls `follow()` or `open()` afterwards.
 */
const target = ref<WorkOrder>({ work_order_id: 'W-1', equipment_id: 'E-1' })
const saved = vi.fn()
let scope: EffectScope

/** A form in which everything is chosen. */
async function openForm() {
  // There is no component here to own the form's watchers, so a scope holds them until the test
  // ends.
  scope = effectScope()
  const { form, records } = scope.run(() => {
    const shown = useBookedMaterials()
    const made = useMaterialForm({
      target: () => target.value,
      records: shown,
      texts: () => materialTexts({ queued: 'queued', notKept: 'not kept', added: 'added' }),
      meta: (entry, storageLocationName) => ({ storageLocationName, batchNo: entry.batch_no }),
      saved,
    })
    return { form: made, records: shown }
  })!
  // Parts and places must be there before one is chosen: `open()` empties the entry first, and the
  // usual shelf is taken only if it is among the places.
  await Promise.all([form.open(), records.show(['W-1'])])
  form.selectPart(form.parts.choices[0]!.part)
  // Set by hand, so it differs from `scanned_batch`, which is still empty. That is why it survives
  // the choice of another part in later tests.
  form.entry.batch_no = 'B'
  return { form, records }
}

beforeEach(async () => {
  vi.resetAllMocks()
  target.value = { work_order_id: 'W-1', equipment_id: 'E-1' }
  store.set('kalvio_token', 'token')
  store.set('kalvio_user', JSON.stringify({ user_id: 'U-1' }))
  store.set('kalvio_tenant_id', 'T-1')
  // Drafts and waiting bookings outlast a form. Left over, they would fill the entry of the next
  // test or show up in its queue.
  await OfflineStorage.clearAll()
  vi.mocked(MobileAuth.get).mockImplementation(async () => [part])
  vi.mocked(api.getWorkOrderMaterials).mockResolvedValue([{ id: 'M-1', part_id: 'P-1' }])
})
afterEach(() => scope.stop())

it('takes the usual shelf of a part, books it and starts afresh', async () => {
  vi.mocked(api.addWorkOrderMaterials).mockResolvedValue({ saved: 1, items: [{ id: 'M-1' }, { id: 'M-2' }] })
  const { form, records } = await openForm()
  expect(form.entry.storage_location_id).toBe('L-1')
  // The second tap finds the entry still complete, since the first one is under way. Only the busy
  // state keeps it from booking twice.
  await Promise.all([form.submitMaterial(), form.submitMaterial()])
  expect(api.addWorkOrderMaterials).toHaveBeenCalledOnce()
  // M-1 was listed before and comes again in the reply, yet it has one row.
  expect(records.rows.map(({ id }) => id)).toEqual(['M-1', 'M-2'])
  expect([form.entry.part, saved.mock.calls.length]).toEqual([null, 1])
})

// The last three replies arrive without an error. `send` turns them into a 400, since
// `parseFloat('0')` is not above 0 and null is no reply; otherwise they would pass for a booking.
it.each([
  ['a short stock', () => Promise.reject(refusal(422, 'inventory.insufficient'))],
  ['no right', () => Promise.reject(refusal(403))],
  ['nothing saved', async () => ({ saved: 0 })],
  ['nothing saved, told as text', async () => ({ saved: '0' })],
  ['an empty reply', async () => null],
])('tells a refusal, queues nothing and keeps the entry: %s', async (_, reply) => {
  vi.mocked(api.addWorkOrderMaterials).mockImplementation(reply)
  const { form } = await openForm()
  await form.submitMaterial()
  // The form must be usable again at once: `submitting` is false and the batch needn't be typed
  // anew.
  expect([form.entry.part?.name, form.entry.batch_no, form.submitting]).toEqual(['Bearing', 'B', false])
  expect(await OfflineStorage.getPendingRequests()).toEqual([])
  expect(saved).not.toHaveBeenCalled()
})

it('keeps a booking for its user and tenant, and shows it while the server is out of reach', async () => {
  vi.mocked(api.addWorkOrderMaterials).mockRejectedValue(refusal())
  const { form, records } = await openForm()
  await form.submitMaterial()
  const [entry] = await OfflineStorage.getPendingRequests()
  expect(entry).toMatchObject({
    url: '/api/v1/work-orders/W-1/materials',
    headers: { 'Content-Type': 'application/json' },
  })
  // Part name and quantity come from the form itself, the other two from the `meta` given in
  // `openForm`. "Shelf" was looked up by the chosen L-1.
  expect(entry!.metadata).toEqual({
    type: 'material',
    workOrderId: 'W-1',
    partName: 'Bearing',
    quantity: 1,
    storageLocationName: 'Shelf',
    batchNo: 'B',
  })
  // A queued booking ends like a sent one: the form is emptied and `saved` is told. Only the
  // message differs.
  expect([form.entry.part, saved.mock.calls.length, shownToast.value?.text]).toEqual([null, 1, 'queued'])

  // From here on the rows can't come from the server. M-1 was read earlier, the other row is the
  // waiting booking, and W-9 has neither.
  vi.mocked(api.getWorkOrderMaterials).mockRejectedValue(refusal())
  await records.show(['W-9'])
  expect(records.rows).toEqual([])
  await records.show(['W-1'])
  expect(records.rows).toMatchObject([{ id: 'M-1' }, { part_name: 'Bearing', quantity: 1, offline: true }])
  await records.show(['W-9', 'W-1'])
  // With several orders on show, a waiting row has to tell which of them it belongs to.
  expect(records.rows).toMatchObject([{ id: 'M-1' }, { offline: true, _source_wo_id: 'W-1' }])
  // The device still holds both rows, but they belong to T-1 and must not appear for another
  // tenant.
  store.set('kalvio_tenant_id', 'T-2')
  await records.show(['W-1'])
  expect(records.rows).toEqual([])
})

it('keeps the entry when the device is full, and says so', async () => {
  vi.mocked(api.addWorkOrderMaterials).mockRejectedValue(refusal())
  const { form } = await openForm()
  // Only now, as the form is already open: sending fails first, then keeping fails too. `book`
  // returns before it empties the entry, which is then the only copy.
  vi.spyOn(database, 'change').mockRejectedValue(new Error('full'))
  await form.submitMaterial()
  expect([form.entry.part?.name, shownToast.value?.text]).toEqual(['Bearing', 'not kept'])
  expect(saved).not.toHaveBeenCalled()
})

it('offers the parts of the equipment that is chosen now, whatever arrives late', async () => {
  const { form } = await openForm()
  let arrive = (_: object[]) => {}
  // The answer for E-2 stays open until `arrive` is called, by which time another order is the
  // target.
  const late = new Promise<object[]>((resolve) => (arrive = resolve))
  vi.mocked(MobileAuth.get).mockImplementation(async (_, query) =>
    (query as { bom_equipment_id?: string }).bom_equipment_id === 'E-2' ? late : [part],
  )
  target.value = { work_order_id: 'W-2', equipment_id: 'E-2' }
  void form.follow()
  expect(form.parts.choices).toEqual([])
  // This order names its equipment in `asset_id`, which is read when `equipment_id` is missing.
  target.value = { work_order_id: 'W-1', asset_id: 'E-1' }
  void form.follow()
  // "Another" belongs to E-2, which is no longer wanted. If it were taken, the form would offer
  // parts of the wrong equipment.
  arrive([{ ...part, name: 'Another' }])
  await flushPromises()
  expect(form.parts.choices.map(({ label }) => label)).toEqual(['Bearing'])
  target.value = { work_order_id: 'W-3' }
  await form.follow()
  // Without equipment there is no list of its own, so the form turns to all parts.
  expect([form.parts.hasBom, form.parts.scope]).toEqual([false, 'all'])
})

it('has every part of a large company, and lets nobody wait for the last one', async () => {
  // The first 2250 are of C-1 and the last 50 of C-2, so the smaller category lies wholly beyond
  // the first 2000.
  const parts = Array.from({ length: 2300 }, (_, index) => ({
    spare_part_id: `P-${index}`,
    name: `Bolt ${index}`,
    category_id: index < 2250 ? 'C-1' : 'C-2',
  }))
  let arrive = () => {}
  const late = new Promise<void>((resolve) => (arrive = resolve))
  vi.mocked(api.getSpareParts).mockImplementation(async ({ page, page_size } = {}) => {
    const end = Number(page) * Number(page_size)
    // Only a page that reaches past the 2300th part waits; the full pages before it answer at
    // once.
    if (end > parts.length) await late
    return parts.slice(end - Number(page_size), end)
  })
  vi.mocked(MobileAuth.get).mockImplementation(async (_, query) =>
    parts.slice(0, (query as { limit: number }).limit),
  )
  // Another tenant's parts aren't known yet.
  store.set('kalvio_tenant_id', 'T-large')
  target.value = { work_order_id: 'W-1' }
  const { form } = await openForm()
  // The list can be used while its last page is still on the way.
  expect([form.parts.loading, form.parts.choices.length]).toEqual([false, 2000])
  // "None" would be a guess until the last one is there.
  form.selectSpareCategory('C-2')
  expect([form.parts.loading, form.parts.choices.length]).toEqual([true, 0])
  // The server names the first fifty, all of the other category.
  form.parts.search.text.value = 'bolt'
  await form.parts.search.now()
  expect(form.parts.search.rows.value).toHaveLength(0)
  arrive()
  await vi.waitFor(() => expect(form.parts.choices).toHaveLength(50))
  // Nobody searched again: the rows of the same search fill up once the late parts are known.
  expect(form.parts.search.rows.value).toHaveLength(50)

  // The last part of all, known only through the late page, is found by its bare number.
  vi.mocked(scanCode).mockResolvedValue('P-2299')
  await form.scan()
  expect(form.entry.part?.name).toBe('Bolt 2299')
})

it('tells the stock as it is after an own booking, and asks for it once', async () => {
  const { form } = await openForm()
  // Forgets the calls made while the form opened, so that the count below starts at zero.
  vi.mocked(MobileAuth.get).mockClear()
  vi.mocked(MobileAuth.get).mockImplementation(async () => [{ ...part, quantity: 3 }])
  tellChanged('work-orders', 'W-1', 'materials')
  const openList = async () => {
    await new Promise((resolve) => setTimeout(resolve, 5))
    form.completeLists()
    await flushPromises()
  }
  await openList()
  await openList()
  const stock = () => form.parts.choices[0]!.part.quantity
  const ofModel = stock()
  await form.setPartScope('all')
  expect([ofModel, stock()]).toEqual([3, 3])
  // Two openings and a look at both scopes cost two requests in all. A third would mean that a
  // fresh list was asked for again.
  expect(MobileAuth.get).toHaveBeenCalledTimes(2)

  vi.mocked(MobileAuth.get).mockImplementation(async () => [{ ...part, quantity: 1 }])
  tellChanged('work-orders', 'W-1', 'materials')
  // The camera takes its time.
  vi.mocked(scanCode).mockImplementation(() => new Promise((done) => setTimeout(done, 5, 'P-1')))
  await form.scan()
  // `scan` asks for the outdated list before the camera opens and waits for it before it applies
  // the code. Otherwise the part would come with the old stock of 3.
  expect(form.entry.part?.quantity).toBe(1)
})

it('offers all parts when the server is silent about those of the model, until it answers', async () => {
  const { form } = await openForm()
  let arrive = (_: object[]) => {}
  // Requests for a model's parts hang until `arrive` is called; those for all parts are answered
  // at once.
  vi.mocked(MobileAuth.get).mockImplementation((_, query) =>
    (query as { bom_equipment_id?: string }).bom_equipment_id
      ? new Promise((resolve) => (arrive = resolve))
      : Promise.resolve([part]),
  )
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  target.value = { work_order_id: 'W-5', equipment_id: 'E-5' }
  const following = form.follow()
  const offered = () => [form.parts.loading, form.parts.bomIsUnknown, form.parts.choices[0]?.label]
  await vi.waitFor(() => expect(offered()).toEqual([true, false, undefined]))
  // After these 3 seconds `follow` gives up waiting. `bomIsUnknown` then tells that the parts on
  // offer aren't narrowed to the model.
  await vi.advanceTimersByTimeAsync(3000)
  await following
  expect(offered()).toEqual([false, true, 'Bearing'])
  // Late, but still for the equipment that is the target, so unlike an answer for a former order
  // it replaces the list.
  arrive([{ ...part, name: 'Of the model' }])
  await vi.advanceTimersByTimeAsync(0)
  expect(offered()).toEqual([false, false, 'Of the model'])
  vi.useRealTimers()
})

it('leaves the chosen part alone when the label of another one is read, and waits for the parts of the model', async () => {
  const { form } = await openForm()
  const label = (part_no: string) => ({ matched: true, fields: { part_no, batch_no: 'B-2' } })
  vi.mocked(scanCode).mockResolvedValue('label')
  vi.mocked(api.parseBarcode).mockResolvedValue(label('P-9'))
  await form.scan()
  // P-9 isn't known and Bearing stays chosen, so the label's B-2 is dropped: it would be booked
  // with a part to which it doesn't belong.
  expect([form.entry.part?.name, form.entry.batch_no]).toEqual(['Bearing', 'B'])

  let arrive: ((parts: object[]) => void) | undefined
  vi.mocked(MobileAuth.get).mockImplementation((_, query) =>
    (query as { bom_equipment_id?: string }).bom_equipment_id
      ? new Promise((resolve) => (arrive = resolve))
      : Promise.resolve([part]),
  )
  vi.mocked(api.parseBarcode).mockResolvedValue(label('P-1'))
  target.value = { work_order_id: 'W-4', equipment_id: 'E-4' }
  void form.follow()
  const scanning = form.scan()
  // Released any earlier, there would be no request to answer. The label is understood by now, but
  // `scan` also waits for `parts.settled()`.
  await vi.waitUntil(() => arrive)
  expect(form.entry.part).toBeNull()
  arrive!([part])
  await scanning
  expect([form.entry.part?.name, form.entry.batch_no]).toEqual(['Bearing', 'B-2'])
})

it('waits with the booking for a label that is still read, and lets its batch go with its part', async () => {
  const seal = { ...part, spare_part_id: 'P-2', name: 'Seal' }
  vi.mocked(MobileAuth.get).mockImplementation(async () => [part, seal])
  const { form } = await openForm()
  let read = (_: object) => {}
  const scan = async (part_no: string, batch_no?: string) => {
    vi.mocked(scanCode).mockResolvedValue('label')
    vi.mocked(api.parseBarcode).mockImplementation(() => new Promise((resolve) => (read = resolve)))
    const scanning = form.scan()
    // Lets the scan get past the camera to the point where it waits for the label's meaning.
    await flushPromises()
    // Nobody reaches the button behind it.
    expect(loadingText.value).not.toBeNull()
    read({ matched: true, fields: { part_no, batch_no } })
    await scanning
    expect(loadingText.value).toBeNull()
    return [form.entry.part?.name, form.entry.batch_no]
  }
  const choose = (name: string) => {
    form.selectPart(form.parts.choices.find(({ label }) => label === name)!.part)
    return form.entry.batch_no
  }
  // The batch was typed, not scanned, so another part doesn't clear it.
  expect(choose('Seal')).toBe('B')
  expect(await scan('P-1', 'B-1')).toEqual(['Bearing', 'B-1'])
  // Choosing the same part again is no change, and its scanned batch stays.
  expect(choose('Bearing')).toBe('B-1')
  expect(await scan('P-2', 'B-2')).toEqual(['Seal', 'B-2'])
  // Seal's B-2 is cleared with the change of part. As this label names no batch, the field stays
  // empty rather than keeping the old one.
  expect(await scan('P-1')).toEqual(['Bearing', ''])
  await scan('P-2', 'B-2')
  expect(choose('Bearing')).toBe('')
  // Of a part that nobody has found yet.
  form.selectPart(null)
  // With no part chosen there is nothing that the batch could contradict, so it is kept although
  // P-9 is unknown.
  expect(await scan('P-9', 'B-9')).toEqual([undefined, 'B-9'])
  // Going from no part to one doesn't count as a change, so the batch waits for whichever part is
  // found by hand.
  expect(choose('Seal')).toBe('B-9')
})

it('opens the list of parts with what a scan has not found', async () => {
  const { form } = await openForm()
  const fields = mount(MaterialFields, { props: { form }, attachTo: document.body })
  onTestFinished(() => fields.unmount())
  form.selectPart(null)
  vi.mocked(scanCode).mockResolvedValue('label')
  vi.mocked(api.parseBarcode).mockResolvedValue({ matched: true, fields: { part_no: 'P-9' } })
  await form.scan()
  await nextTick()
  const search = fields.get<HTMLInputElement>('input[type=search]').element
  expect(search.value).toBe('P-9')
  // The code beside it leads to the maker's pages.
  form.entry.batch_no = ''
  const address = 'https://www.bearings.example/6308'
  vi.mocked(scanCode).mockResolvedValue(address)
  vi.mocked(api.parseBarcode).mockResolvedValue({ matched: false })
  await form.scan()
  await nextTick()
  // The address becomes a search term, and must not be taken for a batch.
  expect([search.value, form.entry.batch_no]).toEqual([address, ''])
})

it('lists each part with what is left of it', async () => {
  // The pattern below is for the words on the screen, so the texts have to be loaded before the
  // fields are drawn.
  await ensureTexts()
  const { form } = await openForm()
  const fields = mount(MaterialFields, { props: { form }, attachTo: document.body })
  onTestFinished(() => fields.unmount())
  await fields.get('[aria-haspopup=listbox]').trigger('click')
  expect(fields.get('[role=option]').text()).toMatch(/Bearing.*库存: 5/)
})

it('says why half a metre is not booked', async () => {
  await ensureTexts()
  const { form } = await openForm()
  const fields = mount(MaterialFields, { props: { form } })
  form.entry.quantity = '0.5'
  await nextTick()
  expect([form.complete, fields.get('[role=alert]').text()]).toEqual([false, '数量不能小于 1'])
  // The limit is 1, not whole numbers: one and a half may be booked.
  form.entry.quantity = '1.5'
  await nextTick()
  expect([form.complete, fields.find('[role=alert]').exists()]).toEqual([true, false])
})

it('has what was chosen again after a closed app, and only with the order to which it went along', async () => {
  const { form } = await openForm()
  await OfflineStorage.getAllDrafts()
  form.entry.notes = 'worn out'
  target.value = { work_order_id: 'W-2' }
  // Following drops the draft of W-1 and opens that of W-2. Notes and batch go along, while the
  // part is cleared and has to be chosen again.
  await form.follow()
  await OfflineStorage.getAllDrafts()
  form.selectPart(form.parts.choices[0]!.part)
  await nextTick()
  // Ends the form as a closed app would, without `close()`, which would throw the draft away.
  scope.stop()

  // Unlike `openForm`, it chooses and types nothing, so whatever is in the entry comes from the
  // draft.
  const opened = async (id: string) => {
    target.value = { work_order_id: id }
    scope = effectScope()
    const made = scope.run(() =>
      useMaterialForm({
        target: () => target.value,
        records: useBookedMaterials(),
        texts: () => materialTexts({}),
        meta: () => ({}),
        saved,
      }),
    )!
    await made.open()
    await OfflineStorage.getAllDrafts()
    await flushPromises()
    return made
  }
  expect((await opened('W-1')).entry.part).toBeNull()
  scope.stop()
  const again = await opened('W-2')
  expect(again.entry).toMatchObject({ batch_no: 'B', notes: 'worn out', part: { name: 'Bearing' } })

  // Another tab has it, too: it is booked once.
  const other = await opened('W-2')
  // A reply that doesn't say how many were saved counts as a success: only a number of 0 or less
  // is refused.
  vi.mocked(api.addWorkOrderMaterials).mockResolvedValue({ items: [] })
  await again.submitMaterial()
  const submitted = other.submitMaterial()
  // The other form still shows the entry that the first has booked. It asks before sending, and
  // "no" leaves it at one call.
  await vi.waitFor(() => expect(openQuestion.value).not.toBeNull())
  void openQuestion.value!.answer(false)
  await submitted
  expect(api.addWorkOrderMaterials).toHaveBeenCalledOnce()
  other.close()
  // Closing removes the draft in the background, hence the wait.
  await vi.waitFor(async () => expect(await OfflineStorage.getDraft('material_W-2')).toBeNull())
})
