/*
 * Drives fault reports and the choice of equipment, from plain functions up to mounted components,
 * against an API whose answers each test lays out. A report object carries the state between
 * tries: `send` writes progress back into it, so sending the same object again resumes, while a
 * copy goes its own way. Queued answers are used up in the order in which the code asks. The clock
 * starts out fake; tests that await the form or a component without advancing time switch to the
 * real one.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { shownToast } from '@/platform/messages/toast'
import * as store from '@/platform/storage/store'
import { RequestError } from '@/utils/server/request-error'
import { tellChanged } from '@/utils/changes'
import { setLocale, translate } from '@/utils/i18n'
import EquipmentSelector from './EquipmentSelector.vue'
import { searchEquipment, useEquipmentChoice } from './equipment-choice'
import { isComplete, newReport, sendReport, type RepairReport, type SendSteps } from './report'
import { useReportForm } from './report-form'
import QuickRepairDrawer from './QuickRepairDrawer.vue'

/**
 * `vi.mock` is lifted above the imports, so the mocks that its factory spreads have to exist as
 * early.
 */
const api = vi.hoisted(() => ({
  getEquipments: vi.fn(),
  getNewestOrders: vi.fn(),
  getWorkOrder: vi.fn(),
  getWorkOrderAttachments: vi.fn(),
  createWorkOrder: vi.fn(),
  uploadWorkOrderFile: vi.fn(),
}))
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), ...api }))

beforeEach(() => {
  // Also drops answers that a test queued and didn't use up, so the defaults have to be set after
  // it.
  vi.resetAllMocks()
  vi.useFakeTimers()
  api.getNewestOrders.mockResolvedValue([])
  // Gives no description, so `says` falls back to the one that was sent and the title alone
  // decides.
  api.getWorkOrder.mockImplementation(async (id) => ({ title: titles[id], created_by: 'U-1' }))
  store.set('kalvio_user', JSON.stringify({ user_id: 'U-1' }))
  // The returned promise makes each test wait for the locale; some compare Chinese texts.
  return setLocale('zh-CN')
})

const crane = { equipment_id: 'EQ-1', name: '一号吊', status: 'FAULT' }
const noReply = () => new RequestError('no reply')

/** Sends a report, and once more from where it got to; time runs meanwhile. */
async function send(report: RepairReport, sendsChanged: SendSteps['sendsChanged'] = async () => false) {
  const note = async (progress: Partial<RepairReport>) => void Object.assign(report, progress)
  // Turned into a value before the timers run, so a rejection is handled whenever it comes and
  // tests can look at the `Error`.
  const outcome = sendReport(report, { note, sendsChanged }).catch((error: Error) => error)
  // Nothing else moves the fake clock: awaiting the outcome first could hang.
  await vi.runAllTimersAsync()
  return outcome
}
const orders = (...ids: string[]) => ids.map((work_order_id) => ({ work_order_id }))
/** Of the orders that the server has. */
const titles: Record<string, string> = { 'WO-6': '异响', 'WO-7': '漏油', 'WO-8': '异响', 'WO-9': '异响' }

test('what stands still is urgent, and a report needs an equipment and a summary', () => {
  // Only the code `FAULT` raises the priority, not its Chinese label.
  expect([newReport(crane).priority, newReport({ ...crane, status: '故障' }).priority]).toEqual([
    'high',
    'medium',
  ])
  expect(isComplete({ ...newReport(crane), title: ' ' })).toBe(false)
  expect(isComplete({ ...newReport(null), title: '异响' })).toBe(false)
  expect(isComplete({ ...newReport(crane), title: '异响' })).toBe(true)
})

test('a refused photo is counted, one without an answer waits, and the order is made once', async () => {
  api.createWorkOrder.mockResolvedValue({ work_order_id: 'WO-9' })
  // Photo a arrives, b gets no reply and ends the first try, c is refused in the second. As b
  // isn't uploaded again, three calls serve both tries.
  api.uploadWorkOrderFile
    .mockResolvedValueOnce({})
    .mockRejectedValueOnce(noReply())
    .mockRejectedValueOnce(new RequestError('too large', 413))
    .mockResolvedValue({})
  const report = {
    ...newReport(crane),
    title: ' 异响 ',
    photos: ['local://1/a.jpg', 'local://2/b.jpg', 'local://3/c.jpg'],
  }
  expect(await send(report)).toBeInstanceOf(Error)
  // What arrived has left the list. Photo b now stands first, the only place where the next try
  // looks for a photo among the attachments.
  expect(report).toMatchObject({ workOrderId: 'WO-9', photos: ['local://2/b.jpg', 'local://3/c.jpg'] })
  // The first photo is on the server; of the second, only the reply got lost.
  api.getWorkOrderAttachments.mockResolvedValue([{ filename: 'a.jpg' }, { filename: 'b.jpg' }])
  expect(await send(report)).toMatchObject({ workOrderId: 'WO-9', photos: { missing: 0, waiting: 1 } })
  expect(api.uploadWorkOrderFile.mock.calls.map(([, photo]) => photo.at(-5))).toEqual(['a', 'b', 'c'])
  expect(api.createWorkOrder.mock.calls).toEqual([
    [
      {
        equipment_id: 'EQ-1',
        title: '异响',
        description: '快速报修：异响',
        priority: 'high',
        type: 'corrective',
      },
    ],
  ])
  expect(store.get('kalvio_home_refresh_version')).toBe(store.get('kalvio_workorders_refresh_version'))
})

test('a report without an answer is looked for before it is created again', async () => {
  const report = { ...newReport(crane), title: '异响' }
  // The reply got lost, the network is there: the user sees a success.
  api.createWorkOrder.mockRejectedValue(noReply())
  // Listed before and after the creation: WO-6 was there already and WO-7 has another title, which
  // leaves WO-8.
  api.getNewestOrders
    .mockResolvedValueOnce(orders('WO-6'))
    .mockResolvedValueOnce(orders('WO-8', 'WO-7', 'WO-6'))
  expect(await send({ ...report })).toMatchObject({ workOrderId: 'WO-8' })

  // Nobody can be asked for a while.
  const lost: RepairReport = { ...report }
  api.getNewestOrders
    .mockResolvedValueOnce(orders('WO-8'))
    .mockRejectedValueOnce(noReply())
    .mockRejectedValueOnce(noReply())
  expect(await send(lost)).toBeInstanceOf(Error)
  expect(await send(lost)).toBeInstanceOf(Error)
  // WO-8 was listed before this report went out, so only WO-9 can be the lost one, though both
  // have the same title.
  api.getNewestOrders.mockResolvedValueOnce(orders('WO-9', 'WO-8'))
  expect(await send(lost)).toMatchObject({ workOrderId: 'WO-9' })
  expect(api.createWorkOrder).toHaveBeenCalledTimes(2)
})

test('a report goes out although nobody can list the orders, and is made once all the same', async () => {
  const report = { ...newReport(crane), title: '异响' }
  api.getNewestOrders.mockRejectedValueOnce(noReply()).mockRejectedValueOnce(noReply())
  api.createWorkOrder.mockRejectedValueOnce(noReply())
  expect(await send(report)).toBeInstanceOf(Error)
  // With no list from before the creation, the age has to decide. WO-9 comes first and has the
  // right title, but is a day old (86,400,000 ms); WO-8 is one second old and is taken.
  const ages = { 'WO-9': 86_400_000, 'WO-8': 1000 }
  const made = Object.entries(ages).map(([work_order_id, age]) => ({
    work_order_id,
    created_at: new Date(Date.now() - age).toISOString(),
  }))
  api.getNewestOrders.mockResolvedValue(made)
  expect(await send(report)).toMatchObject({ workOrderId: 'WO-8' })
  expect(api.createWorkOrder).toHaveBeenCalledTimes(1)
})

test('what was changed after it had arrived is sent only when the user wants both', async () => {
  api.createWorkOrder.mockRejectedValueOnce(noReply()).mockResolvedValue({ work_order_id: 'WO-10' })
  const lost: RepairReport = { ...newReport(crane), title: '异响' }
  await send(lost)
  lost.title = '异响，冒烟'
  // WO-9 has the title as first sent. It matches `tried` but not the changed text, and that
  // difference makes `makeOrder` ask `sendsChanged`.
  api.getNewestOrders.mockResolvedValue(orders('WO-9'))
  // Each send writes into its report, so each answer needs its own; a spread would share the
  // nested `tried`.
  const copy = JSON.parse(JSON.stringify(lost))
  expect(await send(copy, async () => false)).toMatchObject({ workOrderId: 'WO-9' })
  expect(await send(lost, async () => true)).toMatchObject({ workOrderId: 'WO-10' })
})

test('whoever signs in while a report is on its way sends nothing of it', async () => {
  vi.useRealTimers()
  const scope = effectScope()
  const form = scope.run(useReportForm)!
  Object.assign(form.entry.value.report, { equipment: crane, title: '异响', photos: ['local://1/a.jpg'] })
  // The user changes while the order is being made. The next `note` stores `workOrderId` first and
  // then throws, since a photo is left and the owner is no longer at work; `send` turns that into
  // null before any upload.
  api.createWorkOrder.mockImplementation(async () => {
    store.set('kalvio_user', JSON.stringify({ user_id: 'U-2' }))
    return { work_order_id: 'WO-9' }
  })
  expect(await form.send(async () => false)).toBeNull()
  expect(api.uploadWorkOrderFile).not.toHaveBeenCalled()
  await form.open(null)
  expect(form.entry.value.report.title).toBe('')

  // For the first user the draft comes back with its order noted, so another send would go on with
  // the photo alone.
  store.set('kalvio_user', JSON.stringify({ user_id: 'U-1' }))
  await form.open(null)
  expect(form.entry.value.report).toMatchObject({ workOrderId: 'WO-9', photos: ['local://1/a.jpg'] })
  scope.stop()
})

test('an equipment is found by its name and by its numbers, also when one of the two searches fails', async () => {
  const crab = { equipment_id: 'EQ-0320', name: '小车', asset_number: 'A-77' }
  // EQ-3 comes back from the server too, but doesn't contain the text and must be left out.
  api.getEquipments.mockImplementation(async ({ keyword }) => {
    if (!keyword) throw noReply()
    return { rows: [crab, { equipment_id: 'EQ-3', name: '吊钩' }] }
  })
  expect(await searchEquipment('a-77')).toEqual([crab])
  // Nothing matches here, and with one search failed that proves nothing: the error comes out
  // instead of an empty list.
  await expect(searchEquipment('泵')).rejects.toThrow('no reply')
})

test.each([
  [true, '搜索到 1+ 个设备'],
  [false, '搜索到 1 个设备'],
])('a search tells whether there is more than it found: %s', async (more, told) => {
  api.getEquipments.mockResolvedValue({ rows: [crane], more })
  const choice = effectScope().run(useEquipmentChoice)!
  choice.text.value = '吊'
  await vi.advanceTimersByTimeAsync(1000)
  expect(choice.foot.value).toBe(told)
})

test('equipment that was listed is found at once, and stays so while the server is silent', async () => {
  const listed = [crane, { equipment_id: 'EQ-2', name: '二号梯' }]
  // The first call gets the list, later ones a promise that never settles.
  api.getEquipments.mockResolvedValueOnce({ rows: listed }).mockReturnValue(new Promise(() => {}))
  const choice = effectScope().run(useEquipmentChoice)!
  vi.useRealTimers()
  await choice.open()
  vi.useFakeTimers()
  choice.text.value = '号梯'
  // Read without an await after typing, so the row can only come from the list at hand.
  expect(choice.rows.value).toEqual([listed[1]])
  await vi.advanceTimersByTimeAsync(5000)
  expect([choice.busy.value, choice.rows.value]).toEqual([true, [listed[1]]])
})

test('an equipment that was just added can be chosen at once', async () => {
  vi.useRealTimers()
  store.set('kalvio_tenant_id', 'new')
  const choice = effectScope().run(useEquipmentChoice)!
  const open = async (...rows: object[]) => {
    api.getEquipments.mockResolvedValue({ rows })
    await choice.open()
    return choice.rows.value.length
  }
  // An empty list is asked for again, so the crane appears. One with rows is kept: the third open
  // still shows 1 although the server now answers with none.
  expect([await open(), await open(crane), await open()]).toEqual([0, 1, 1])
  tellChanged('equipment')
  expect(await open(crane, { equipment_id: 'EQ-2' })).toBe(2)
})

test('a list that could not be read is not called empty', async () => {
  store.set('kalvio_tenant_id', 'another')
  api.getEquipments.mockRejectedValue(new RequestError('no network'))
  // `mount` attaches nothing to the document by itself; the text in the body is put there by the
  // component, and unmounting clears it for the next test.
  const selector = mount(EquipmentSelector, { props: { open: true } })
  vi.useRealTimers()
  // The phone is asked for an older list, too.
  await vi.waitFor(() => expect(document.body.textContent).toContain(translate('common.loadFailed')), 5000)
  expect(document.body.textContent).not.toContain(translate('common.noData'))
  selector.unmount()
})

test('a report that waits on the phone since a gateway gave up is not told as failed', async () => {
  vi.useRealTimers()
  // A 504 has a status but doesn't count as a refusal: the stored report stays on the phone, and
  // the message has to say so.
  api.createWorkOrder.mockRejectedValue(new RequestError('HTTP 504', 504))
  const drawer = mount(QuickRepairDrawer, { props: { visible: true, initialEquipment: crane } })
  const field = await vi.waitUntil(() => document.querySelector<HTMLTextAreaElement>('.panel textarea'))
  field.value = '异响'
  // Setting `value` fires no event; without this one the report would keep its empty title.
  field.dispatchEvent(new Event('input'))
  await nextTick()
  document.querySelector<HTMLButtonElement>('.panel footer .primary')!.click()
  await vi.waitFor(() => expect(shownToast.value?.text).toBe(translate('repair.kept')))
  drawer.unmount()
})
