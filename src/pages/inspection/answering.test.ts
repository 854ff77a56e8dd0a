/*
 * Mounts the whole inspection screen over a mocked api, works it by taps and typing, and looks at
 * what it shows and what it sends. `open` prepares one order and waits for its items; tests of a
 * group mount the screen themselves and must store it in `screen`, which is closed after each
 * test. The defaults set before each test answer for a quiet server, and a test overrides them
 * before the step that should meet the change. `open` counts up `number`, so that what the phone
 * keeps of one order isn't met by the next.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import * as store from '@/platform/storage/store'
import { shownToast } from '@/platform/messages/toast'
import { newScreen, stack } from '@/platform/screens/pages'
import { mountScreen, type TestScreen } from '@/platform/test-screen'
import { RequestError } from '@/utils/api'
import { ensureTexts } from '@/utils/i18n'
import { currentOwner } from '@/utils/session/owner'
import { readChecklist } from './checklist/reading'
import inspection from './inspection.vue'
import { changeDraft, loadDraft } from './saving/draft-store'
import { saveInspectionSnapshot } from './saving/snapshot'

/** The whole screen, as somebody fills it in. */
const api = vi.hoisted(() => ({
  getWorkOrder: vi.fn(),
  getGroupWorkOrders: vi.fn(),
  getWorkOrderChecklist: vi.fn(),
  getChecklistDraft: vi.fn(),
  saveChecklistDraft: vi.fn(),
  getWorkOrderAttachments: vi.fn(),
  getWorkOrderMaterials: vi.fn(),
  completeGroupChecklist: vi.fn(),
  apiRequest: vi.fn(),
}))
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), ...api }))

let screen: TestScreen
let number = 0

beforeAll(() => ensureTexts())
beforeEach(() => {
  // Whoever has sent something looks again later: not after the end of a test.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  // Forgets the calls, so that lastCall can't stem from the test before. Implementations outlast
  // this, which is why the defaults are set again below.
  vi.clearAllMocks()
  store.set('kalvio_token', 'T')
  vi.spyOn(console, 'log').mockReturnValue()
  vi.stubGlobal('fetch', async () => Response.json([]))
  api.getWorkOrder.mockResolvedValue({ status: 'in-progress', title: 'QD-01' })
  api.getGroupWorkOrders.mockResolvedValue([])
  api.getChecklistDraft.mockResolvedValue({})
  api.saveChecklistDraft.mockResolvedValue({})
  api.getWorkOrderAttachments.mockResolvedValue([])
  api.getWorkOrderMaterials.mockResolvedValue([])
  api.apiRequest.mockResolvedValue([])
})
afterEach(() => {
  // Closed while the fake clock is still in place; timers pending on it never fire after the
  // change to the real one.
  screen.close()
  vi.useRealTimers()
})

/**
 * Items get the ids 1, 2, 3 and so on, unless one brings its own.
 */
async function open(...items: object[]) {
  api.getWorkOrderChecklist.mockResolvedValue(items.map((item, at) => ({ item_id: at + 1, ...item })))
  screen = mountScreen(inspection, 'inspection', { workOrderId: `WO-${++number}` })
  // Only elements within the document can take the focus, and several tests look at
  // document.activeElement.
  document.body.append(screen.wrapper.element)
  await vi.waitFor(() => expect(screen.wrapper.findAll('.item')).toHaveLength(items.length))
}

/** Of an item, counted from 0. */
const itemIn = (at: number) => screen.wrapper.findAll('.item')[at]!
/** The lowest one that is called so. */
const button = (name: string) =>
  screen.wrapper
    .findAll('button')
    .filter((one) => one.text() === name || one.attributes('aria-label')?.includes(name))
    .at(-1)!
const tap = (name: string) => button(name).trigger('click')
const chosen = () => screen.wrapper.findAll('[aria-checked=true]').map((one) => one.text())

/** Saves, and looks at what the server gets of the items. */
async function untilSent(...items: object[]) {
  await tap('保存')
  // The lists must be equally long to match, so an item of no interest still needs its {}.
  await vi.waitFor(() => expect(api.saveChecklistDraft.mock.lastCall?.[1].checklist).toMatchObject(items))
}

it.each(['0,4', '０．４', '0.4 '])('sends the verdict that shows, however "%s" was typed', async (typed) => {
  await open({ type: 'numeric', min: 0.5 })
  const input = itemIn(0).get('input')
  await input.trigger('focusin')
  await input.setValue(typed)
  // However it was typed, the value is read as 0.4. That is below the minimum of 0.5, so a verdict
  // shows before anybody has tapped one.
  expect(chosen()).toEqual(['磨损'])
  await tap('正常')
  // The tapped verdict goes before the one judged from the limit, and the value is sent in its
  // plain form.
  await untilSent({ result_value: '0.4', verdict: 'normal' })
  expect(chosen()).toEqual(['正常'])
})

it.each([
  ['the reason why it does not apply', ['不适用', '不适用'], 'textarea.remark'],
  ['the photo of what is to be replaced', ['更换'], '.photos button'],
  ['the value', [], 'input'],
])('leads to %s when that is missing', async (_, taps, place) => {
  // Each case leaves one gap and expects the focus where it can be filled. Without any tap that is
  // the required value itself.
  await open({ type: 'numeric', min: 0.5, required: true })
  for (const name of taps) await tap(name)
  await tap('提交')
  await vi.waitFor(() => expect(document.activeElement).toBe(itemIn(0).get(place).element))
})

it('keeps an answer that the server tells by its outcome alone until there is another one', async () => {
  await open({ type: 'select', options: ['正常', '异常'], result: 'pass' }, { type: 'text' })
  await itemIn(0).get('[data-one-tap]').trigger('click')
  await itemIn(0).get('textarea.remark').setValue('已擦净')
  // Only the remark was added, yet the outcome has to be sent again, or the known answer would be
  // lost with it.
  await untilSent({ result: 'pass', remark: '已擦净', completed: true }, {})
  await tap('异常')
  await untilSent({ result: 'fail', result_value: '异常' }, {})
})

it('shows what a colleague enters in an item, but for the field with the cursor', async () => {
  await open({ type: 'numeric', min: 0.5 })
  await tap('备注')
  const remark = itemIn(0).get<HTMLTextAreaElement>('textarea.remark')
  await remark.trigger('focusin')
  await remark.setValue('有油')
  // Entries for three fields of the same item: verdict, remark and photo. Only the remark clashes
  // with what is being typed here.
  const theirs = {
    'verdict x': { at: 1, says: 'replace' },
    'remark x': { at: 2, says: '已停机' },
    'photo:1 ': { at: 3, says: { url: '/media/a.jpg' } },
  }
  api.getChecklistDraft.mockResolvedValue({ checklist: [{ item_id: 1, _entries: theirs }] })
  // Saving also brings in what the server has meanwhile, so the verdict changes without the screen
  // being opened again.
  await tap('保存')
  await vi.waitFor(() => expect(chosen()).toEqual(['更换']))
  expect(itemIn(0).findAll('.photos img')).toHaveLength(1)
  // Their remark is held back while the cursor is in the field.
  expect(remark.element.value).toBe('有油')
  await remark.setValue('有油污')
  await remark.trigger('focusout')
  // Once the field is left, both remarks are kept on lines of their own. They are sorted here
  // because their order doesn't matter.
  await vi.waitFor(() => expect(remark.element.value.split('\n').toSorted()).toEqual(['已停机', '有油污']))
})

it('judges by a limit that was lowered since the phone had kept it, once the network is back and the field is left', async () => {
  // The id that `open` will give next: the snapshot has to be stored under it beforehand.
  const [workOrderId, type, title] = [`WO-${number + 1}`, 'numeric', '电机温度']
  const checklist = readChecklist([{ item_id: 1, type, title, max: 80 }])
  await saveInspectionSnapshot({ workOrderId, workOrder: null, checklist, savedAt: '' }, currentOwner())
  // Keeps failing until it is replaced below, so the screen starts from the snapshot with its
  // limit of 80. The checklist from the server already says 60.
  api.getWorkOrder.mockRejectedValue(new RequestError('no network'))
  await open({ type, title, max: 60 })
  await tap('备注')
  await itemIn(0).get('textarea.remark').setValue('有油')
  const input = itemIn(0).get<HTMLInputElement>('input')
  await input.trigger('focusin')
  await input.setValue('70')
  api.getWorkOrder.mockResolvedValue({ status: 'in-progress' })
  dispatchEvent(new Event('online'))
  const sent = (verdict: string) =>
    vi.waitFor(() =>
      expect(api.saveChecklistDraft.mock.lastCall?.[1].checklist).toMatchObject([
        { result_value: '70', remark: '有油', verdict },
      ]),
    )
  // 70 is normal by the old limit of 80, and the cursor is still in the field.
  await sent('normal')
  await vi.advanceTimersByTimeAsync(3000)
  expect(chosen()).toEqual(['正常'])
  // Leaving the field lets the new limit count: 70 is above 60, so the verdict turns to 'replace'
  // and is sent without a tap on save.
  await input.trigger('focusout')
  await vi.advanceTimersByTimeAsync(3000)
  // A group is submitted with what the server has.
  await sent('replace')
  expect(chosen()).toEqual(['更换'])
  // The very same element: the new checklist must not rebuild the field that somebody is typing
  // in.
  expect(itemIn(0).get('input').element).toBe(input.element)
  expect(input.element.value).toBe('70')
})

it('shows a remark that is being typed as nothing else, also in the plain list', async () => {
  await open({ type: 'text', category_id: 'A' }, { type: 'text', category_id: 'B' })
  await tap('列表')
  await itemIn(0).get('[data-one-tap]').trigger('click')
  await itemIn(0).get('textarea.remark').setValue('已擦净')
  expect(itemIn(0).text()).not.toContain('标准')
})

it('says that it was submitted, in place of the buttons for it', async () => {
  api.getWorkOrder.mockResolvedValue({ status: 'completed' })
  await open({ type: 'text', value: '正常' })
  const foot = screen.wrapper.get('footer')
  expect(foot.text()).toContain('点检已完成')
  // Compares the whole list of buttons, so one for saving or submitting that was left over would
  // fail here.
  expect(foot.findAll('button').map((one) => one.text())).toEqual(['添加发现'])
})

it('keeps what never got into an order when the rest of its group is submitted', async () => {
  const owner = currentOwner()
  const entered = { item_id: 1, check_type: 'text', photos: [], result_value: '坏' }
  const checklist = [{ ...entered, _entries: { 'value here': { at: 1, says: '坏' } } }]
  // An answer of this phone that the server doesn't know is stored before the screen opens; the
  // server's own value for the item is another one.
  await changeDraft('LATE', owner, () => ({ workOrder: null, checklist, savedAt: '1' }))
  api.getWorkOrderChecklist.mockResolvedValue([{ item_id: 1, type: 'text', value: '好' }])
  screen = mountScreen(inspection, 'inspection', { groupId: 'G', ids: 'FIRST,LATE' })
  await vi.waitFor(() => expect(button('整组提交(2/2)')).toBeDefined())
  // A colleague is faster with one of them.
  api.getWorkOrder.mockImplementation(async (id) => ({ status: id === 'LATE' ? 'completed' : 'in-progress' }))
  const results = ['FIRST', 'LATE'].map((work_order_id) => ({ work_order_id, success: true }))
  api.completeGroupChecklist.mockResolvedValue({ success: true, results })
  await tap('整组提交(2/2)')
  await vi.waitFor(() => expect(openQuestion.value).not.toBeNull())
  void openQuestion.value!.answer(true)
  await vi.waitFor(() => expect(api.completeGroupChecklist).toHaveBeenCalledTimes(2))
  await vi.waitFor(() => expect(button('整组提交')).toBeUndefined())
  const late = [{ text: expect.stringContaining('坏') }]
  // The answer that came too late for its order is not dropped: it stays in the draft under
  // `late`, as a text.
  expect((await loadDraft('LATE', owner))?.draft).toMatchObject({ late })
})

it('opens the field of a text by a tap on its name', async () => {
  await open({ type: 'text' })
  await tap('点检结果说明')
  await vi.waitFor(() => expect(document.activeElement).toBe(itemIn(0).get('.answer textarea').element))
})

it('tells what it has filled in where that covers no answer', async () => {
  // The draft answers the first of two items, so one is left for the button that sets the rest to
  // normal.
  api.getChecklistDraft.mockResolvedValue({
    checklist: [{ item_id: 1, value: '有油' }],
    savedAt: '2026-03-01',
  })
  await open({ type: 'text' }, { type: 'text' })
  await vi.waitFor(() =>
    expect(shownToast.value).toMatchObject({ text: expect.stringContaining('草稿'), position: 'top' }),
  )
  await tap('本机构全部正常 (1)')
  await vi.waitFor(() =>
    expect(shownToast.value).toMatchObject({ text: expect.stringContaining('（1）'), position: undefined }),
  )
  // With nothing left the button only looks unready: it can still be tapped, and then says why
  // nothing happens.
  await vi.waitFor(() => expect(button('本机构全部正常 (0)').classes()).toContain('unready'))
  await tap('本机构全部正常 (0)')
  await vi.waitFor(() => expect(shownToast.value?.text).toBe('没有可设为正常的未录入项'))
})

it.each(['parts form', 'notice'])(
  'goes on when a machine is all normal, but not under a %s that was opened meanwhile',
  async (above) => {
    // Joined by commas, as the page expects its ids. The numbers keep the second case from meeting
    // what was filled in by the first.
    const ids = ['SPINDLE', 'MAGAZINE', 'PUMP'].map((id) => `${id}-${++number}`).join()
    api.getWorkOrderChecklist.mockResolvedValue([{ item_id: 1, type: 'text' }])
    screen = mountScreen(inspection, 'inspection', { groupId: 'G', ids })
    const place = () => screen.wrapper.get('nav small').text()
    const left = (count: number) =>
      vi.waitFor(() => expect(button(`本机构全部正常 (${count})`)).toBeDefined())
    await left(1)
    await tap('本机构全部正常 (1)')
    // Setting the last open item to normal leads to the next machine without another tap.
    await vi.waitFor(() => expect(place()).toContain('2 / 3'))

    await left(1)
    let answer = (_: object) => {}
    // Holds the answer back until `answer` is called, so that the form or the notice opens between
    // the tap and the move to the next machine.
    api.getChecklistDraft.mockReturnValue(new Promise((resolve) => (answer = resolve)))
    await tap('本机构全部正常 (1)')
    if (above === 'notice') screen.cover()
    else await tap('添加用料')
    answer({})
    await left(0)
    // Lets a move that was started by mistake happen before the place is checked.
    await flushPromises()
    expect(place()).toContain('2 / 3')
  },
)

it('goes on with the next order of a group when the one on the screen turns out to be cancelled', async () => {
  api.getWorkOrderChecklist.mockResolvedValue([{ item_id: 1, type: 'text' }])
  screen = mountScreen(inspection, 'inspection', { groupId: 'G', ids: 'GONE,LEFT' })
  await vi.waitFor(() => expect(screen.wrapper.get('nav small').text()).toContain('1 / 2'))
  // Changed only after the screen has shown the first order, so the cancellation is noticed while
  // somebody is at work on it.
  api.getWorkOrder.mockImplementation(async (id) => ({ status: id === 'GONE' ? 'cancelled' : 'in-progress' }))
  api.getGroupWorkOrders.mockResolvedValue([
    { work_order_id: 'GONE', status: 'cancelled' },
    { work_order_id: 'LEFT', status: 'in-progress' },
  ])
  // Parts that are chosen meanwhile are booked on the one for which their form was opened.
  await tap('添加用料')
  const place = () => screen.wrapper.get('nav small').text()
  // Nobody taps anything: the screen has to find out by itself as time passes.
  await vi.advanceTimersByTimeAsync(30_000)
  // A notice is opened above it, and closed again.
  const before = stack.value
  // Puts another screen on top and then brings the old stack back. That return must not move the
  // order on while the parts form is open.
  stack.value = [...before, newScreen('index')]
  await flushPromises()
  stack.value = before
  await vi.advanceTimersByTimeAsync(1000)
  // One order is left in the group and the one on the screen is not among them, hence place 0 of
  // 1.
  expect(place()).toBe('0 / 1')
  document.querySelector<HTMLElement>('[role=dialog] .icon-button')!.click()
  // Only the closing of the form lets the screen go on to LEFT.
  await vi.waitFor(() => expect(place()).toBe('1 / 1'))
  expect(shownToast.value?.text).toBe('QD-01：已取消')
})

it('says of each control to which item it belongs, once the item was named', async () => {
  const types = ['numeric', 'text', 'select', 'photo', 'signature']
  await open(...types.map((type) => ({ type, title: `检查 ${type}`, photo_required_when: 'always' })))
  await tap('不适用：检查 text')
  for (const [at, type] of types.entries()) {
    // The title comes first in the document and is split off. Single radios are left out, as the
    // group around them carries the name of the item.
    const [first, ...controls] = itemIn(at).findAll(
      '.title, button:not([role=radio]), input, [role=radiogroup]',
    )
    expect(first!.classes()).toContain('title')
    expect(controls.length).toBeGreaterThan(1)
    // The markup is given as the message, so that a failure shows which control lacks the name.
    for (const one of controls) expect(one.attributes('aria-label'), one.html()).toContain(`检查 ${type}`)
  }
  await tap('不适用：检查 text')
  // The button was tapped twice by now and has to end up pressed: the two taps must not cancel
  // each other.
  expect(button('不适用：检查 text').attributes('aria-pressed')).toBe('true')
})
