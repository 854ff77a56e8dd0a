/*
 * Checks that purchase requests and receipts are neither lost nor made twice when a reply is lost,
 * a colleague is quicker or the app closes in between. Mocks play the server: `stored`, and a
 * local `receipts` array in the tests about goods, hold what it has taken in, so a mock can book
 * something and still throw. Some tests drive the composables in a bare component or an effect
 * scope, others click through the mounted `RequestScreen`. `beforeEach` resets the mocks and
 * `stored`, but not the drafts in `OfflineStorage`, so a test that leaves one behind has to remove
 * it.
 */
import { flushPromises } from '@vue/test-utils'
import { defineComponent, effectScope, h, nextTick } from 'vue'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { mountScreen } from '@/platform/test-screen'
import { openQuestion } from '@/composables/asking/confirm'
import { isUnsaved } from '@/composables/asking/unsaved'
import { emit } from '@/platform/bus'
import * as store from '@/platform/storage/store'
import type { PurchaseReceipt, PurchaseRequest } from '@/types'
import {
  apiRequest,
  getApprovalHistory,
  getPurchaseRequest,
  getPurchaseRequestReceipts,
  getPurchaseRequests,
} from '@/utils/api'
import { tellChanged } from '@/utils/changes'
import { setLocale } from '@/utils/i18n'
import { MobileAuth } from '@/utils/mobile-auth'
import { OfflineStorage } from '@/utils/offline-storage'
import { RequestError } from '@/utils/server/request-error'
import { useRequest } from './detail'
import { emptyForm, emptyLine, requestBody } from './form'
import { useReceiving } from './receiving'
import RequestScreen from './RequestScreen.vue'
import { submitRequest } from './submission'
import { useWriting, type Writing } from './writing'

// Vitest lifts `vi.mock` above the imports, so the modules under test get the mocks too. The tests
// take `apiRequest` from `@/utils/api`, which passes this one on: the mock below keeps all real
// exports that it doesn't name.
vi.mock('@/utils/server/request', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(),
}))
vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  getPurchaseRequests: vi.fn(),
  getPurchaseRequest: vi.fn(),
  getPurchaseRequestReceipts: vi.fn(),
  getApprovalHistory: vi.fn(async () => []),
  getStorageLocationOptions: vi.fn(async () => []),
  getDepartmentOptions: vi.fn(),
  getDepartmentTree: vi.fn(),
  getSupplierOptions: vi.fn(),
  getSpareParts: vi.fn(),
  getSparePartCategoryOptions: vi.fn(),
}))
const server = vi.mocked({
  apiRequest,
  getPurchaseRequest,
  getPurchaseRequests,
  getPurchaseRequestReceipts,
})
/**
 * Has no status, unlike the 404 and 409 further down: the sender can't know whether the server has
 * acted.
 */
const lost = () => new RequestError('lost')
const methods = () => server.apiRequest.mock.calls.map(([, options]) => options?.method)

/**
 * The name is the part's id as well, so that expected results can be read as 'Rope 3'. The price
 * stays empty, which `requestBody` sends as 0.
 */
const line = (name: string, quantity = '1') => ({
  ...emptyLine(),
  spare_part_id: name,
  spare_part_name: name,
  quantity,
})
/**
 * Goes through `requestBody`, so that a stored request has the very shape that the form sends, and
 * differs from it only where a test wants it to. `fields` comes last and may replace the title and
 * the items.
 */
const bodyOf = (title: string, fields = {}) =>
  requestBody({ ...emptyForm(), title, items: [line('Rope')], ...fields })

function openForm(request?: PurchaseRequest): Writing {
  let writing!: Writing
  const view = defineComponent(() => {
    // Set while the component is being set up, thus before `mountScreen` returns and the form is
    // opened below.
    writing = useWriting(() => undefined)
    return () => h('div')
  })
  mountScreen(view, 'purchase-request')
  if (request) writing.edit(request)
  else writing.create()
  return writing
}

// Several tests find buttons and fields by their Chinese labels.
beforeAll(() => setLocale('zh-CN'))

let stored: PurchaseRequest[]
beforeEach(() => {
  // Also forgets the calls of the test before, or `methods()` would count them.
  vi.resetAllMocks()
  stored = []
  // `stored` is read at each call, not now, so a test may put another array in its place later.
  server.getPurchaseRequests.mockImplementation(async () => ({ rows: stored, more: false }))
  server.getPurchaseRequest.mockImplementation(
    async (id) => stored.find(({ request_id }) => request_id === id) ?? null,
  )
})

test('a request that was changed after a lost reply is made once, and says what was entered last', async () => {
  // A POST is kept and then throws: the request exists, though the sender only sees a failure. A
  // PUT changes the stored request and answers normally.
  server.apiRequest.mockImplementation(async (_, { method, data } = {}) => {
    if (method === 'PUT') return Object.assign(stored[0]!, data)
    if (method !== 'POST') return null
    stored.push({ request_id: 'R-1', status: 'draft', ...(data as object) })
    throw lost()
  })

  const writing = openForm()
  Object.assign(writing.form.value, { title: 'Rope', items: [line('Rope')] })
  // Nobody can look either.
  server.getPurchaseRequests.mockResolvedValueOnce({ rows: [], more: false }).mockRejectedValueOnce(lost())
  // The list answers empty once and fails once before the default from `beforeEach` is back. With
  // the reply to the POST lost as well, this save can't tell whether the request was made, so the
  // form must stay open.
  await writing.save()
  expect(writing.isOpen.value).toBe(true)

  writing.form.value.title = 'Two ropes'
  // Now the list can be read again and holds R-1, so the new title has to go there as a PUT. A
  // second POST would leave two requests in `stored`.
  await writing.save()
  expect([writing.isOpen.value, stored.length, stored[0]!.title]).toEqual([false, 1, 'Two ropes'])
  expect(methods().filter(Boolean)).toEqual(['POST', 'PUT'])
})

test('a change that never arrived is none, whatever field it is in', async () => {
  const old = bodyOf('Rope', { expected_date: '2026-01-02' })
  stored = [{ request_id: 'R-1', status: 'draft', ...old }]
  server.apiRequest.mockRejectedValue(lost())
  // One change replaces a value that the stored request has, the other fills a field that it
  // lacks. Nothing reaches `stored` in either case, so a save that took the old request for the
  // changed one would close the form.
  for (const change of [{ expected_date: '2026-01-03' }, { work_order_id: 'WO-1' }]) {
    const writing = openForm(stored[0]!)
    Object.assign(writing.form.value, change)
    await writing.save()
    expect(writing.isOpen.value).toBe(true)
    await writing.discard()
  }
})

test('two people who change one request both keep their changes, and only what both changed is asked about', async () => {
  const opened = bodyOf('Stock', { items: [line('Rope'), line('Hook'), line('Belt')] })
  const colleague = { items: [line('Rope', '3'), line('Hook'), line('Belt'), line('Lamp', '4')] }
  server.apiRequest.mockImplementation(async (_, { method, data } = {}) =>
    method === 'PUT' ? Object.assign(stored[0]!, data) : null,
  )
  const begin = () => {
    stored = [{ request_id: 'R-1', status: 'draft', ...opened }]
    const writing = openForm(stored[0]!)
    // Against what was opened, Hook goes from 1 to 5, Belt is dropped, and Oil and a remark are
    // added. Rope stays at 1, which must not count as a change.
    Object.assign(writing.form.value, {
      remark: 'soon',
      items: [line('Rope'), line('Hook', '5'), line('Oil', '2')],
    })
    return writing
  }
  const writing = begin()
  // The colleague saves after the form was opened: a new title, Rope from 1 to 3, and Lamp added.
  // None of it touches what was changed here, so the save below has to end without a question;
  // nobody would answer one.
  Object.assign(stored[0]!, bodyOf('Crane 7', colleague))
  await writing.save()
  const said = () => [
    stored[0]!.title,
    stored[0]!.remark,
    stored[0]!.items!.map((one) => [one.spare_part_id, one.quantity].join(' ')),
  ]
  // Rope 3 and Lamp 4 are the colleague's, Hook 5 and Oil 2 are from this form. Belt is gone,
  // since the colleague had left it as it was.
  expect(said()).toEqual(['Crane 7', 'soon', ['Rope 3', 'Hook 5', 'Oil 2', 'Lamp 4']])

  const again = begin()
  // This time both touch the same lines: the colleague drops Hook, which became 5 here, and sets
  // Belt to 2, which was dropped here.
  Object.assign(stored[0]!, bodyOf('Stock', { items: [line('Rope'), line('Belt', '2')] }))
  // Not awaited yet: the save goes on only when the question is answered.
  const saving = again.save()
  await vi.waitFor(() => expect(openQuestion.value?.message).toContain('Hook、Belt'))
  void openQuestion.value!.answer(true)
  await saving
  // The yes lets this form win on both lines: Hook is back with 5 and Belt stays away. Rope was
  // changed by neither and keeps its 1.
  expect(said()).toEqual(['Stock', 'soon', ['Rope 1', 'Hook 5', 'Oil 2']])
})

test('a draft without an approval and without receipts has none: nothing failed', async () => {
  stored = [{ request_id: 'R-1', status: 'draft' }]
  const none = new RequestError('none', 404)
  server.getPurchaseRequestReceipts.mockRejectedValue(none)
  vi.mocked(getApprovalHistory).mockRejectedValue(none)
  // Gives the composable a scope for its effects, as there is no component here to own them.
  const shown = effectScope().run(() => useRequest(() => 'R-1'))!
  await shown.load()
  expect([shown.steps.value.value, shown.receipts.value.value]).toEqual([[], { receipts: [], progress: [] }])
})

test('a request can be handed in while only its history and receipts are silent after a notice', async () => {
  stored = [{ request_id: 'R-1', status: 'draft', title: 'Rope' }]
  store.set('kalvio_permissions', '["purchase_request:create"]')
  const screen = mountScreen(RequestScreen, 'purchase-request', { id: 'R-1' })
  // The first load has to end before the two reads fall silent. Otherwise the test would show a
  // screen that never finished loading, not one that is being renewed.
  await flushPromises()
  // Never settles, so whatever waits for the history or the receipts waits forever. The button can
  // only come back if `renew` hands out the promise of the request alone.
  const silence = () => new Promise<never>(() => {})
  server.getPurchaseRequestReceipts.mockImplementation(silence)
  vi.mocked(getApprovalHistory).mockImplementation(silence)
  const button = () => screen.wrapper.findAll('button').find((one) => one.text() === '提交审批')!
  tellChanged('approvals')
  await nextTick()
  // Proves that the notice did start a renewal; without this the check below could pass on a
  // button that was never locked.
  expect(button().attributes('disabled')).toBeDefined()
  await vi.waitFor(() => expect(button().attributes('disabled')).toBeUndefined(), 5000)
  screen.close()
})

test('goods whose entries were changed after a lost reply are booked once', async () => {
  const receipts: PurchaseReceipt[] = []
  const progress = [{ request_item_id: 'L-1', spare_part_id: 'P-1', remaining_qty: 10 }]
  stored = [{ request_id: 'R-1', status: 'approved', items: [] }]
  // Each answer gets its own copy of the receipts, so a later booking can't slip into an earlier
  // answer. The progress is shared, which lets the test lower `remaining_qty` further down.
  server.getPurchaseRequestReceipts.mockImplementation(async () => ({ receipts: [...receipts], progress }))
  server.apiRequest.mockImplementation(async (_, { data } = {}) => {
    receipts.push({ id: `${receipts.length}`, ...(data as object) })
    throw lost()
  })
  let receiving!: ReturnType<typeof useReceiving>
  const view = defineComponent(() => {
    const shown = useRequest(() => 'R-1')
    void shown.load()
    receiving = useReceiving(shown)
    return () => h('div')
  })
  mountScreen(view, 'purchase-request')
  await flushPromises()
  void receiving.start()
  await vi.waitFor(() => expect(receiving.form.value.lines).toHaveLength(1))
  receiving.form.value.store = 'S-1'
  receiving.form.value.lines![0]!.received_qty = '5'
  // Nobody can tell what colleagues have booked: it waits.
  server.getPurchaseRequestReceipts.mockRejectedValueOnce(lost())
  await receiving.save()
  expect(receipts).toEqual([])

  server.getPurchaseRequestReceipts
    .mockResolvedValueOnce({ receipts: [], progress })
    .mockRejectedValueOnce(lost())
  // The read before the booking succeeds, the goods are booked, the reply is lost, and the read
  // that would have shown the receipt fails too. The sheet stays open over goods that are already
  // in.
  await receiving.save()
  expect([receiving.isOpen.value, receipts.length]).toEqual([true, 1])

  receiving.form.value.lines![0]!.received_qty = '4'
  // Receipts can be read again, and the one with 5 is there. The sheet has to know it as its own
  // although it says 4 by now: each further call of `apiRequest` would add a receipt.
  await receiving.save()
  expect([receiving.isOpen.value, receipts.length]).toEqual([false, 1])

  // The next delivery is on two phones, and a colleague books it first while this one is refused and cut off.
  void receiving.start()
  await vi.waitFor(() => expect(receiving.form.value.lines).toHaveLength(1))
  receiving.form.value.store = 'S-1'
  // These two answers replace the mock that books, so neither attempt leaves a receipt. The second
  // looks just like the lost reply above, but here nothing has come in.
  server.apiRequest.mockRejectedValueOnce(new RequestError('closed', 409)).mockRejectedValueOnce(lost())
  await receiving.save()
  await receiving.save()
  // The same part and the same 10 that this phone tried to send. Equal goods alone must not make
  // the colleague's receipt pass for its own.
  const items = [{ spare_part_id: 'P-1', received_qty: 10 }]
  receipts.push({ id: 'of a colleague', received_by_name: 'Wang', items })
  progress[0]!.remaining_qty = 2
  // Books nothing: the line falls from 10 to the 2 that are still to come, and whoever is saving
  // gets to see that first. The next save books them.
  await receiving.save()
  expect([receiving.form.value.lines![0]!.received_qty, receipts.length]).toEqual(['2', 2])
  await receiving.save()
  expect(receipts.length).toBe(3)
})

test('a part is asked for at its usual price, however soon the request is saved, and in the quantity that was seen', async () => {
  // Set only once the defaults are asked for, which choosing the part does. Until it is called
  // that request stays open, and the save falls into this gap.
  let tellUsual!: (usual: object) => void
  server.apiRequest.mockImplementation((address) =>
    address.includes('defaults')
      ? new Promise((resolve) => (tellUsual = resolve as never))
      : Promise.resolve({ request_id: 'R-1' }),
  )
  vi.spyOn(MobileAuth, 'get').mockResolvedValue([{ spare_part_id: 'P-1', name: 'Rope' }])
  const { wrapper, close } = mountScreen(RequestScreen, 'purchase-request')
  await flushPromises()
  const isLocked = () => 'inert' in wrapper.get('main').attributes()
  const field = wrapper.findAll('[aria-haspopup=listbox]').find((one) => one.text().includes('选择备件'))
  await field!.trigger('click')
  await flushPromises()
  await wrapper.get('[role=option]').trigger('click')
  expect(isLocked()).toBe(false)
  await wrapper.get('footer .primary').trigger('click')
  // What would be typed by now isn't sent.
  expect(isLocked()).toBe(true)
  tellUsual({ suggested_quantity: 100, suggested_unit_price: 68 })
  await vi.waitFor(() => expect(methods()).toContain('POST'))
  const sent = server.apiRequest.mock.calls.filter(([, options]) => options?.method === 'POST')
  // The usual 100 came after the save was pressed on a quantity of 1, so 1 is sent; the price was
  // still empty and takes the 68. `toMatchObject` compares the length of arrays too, so this also
  // means a single POST.
  expect(sent.map(([, options]) => options!.data)).toMatchObject([
    { items: [{ quantity: 1, unit_price: 68 }] },
  ])
  close()
})

test('what was typed into a request is in its form again after a closed app, until it is saved', async () => {
  const open = () => {
    const scope = effectScope()
    // Stopping the scope plays the closed app: its watchers end, and only what is on the phone is
    // left for the next `open`.
    const writing = scope.run(() => useWriting(() => {}))!
    writing.create()
    return { writing, close: () => scope.stop() }
  }
  const first = open()
  // The form has been looked for on the phone by then.
  await OfflineStorage.getAllDrafts()
  await flushPromises()
  // The save further down needs a part, or `formProblem` would refuse it.
  first.writing.form.value.items[0]!.spare_part_id = 'P-1'
  first.writing.form.value.remark = '急用'
  // Watchers run with the next tick. If the scope were stopped before that, the entries would not
  // be noticed.
  await nextTick()
  first.close()
  const again = open()
  await vi.waitFor(() => expect(again.writing.form.value.remark).toBe('急用'))

  server.apiRequest.mockResolvedValue({ request_id: 'R-1' })
  await again.writing.save()
  again.writing.form.value.supplier_id = 'S-1'
  // Gives a watcher the chance to store the late entry. Without this tick the empty list below
  // would prove nothing.
  await nextTick()
  again.close()
  await flushPromises()
  expect(await OfflineStorage.getAllDrafts()).toEqual([])
})

test('a request whose changes never left the phone is not handed in as it was before them', async () => {
  const request = { request_id: 'R-1', status: 'draft', ...bodyOf('Rope') }
  // The draft is empty: that there is one under the key of this request is enough to hold it back.
  await OfflineStorage.saveDraft('purchase_request', {}, 'purchase_request_R-1')
  const edit = vi.fn()
  expect(await submitRequest(request, edit)).toBe(false)
  // The form is opened for the one who hands in, and no question is asked first.
  expect([edit.mock.calls.length, openQuestion.value]).toEqual([1, null])
  // `beforeEach` leaves drafts alone, and later tests use the same request id and expect none.
  await OfflineStorage.deleteDraft('purchase_request_R-1')
})

test('whoever has to save a request first finds its form open', async () => {
  stored = [{ request_id: 'R-1', status: 'draft', title: 'Rope' }]
  store.set('kalvio_permissions', '["purchase_request:update"]')
  const { wrapper, close } = mountScreen(RequestScreen, 'purchase-request', { id: 'R-1', edit: 'true' })
  await vi.waitFor(() => expect(wrapper.find('input').exists()).toBe(true))
  expect(wrapper.get('input').element.value).toBe('Rope')
  close()
})

test('a receipt that was begun before its lines were there gets them after a closed app', async () => {
  stored = [{ request_id: 'R-1', status: 'approved', items: [] }]
  const lines = { receipts: [], progress: [{ request_item_id: 'L-1', remaining_qty: 10 }] }
  const open = () => {
    const scope = effectScope()
    const shown = scope.run(() => useRequest(() => 'R-1'))!
    // The request is put in by hand and `load` is never called, so the receipts are read only
    // because receiving begins.
    shown.request.set(stored[0]!)
    const receiving = scope.run(() => useReceiving(shown))!
    receiving.start()
    return { receiving, close: () => scope.stop() }
  }
  server.getPurchaseRequestReceipts.mockReturnValueOnce(new Promise(() => {}))
  const first = open()
  await OfflineStorage.getAllDrafts()
  await flushPromises()
  // Typed while the lines are still unknown, so the draft holds a remark without any lines.
  // Bringing it back must not keep the lines from coming.
  first.receiving.form.value.remark = '外箱破损'
  await nextTick()
  first.close()

  server.getPurchaseRequestReceipts.mockResolvedValue(lines)
  const { receiving, close } = open()
  await vi.waitFor(() => expect(receiving.form.value.remark).toBe('外箱破损'))
  await vi.waitFor(() => expect(receiving.form.value.lines).toHaveLength(1))
  receiving.close()
  close()
})

test('goods that were checked off are in their sheet again after a closed app, and are booked once', async () => {
  const receipts: PurchaseReceipt[] = []
  const progress = [{ request_item_id: 'L-1', spare_part_id: 'P-1', remaining_qty: 10 }]
  stored = [{ request_id: 'R-1', status: 'approved', items: [] }]
  server.getPurchaseRequestReceipts.mockImplementation(async () => ({ receipts: [...receipts], progress }))
  const open = async () => {
    const scope = effectScope()
    const shown = scope.run(() => useRequest(() => 'R-1'))!
    await shown.load()
    const receiving = scope.run(() => useReceiving(shown))!
    receiving.start()
    await vi.waitFor(() => expect(receiving.form.value.lines).toHaveLength(1))
    // Lets the search for an earlier draft end, so that it can't overwrite what the test enters
    // next.
    await OfflineStorage.getAllDrafts()
    await flushPromises()
    return { receiving, close: () => scope.stop() }
  }
  const first = await open()
  first.receiving.form.value.store = 'S-1'
  first.receiving.form.value.lines![0]!.batch_no = 'B-77'
  await nextTick()
  first.close()

  const second = await open()
  await vi.waitFor(() => expect(second.receiving.form.value.lines![0]!.batch_no).toBe('B-77'))
  // The app is closed before an answer comes.
  server.apiRequest.mockImplementation(async (_, { data } = {}) => {
    // The goods are booked, then the app closes, and no answer ever comes. The draft on the phone
    // is then all that the next start can compare with the receipts.
    receipts.push({ id: 'own', ...(data as object) })
    second.close()
    return new Promise(() => {})
  })
  // Never settles, so it can't be awaited.
  void second.receiving.save()
  await vi.waitFor(() => expect(receipts).toHaveLength(1))
  await OfflineStorage.getAllDrafts()

  const third = await open()
  await vi.waitFor(async () => expect(await OfflineStorage.getAllDrafts()).toEqual([]))
  // The draft belongs to goods that have been booked, so it is dropped and the sheet begins anew,
  // without store and batch number. The line itself is there again because the mocked progress
  // still says 10.
  await vi.waitFor(() => expect(third.receiving.form.value.lines).toMatchObject([{ batch_no: '' }]))
  expect([third.receiving.form.value.store, receipts.length]).toEqual(['', 1])
  third.close()
})

test('a request that was being changed is left for another tenant, not begun anew', async () => {
  stored = [{ request_id: 'R-1', status: 'draft', title: 'Rope' }]
  store.set('kalvio_permissions', '["purchase_request:update"]')
  const open = mountScreen(RequestScreen, 'purchase-request', { id: 'R-1', edit: 'true' })
  await vi.waitFor(() => open.wrapper.get('input'))
  await open.wrapper.get('input').setValue('Longer rope')
  // Shows that the entry counted as unsaved, or the false after the event would mean nothing.
  expect(isUnsaved(open.screen)).toBe(true)
  emit('tenant-changed', { tenantId: 'T-2', tenantName: '' })
  // Checked without waiting a tick: the entry has to be given up while the event is handled.
  expect(isUnsaved(open.screen)).toBe(false)
  open.close()
})
