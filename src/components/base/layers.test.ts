/*
 * Mounts sheets, questions, fields and forms, works them by taps and keys, and judges them by what
 * the document shows, where the focus is, which toast is up and how the promises settle. A
 * question starts with `confirm`, is drawn by the mounted host, and resolves to a text for yes or
 * to false for no. The stack of screens, the open question and the toast live in modules and
 * outlast a single test, so components are unmounted and the stack is emptied in between. Views
 * and focus follow a change only after a tick or more, which is why nearly every step is awaited
 * before the next check.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { h, nextTick, ref } from 'vue'
import { chooseSource } from '@/composables/asking/choose-source'
import { confirm, openQuestion } from '@/composables/asking/confirm'
import { dropSecondTaps } from '@/platform/screens/double-taps'
import { newScreen, stack, tell } from '@/platform/screens/pages'
import { hideToast, shownToast } from '@/platform/messages/toast'
import { setLocale } from '@/utils/i18n'
import ConfirmHost from './ConfirmHost.vue'
import FormSheet from './FormSheet.vue'
import { useFormScreen } from './form-screen'
import SelectField from './SelectField.vue'
import Sheet from './Sheet.vue'

enableAutoUnmount(afterEach)
afterEach(() => {
  stack.value = []
})

/**
 * Layers stand in the body and not within the mounted wrapper, so they are looked up in the whole
 * document.
 */
const inBody = (selector: string) => document.body.querySelector<HTMLElement>(selector)
const dialog = () => inBody('[role=dialog]')
/**
 * Compares the whole trimmed text. The `!` is for the type only: without a match this is
 * undefined, which the test of queued questions relies on.
 */
const button = (text: string) =>
  [...document.querySelectorAll('button')].find((found) => found.textContent?.trim() === text)!
/**
 * The default target is looked up anew at each call. The event has to bubble, or listeners further
 * up than the dialog would never hear it.
 */
const press = (key: string, target = dialog()) =>
  target!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
const host = () => mount(ConfirmHost, { attachTo: document.body })

it('keeps a question open while its action runs, and after it failed', async () => {
  await setLocale('zh-CN')
  host()
  // Each run replaces `finish` by its own resolver, so it ends the latest run only.
  let finish = (_: boolean) => {}
  const run = vi.fn(() => new Promise<boolean>((resolve) => (finish = resolve)))
  const answer = confirm({ title: 'Close?', ok: 'Yes', input: { required: true }, run })
  await nextTick()
  // A tap too early says what is missing.
  button('Yes').click()
  await vi.waitFor(() => expect(inBody('[role=alert]')).not.toBeNull())
  expect(run).not.toHaveBeenCalled()

  const text = inBody('textarea') as HTMLTextAreaElement
  // The spaces around the word show that the answer is trimmed: both `run` and the promise get
  // 'worn'.
  text.value = ' worn '
  text.dispatchEvent(new Event('input'))
  await nextTick()
  button('Yes').click()
  await nextTick()
  press('Escape')
  expect(shownToast.value?.text).toBe('提交中...')
  // Without this the toast left by the Escape key would satisfy the next check, even if the cancel
  // button said nothing.
  hideToast()
  button('取消').click()
  await nextTick()
  expect(dialog()).not.toBeNull()
  // It can't be closed, but no tap is dead.
  expect(shownToast.value?.text).toBe('提交中...')

  // An action that resolves to false has failed: the question stops being busy but stays, and its
  // button can start a second run.
  finish(false)
  await vi.waitFor(() => expect(inBody('[aria-busy]')).toBeNull())
  button('Yes').click()
  // Works only because the click calls `run` before it returns. `finish` would otherwise still be
  // the resolver of the first run, which is settled, and the answer would never come.
  finish(true)
  expect(await answer).toBe('worn')
  // One failed run and one that succeeded: the early tap without a text isn't among them.
  expect(run).toHaveBeenCalledTimes(2)
  expect(run).toHaveBeenCalledWith('worn')
})

// Both ways to leave, each with both outcomes: with `leaveAtOnce` the question can be closed as
// soon as its action runs, otherwise after 8000 ms.
it.each([
  { leaveAtOnce: true, closesAfter: 0, succeeds: true },
  { leaveAtOnce: true, closesAfter: 0, succeeds: false },
  { leaveAtOnce: false, closesAfter: 8000, succeeds: true },
  { leaveAtOnce: false, closesAfter: 8000, succeeds: false },
])('leaves nobody in front of a question whose action takes long: %j', async (row) => {
  await setLocale('zh-CN')
  // Has to come before the question is asked, so that its waiting runs on the fake clock. The real
  // one returns even when a check fails.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  host()
  let finish = (_: boolean) => {}
  const run = () => new Promise<boolean>((resolve) => (finish = resolve))
  const { leaveAtOnce, closesAfter, succeeds } = row
  const answer = confirm({ title: 'Approve?', ok: 'Yes', cancel: 'No', run, leaveAtOnce, maskCloses: false })
  await nextTick()
  // With `maskCloses: false` this tap must do nothing. Had it closed the question, there would be
  // no button left for the next tap.
  inBody('.mask')!.click()
  button('Yes').click()
  await nextTick()
  // During the wait the cancel button leaves the question open; only when the time is over does a
  // button to close it appear.
  if (closesAfter) {
    button('No').click()
    expect(openQuestion.value).not.toBeNull()
    await vi.advanceTimersByTimeAsync(closesAfter)
  }
  // What is on its way can't be taken back.
  button('关闭').click()
  await nextTick()
  expect(openQuestion.value).toBeNull()
  finish(succeeds)
  await flushPromises()
  // What failed unseen is asked again.
  expect(openQuestion.value !== null).toBe(!leaveAtOnce && !succeeds)
  // Ends the question that came back in the last row, as its promise would stay pending. In the
  // other rows none is open, and nothing happens.
  void openQuestion.value?.answer(false)
  // Gives '' for an action that succeeded, the answer of a question without a text field, and
  // false for one that failed.
  expect(await answer).toBe(succeeds && '')
})

it('tells why a form with all its fields filled in is not sent', async () => {
  const onSubmit = vi.fn()
  // `okDisabled` holds the reason itself. The button must still take clicks, as a natively
  // disabled one would swallow the tap and explain nothing.
  const props = { open: true, title: 'Cost', ok: 'Save', okDisabled: 'A price above 0', onSubmit }
  mount(FormSheet, { props, attachTo: document.body })
  button('Save').click()
  await vi.waitFor(() => expect(shownToast.value?.text).toBe('A price above 0'))
  expect(onSubmit).not.toHaveBeenCalled()
})

it('puts a form aside that is sent to a silent server, and shows it again when that fails', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const onClose = vi.fn()
  const props = { open: true, title: 'Cost', unsaved: true, onClose }
  const form = mount(FormSheet, { props, attachTo: document.body })
  await form.setProps({ busy: true })
  // Too early: the form is still being sent, and less than 8000 ms have passed, so Escape leaves
  // it open.
  press('Escape')
  expect(dialog()).not.toBeNull()
  await vi.advanceTimersByTimeAsync(8000)
  press('Escape')
  await nextTick()
  expect(dialog()).toBeNull()
  // Stands for another field in which the user has gone on typing while the form is out of sight.
  const other = document.body.appendChild(document.createElement('input'))
  other.focus()
  // No longer busy but still unsaved means that sending has failed. The form waits as long as the
  // other field has the focus, here 3000 ms, and returns within a second after that is gone.
  await form.setProps({ busy: false })
  await vi.advanceTimersByTimeAsync(3000)
  expect(dialog()).toBeNull()
  other.remove()
  await vi.advanceTimersByTimeAsync(1000)
  expect(dialog()).not.toBeNull()
  // Putting the form aside isn't closing it: its owner hears nothing and keeps it open, which is
  // what lets it come back.
  expect(onClose).not.toHaveBeenCalled()

  // It has arrived, and the form stays for another entry.
  await form.setProps({ busy: true })
  await vi.advanceTimersByTimeAsync(8000)
  press('Escape')
  // No longer busy and nothing unsaved means that it arrived. The form that was put aside now
  // reports its closing, once, instead of coming back.
  await form.setProps({ busy: false, unsaved: false })
  await vi.advanceTimersByTimeAsync(0)
  expect(onClose).toHaveBeenCalledOnce()
})

it('answers one question after the other, and no when the screen is left', async () => {
  const screen = newScreen('index')
  stack.value = [screen]
  host()
  const first = confirm({ title: 'First', ok: 'One' })
  const second = confirm({ title: 'Second', ok: 'Two' })
  const source = chooseSource({ title: 'Photo', camera: 'Camera', album: 'Album' })
  await nextTick()
  // The second question waits undrawn until the first is answered.
  expect(button('Two')).toBeUndefined()
  button('One').click()
  expect(await first).toBe('')
  await nextTick()
  expect(button('Two')).toBeDefined()
  // Leaving the screen settles what is still waiting, each in its own way of saying no: false for
  // a question, null for a choice of source.
  tell(screen, 'unload')
  expect([await second, await source]).toEqual([false, null])
})

it('hides a layer with its screen, and takes the focus again when that comes back', async () => {
  const screen = newScreen('index')
  stack.value = [screen]
  mount(Sheet, { props: { open: true, title: 'Order', screen }, attachTo: document.body })
  await nextTick()
  // A covered layer stays in the document and is only hidden by an inline style, on itself or on
  // something around it. So `dialog()` finds it in both states.
  const isHidden = () => dialog()!.closest('[style*="display: none"]') !== null
  expect(isHidden()).toBe(false)
  stack.value = [screen, newScreen('profile')]
  await nextTick()
  expect(isHidden()).toBe(true)
  // Takes the focus away by hand, so that finding it on the dialog later proves that it was set
  // again.
  dialog()!.blur()
  stack.value = [screen]
  await flushPromises()
  expect(document.activeElement).toBe(dialog())
})

it('gives the focus back to where it was', async () => {
  const opener = document.body.appendChild(document.createElement('button'))
  opener.focus()
  // Mounted closed, as the layer notes what has the focus at the moment it opens: by then that
  // must be the button.
  const sheet = mount(Sheet, { props: { open: false, title: 'Order' }, attachTo: document.body })
  await sheet.setProps({ open: true })
  // `useLayer` waits a tick after opening before it moves the focus, hence one more than
  // `setProps` awaits.
  await nextTick()
  expect(document.activeElement).toBe(dialog())
  press('Escape')
  // Escape only asks for closing. The sheet stays until its owner sets `open` to false, and only
  // then does the focus go back.
  expect(sheet.emitted('close')).toHaveLength(1)
  await sheet.setProps({ open: false })
  expect(document.activeElement).toBe(opener)
})

it('keeps no closed layer in memory', async () => {
  setFlagsFromString('--expose-gc')
  // The flag acts on contexts created after it is set, so `gc` is fetched from a new one.
  const collectGarbage = runInNewContext('gc') as () => void
  const sheet = mount(Sheet, { props: { open: false, title: 'Order' }, attachTo: document.body })
  // The panel is held strongly only inside this call; what leaves it is a weak reference, which
  // doesn't keep it alive.
  const openOnce = async () => {
    await sheet.setProps({ open: true })
    const panel = new WeakRef(dialog()!)
    await sheet.setProps({ open: false })
    return panel
  }
  const first = await openOnce()
  // The latest may still be held by what has just run.
  for (let more = 0; more < 2; more += 1) await openOnce()
  // Tries again and again, since an engine needn't free an object at the first request, nor while
  // the running job has looked at it through its reference.
  await vi.waitFor(() => {
    collectGarbage()
    // Hands a boolean to `expect` and not the element, which a failed check could otherwise hold
    // on to.
    expect(first.deref() === undefined).toBe(true)
  })
})

it('leaves only the uppermost layer within reach, whichever opened last', async () => {
  const layer = (title: string, level: 'sheet' | 'dialog') =>
    mount(Sheet, { props: { open: true, title, level }, attachTo: document.body })
  const reached = () => [...document.querySelectorAll('.layer:not([inert]) h2')].map((one) => one.textContent)
  layer('Form', 'sheet')
  const question = layer('Question', 'dialog')
  await flushPromises()
  // Opened last, but a sheet ranks below a dialog, so the question stays within reach. Once that
  // closes, two sheets are left, and the one later in the document wins: Late, not Form.
  layer('Late', 'sheet')
  await flushPromises()
  expect(reached()).toEqual(['Question'])
  await question.setProps({ open: false })
  expect(reached()).toEqual(['Late'])
})

it('opens one list at a time and tells also of the entry that is chosen already', async () => {
  const options = [
    { value: 'a', label: 'A' },
    { value: 'b', label: 'B' },
  ]
  const field = () => mount(SelectField, { props: { modelValue: 'a', options }, attachTo: document.body })
  const [type, status] = [field(), field()]
  await type.get('.box').trigger('click')
  expect(type.findAll('[role=option]')).toHaveLength(2)
  // Only one dropdown is open in the whole app, so opening the second field closes the first
  // without a tap elsewhere.
  await status.get('.box').trigger('click')
  expect(type.find('[role=option]').exists()).toBe(false)
  await status.get('[role=option]').trigger('click')
  // The value was 'a' before, so nothing changes, yet the tap is reported: one event with the
  // option as its only argument.
  expect(status.emitted('pick')).toEqual([[options[0]]])
  expect(status.find('[role=option]').exists()).toBe(false)
})

it('tells places of one name apart, also when it is closed', async () => {
  const hall = { label: '1号车间' }
  const options = [
    { value: 'a', label: '北厂' },
    { ...hall, value: 'a1', parentId: 'a' },
    { value: 'b', label: '南厂' },
    { ...hall, value: 'b1', parentId: 'b' },
  ]
  const field = mount(SelectField, { props: { modelValue: 'b1', options }, attachTo: document.body })
  // The label alone would fit both halls; the name of the parent, found by `parentId`, tells them
  // apart.
  expect(field.get('.box').text()).toBe('1号车间 · 南厂')
  await field.get('.box').trigger('click')
  expect(field.findAll('[role=option]')[1]!.text()).toContain('1号车间 · 北厂')
})

it('says that a list could not be loaded also to whoever searches in it', async () => {
  const texts = { noMatch: 'no such warehouse', empty: 'not loaded' }
  const field = mount(SelectField, {
    props: { modelValue: '', options: [], search: 'local', ...texts },
    attachTo: document.body,
  })
  await field.get('.box').trigger('click')
  await field.get('input').setValue('a')
  expect(field.get('.panel').text()).toBe('not loaded')
  // The typed 'a' stays in the field. Now there is an entry, 'B', that doesn't match it, so the
  // text changes from the one for an empty list to the one for a vain search.
  await field.setProps({ options: [{ value: 'b', label: 'B' }] })
  expect(field.get('.panel').text()).toBe('no such warehouse')
})

it('gives the back key to an open list, not to the screen', async () => {
  const screen = newScreen('index')
  stack.value = [screen]
  const field = mount(SelectField, {
    props: { modelValue: '', options: [{ value: 'a', label: 'A' }] },
    attachTo: document.body,
  })
  await field.get('.box').trigger('click')
  // Calls what the field has registered with its screen for the back key. Closing must also take
  // the entry out again, or a later press would be spent on a list that is gone.
  for (const close of screen.sheets) close()
  await nextTick()
  expect(field.find('[role=option]').exists()).toBe(false)
  expect(screen.sheets.size).toBe(0)
})

it('lists what the server found, and the options again when the search is emptied', async () => {
  const text = ref('')
  const rows = ref([{ value: 'x', label: 'Found' }])
  // Has just the members that the field needs here; `as never` gets it past the full type.
  const search = { text, rows, searching: ref(false), now: async () => {}, clear: () => (text.value = '') }
  const options = [{ value: 'a', label: 'A' }]
  const field = mount(SelectField, {
    props: { modelValue: '', options, search: search as never },
    attachTo: document.body,
  })
  const listed = () => field.findAll('[role=option] .words').map((found) => found.text())
  await field.get('.box').trigger('click')
  expect(listed()).toEqual(['A'])
  await field.get('input').setValue('f')
  expect(listed()).toEqual(['Found'])
  // This tap closes the list, and closing empties the search, so that the next opening starts with
  // the options.
  await field.get('.box').trigger('click')
  expect(text.value).toBe('')
})

it('keeps the focus when it shows something else than what had it', async () => {
  const more = ref(true)
  const slots = { default: () => (more.value ? h('button', 'Next') : 'Last') }
  const sheet = mount(Sheet, { props: { open: true, title: 'One' }, slots, attachTo: document.body })
  await nextTick()
  button('Next').focus()
  // The button that has the focus disappears, which drops the focus to the body. The update hook
  // in `useLayer` then moves it to the panel.
  more.value = false
  await sheet.setProps({ title: 'Two' })
  expect(document.activeElement).toBe(dialog())
})

it('asks before a half-filled form is thrown away, once', async () => {
  await setLocale('zh-CN')
  host()
  const sheet = mount(Sheet, {
    props: { open: true, title: 'Parts', unsaved: true },
    attachTo: document.body,
  })
  await nextTick()
  const answer = async (text: string) => {
    // Two taps before anything is drawn must lead to one question. A second one would still be
    // waiting after the answer and upset the next round.
    inBody('.mask')!.click()
    inBody('.mask')!.click()
    await nextTick()
    button(text).click()
    await flushPromises()
  }
  await answer('继续填写')
  expect(sheet.emitted('close')).toBeUndefined()
  await answer('放弃')
  expect(sheet.emitted('close')).toHaveLength(1)
})

it('asks before a form is thrown away, but lets its user go on while it is sent', async () => {
  const busy = ref(true)
  const discard = vi.fn()
  const keep = vi.fn()
  // `useFormScreen` injects and watches, so it has to run in a component's setup; its result is
  // handed out through this variable.
  let leave = async () => {}
  mount({
    setup() {
      leave = useFormScreen(() => true, discard, { busy, leave: keep })
      return () => null
    },
  })
  await leave()
  // While it is sent, `leave` goes to `keep` and asks nothing.
  expect([keep.mock.calls.length, openQuestion.value]).toEqual([1, null])
  busy.value = false
  const leaving = leave()
  // No host is mounted: the question is open as soon as `leave` is called and is answered
  // directly. Yes leads to `discard`, and `keep` stays at one call.
  await openQuestion.value!.answer(true)
  await leaving
  expect([keep.mock.calls.length, discard.mock.calls.length]).toEqual([1, 1])
})

it('closes what stands above a form before the form, also when it was begun in there', async () => {
  const screen = newScreen('index')
  stack.value = [screen]
  const isStarted = ref(false)
  const sheet = { open: true, title: 'Note' }
  const Form = {
    setup() {
      useFormScreen(
        () => isStarted.value,
        () => {},
      )
      return () => h(Sheet, sheet)
    },
  }
  mount(Form, { attachTo: document.body })
  // At first only the sheet is registered, as the form has nothing entered yet. Its function is
  // kept to recognise it later.
  const [closeSheet] = screen.sheets
  isStarted.value = true
  await nextTick()
  expect(screen.sheets.size).toBe(2)
  // The form registers second but as the lowest, so it goes before the sheet in the set, and the
  // last entry is the one to close first.
  expect([...screen.sheets].at(-1)).toBe(closeSheet)
})

it('takes taps at once only when it opens at once after one', async () => {
  // A fixed clock: the click falls at 1000, and the sheet opens 20 ms and then 600 ms after it.
  const now = vi.spyOn(performance, 'now').mockReturnValue(1000)
  onTestFinished(() => now.mockRestore())
  dropSecondTaps()
  const sheet = mount(Sheet, { props: { open: false, title: 'Cost' } })
  // `detail: 1` makes it look like a real tap; a click made by `click()` has 0.
  document.body.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  const takesTaps: boolean[] = []
  for (const at of [1020, 1600]) {
    now.mockReturnValue(at)
    await sheet.setProps({ open: true })
    takesTaps.push(dialog()!.parentElement!.matches('.at-once'))
    await sheet.setProps({ open: false })
  }
  expect(takesTaps).toEqual([true, false])
})
