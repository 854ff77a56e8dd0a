/*
 * Exercises signing for a day's work at three levels: the form by itself, the list of signed
 * records, and the whole screen with both. The calls for signatures and orders are mocked, while
 * drafts go through the real OfflineStorage, which is emptied before each test. Fake timers are
 * the default, so tests push waiting work on with runAllTimersAsync; those that mount the screen
 * or follow a draft through several forms switch back to real timers first. Unless a test says
 * otherwise, nothing is signed yet and there are no orders.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import OlderStrip from '@/components/base/OlderStrip.vue'
import SignaturePad from '@/components/signature-pad/SignaturePad.vue'
import { openQuestion } from '@/composables/asking/confirm'
import { toast } from '@/platform/messages/toast'
import { mountScreen } from '@/platform/test-screen'
import {
  addSignature,
  getPendingSignatures,
  getSignature,
  getSignatureCards,
  getSignatures,
} from '@/utils/api'
import { OfflineStorage } from '@/utils/offline-storage'
import { setLocale } from '@/utils/i18n'
import { RequestError } from '@/utils/server/request-error'
import { useSignForm } from './form'
import { useSigned } from './lists'
import ServiceSignature from './service-signature.vue'

// Lets a test read the message that the user would get.
vi.mock('@/platform/messages/toast', () => ({ toast: vi.fn() }))
vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  addSignature: vi.fn(),
  getPendingSignatures: vi.fn(),
  getSignature: vi.fn(),
  getSignatureCards: vi.fn(),
  getSignatures: vi.fn(async () => []),
}))

const day = { customer_id: 'C-1', technician_id: 'U-1', service_date: '2026-05-04' }
const isLeft = () => false
/**
 * The scope stands in for a component, so that the form's watchers have an owner; nothing stops it
 * here.
 */
const newForm = () => effectScope().run(useSignForm)!

// The storage is emptied before the timers are faked, so that this can't hang on a timer nobody
// advances. getSignature then returns the first record of the latest getSignatures reading, which
// keeps list and detail in step.
beforeEach(async () => {
  await OfflineStorage.clearAll()
  vi.useFakeTimers()
  vi.mocked(getSignatureCards).mockResolvedValue([])
  vi.mocked(getSignatures).mockResolvedValue([])
  // The one that was listed last.
  vi.mocked(getSignature).mockImplementation(
    async () => (await vi.mocked(getSignatures).mock.results.at(-1)!.value)[0],
  )
})
afterEach(() => vi.useRealTimers())

it('has a signature again that was left while it was sent, and never arrived', async () => {
  const sign = newForm()
  const done = vi.fn()
  // Set anew by each call of addSignature, so the test decides when and how the server replies.
  let answer!: (reply: object) => void
  vi.mocked(addSignature).mockImplementation(() => new Promise((resolve) => (answer = resolve)))
  const leave = async (reply: object) => {
    sign.openFor(day)
    await vi.runAllTimersAsync()
    sign.form.customer = 'data:image/png;base64,AA=='
    void sign.submit(() => true, done)
    await vi.runAllTimersAsync()
    // While the signature is being sent, whenFree holds back whatever it wraps.
    const other = vi.fn()
    sign.whenFree(other)()
    expect(other).not.toHaveBeenCalled()
    answer(reply)
    await vi.runAllTimersAsync()
    return (await OfflineStorage.getAllDrafts()).length
  }
  // Elements are evaluated from left to right, so `done` is counted after the sending has ended. A
  // reply without success keeps one draft and doesn't call `done`; the second round clears the
  // draft and brings the total to one.
  expect([await leave({ success: false }), done.mock.calls.length]).toEqual([1, 0])
  expect([await leave({ success: true }), done.mock.calls.length]).toEqual([0, 1])
})

it('takes the signatures away with the list for which they were given', async () => {
  const sign = newForm()
  sign.openFree(day)
  await vi.runAllTimersAsync()
  sign.form.customer = sign.form.technician = 'data:image/png;base64,AA=='
  // Another date means other work, so both signatures must go.
  sign.form.service_date = '2026-05-05'
  await nextTick()
  expect([sign.form.customer, sign.form.technician, sign.isReady.value]).toEqual(['', '', false])
  await vi.runAllTimersAsync()
  // Ready again without a new signature: isReady follows what is loaded for the day, not whether
  // somebody has signed.
  expect(sign.isReady.value).toBe(true)
})

it('is signed once the server has it, though the answer got lost', async () => {
  const sign = newForm()
  const done = vi.fn()
  const customer = 'data:image/png;base64,AA=='
  vi.mocked(addSignature).mockRejectedValue(new Error('no answer'))
  const signedAs = (path: string) => [{ ...day, signature_id: 'S-1', customer_signature_image_path: path }]
  // The first reading gives 'a.png', each later one `after`. As addSignature always fails here,
  // only a changed image path can show that the signature did arrive.
  const sent = async (after: string) => {
    // Somebody has signed for that day before.
    vi.mocked(getSignatures).mockResolvedValue(signedAs(after)).mockResolvedValueOnce(signedAs('a.png'))
    sign.openFor(day)
    sign.form.customer = customer
    void sign.submit(isLeft, done)
    // The earlier signature brings up a question before anything is sent. waitFor advances the
    // fake timers by itself while it looks.
    await vi.waitFor(() => expect(openQuestion.value).not.toBeNull())
    void openQuestion.value!.answer(true)
    await vi.runAllTimersAsync()
    return done.mock.calls.length
  }
  // 'a.png' before and after: nothing arrived, so `done` isn't called. With 'b.png' the record has
  // changed in between, and it counts as signed.
  expect(await sent('a.png')).toBe(0)
  expect(await sent('b.png')).toBe(1)
})

it('keeps what somebody else has signed for the same work, and asks before it is replaced', async () => {
  // Reset first, since the test before left a lasting rejection on this mock.
  vi.mocked(addSignature).mockReset().mockResolvedValue({ success: true })
  const theirs = { customer_signature_image_path: 'c.png', customer_signer_name: '王总', remarks: '夜间到场' }
  // Some lists leave out the words.
  const listed = { ...day, signature_id: 'S-1' }
  // The list has neither name nor remarks; only getSignature returns them. The form must read the
  // single record to keep them.
  vi.mocked(getSignatures).mockResolvedValue([listed])
  vi.mocked(getSignature).mockResolvedValue({ ...listed, ...theirs })
  const sign = newForm()
  const submit = async (signer: 'customer' | 'technician') => {
    sign.openFor(day)
    sign.form[signer] = 'data:image/png;base64,AA=='
    void sign.submit(isLeft, vi.fn())
    await vi.runAllTimersAsync()
    return openQuestion.value
  }
  // The customer has signed, the technician hasn't. Adding the missing one replaces nothing, so no
  // question comes up, and the customer's name and remarks are sent along.
  expect(await submit('technician')).toBeNull()
  expect(addSignature).toHaveBeenCalledWith(
    expect.objectContaining({ customer_signer_name: '王总', remarks: '夜间到场' }),
  )
  const question = await submit('customer')
  await question!.answer(false)
  await vi.runAllTimersAsync()
  // Still the one call for the technician: answering no sends nothing.
  expect(addSignature).toHaveBeenCalledOnce()

  // After a try without an answer it may be the own one.
  vi.mocked(getSignatures).mockResolvedValueOnce([]).mockResolvedValueOnce([])
  // The first two readings find nothing signed, and the sending ends without an answer.
  vi.mocked(addSignature).mockRejectedValueOnce(new RequestError('no answer'))
  expect(await submit('customer')).toBeNull()
  // Now the list does show a customer's signature, but after the failed try it is not asked about.
  void sign.submit(isLeft, vi.fn())
  await vi.runAllTimersAsync()
  expect(openQuestion.value).toBeNull()
  // One for the technician, one that failed, one that repeated it.
  expect(addSignature).toHaveBeenCalledTimes(3)
})

it('has a signature again that was given before the app was closed, for the same work only', async () => {
  vi.useRealTimers()
  // Each form gets a scope of its own, so that closing it ends its watchers as leaving the screen
  // would.
  const open = (of = day) => {
    const scope = effectScope()
    const sign = scope.run(useSignForm)!
    sign.openFor(of)
    return { sign, close: () => scope.stop() }
  }
  const first = open()
  await OfflineStorage.getAllDrafts()
  first.sign.form.customer = 'data:image/png;base64,AA=='
  first.sign.form.remarks = '夜间到场'
  // Gives the form's watchers a turn to see the signature before it is cleared.
  await nextTick()
  // Another company is chosen.
  first.sign.clear()
  // Neither clearing nor closing may delete the draft: only `discard` at the end does.
  first.close()
  const other = open({ ...day, service_date: '2026-05-05' })
  const again = open()
  await vi.waitFor(() => expect(again.sign.form.customer).not.toBe(''))
  // Checked only once the form for the same day has its signature back, so the one for the next
  // day had as much time to pick it up wrongly.
  expect(other.sign.form.customer).toBe('')

  // By now there is more to sign for.
  again.close()
  // The signature was given when there were no orders to sign for. With 'WO-9' on the list it no
  // longer fits and is dropped, while the remarks stay.
  vi.mocked(getSignatureCards).mockResolvedValue([{ card_id: 'WO-9' }])
  const later = open()
  await OfflineStorage.getAllDrafts()
  await flushPromises()
  expect([later.sign.form.customer, later.sign.form.remarks]).toEqual(['', '夜间到场'])

  void later.sign.discard()
  await vi.waitFor(async () => expect(await OfflineStorage.getAllDrafts()).toEqual([]))
})

// Without a record to include, the period runs from 2026-04-04 to 2026-05-04. A day before it
// moves the start, a day after it moves the end, and 2026-04-20 lies within and changes nothing.
it.each([
  ['2026-01-15', '2026-01-15', '2026-05-04'],
  ['2026-05-05', '2026-04-04', '2026-05-05'],
  ['2026-04-20', '2026-04-04', '2026-05-04'],
])('lists what was signed for %s from then on', (signedDay, from, to) => {
  // Without an offset this is noon by the local clock, so the local date is the 4th in every time
  // zone.
  vi.setSystemTime('2026-05-04T12:00')
  const { period, include } = effectScope().run(() => useSigned(false))!
  include({ ...day, service_date: signedDay })
  expect(period.value).toMatchObject({ from, to })
})

it('lists what was signed for a customer also when it was narrowed to another one', () => {
  const { period, include } = effectScope().run(() => useSigned(false))!
  // The record belongs to C-1: that choice stays, while C-2 would hide it and is reset to all
  // customers.
  const choices = ['C-1', 'C-2'].map((choice) => {
    period.value = { ...period.value, choice }
    include(day)
    return period.value.choice
  })
  expect(choices).toEqual(['C-1', ''])
})

it('goes on after fifty records', async () => {
  const all = Array.from({ length: 60 }, (_, at) => ({ ...day, signature_id: `S-${at}` }))
  // Page 1 holds records 0 to 49, page 2 the remaining ten, after which hasMore must be false.
  vi.mocked(getSignatures).mockImplementation(async ({ page = 1 }) => all.slice((page - 1) * 50, page * 50))
  const { list } = effectScope().run(() => useSigned(false))!
  await list.load()
  await list.more()
  expect([list.rows.value.length, list.hasMore.value]).toEqual([60, false])
})

it('shows no records of the former choice for one that could not be read', async () => {
  const { period, list } = effectScope().run(() => useSigned(false))!
  vi.mocked(getSignatures).mockResolvedValueOnce([{ ...day, signature_id: 'S-1' }])
  await list.load()
  expect(list.rows.value).toHaveLength(1)
  period.value = { ...period.value, choice: 'C-2' }
  vi.mocked(getSignatures).mockRejectedValueOnce(new Error('no network'))
  await list.load()
  // The row of the former choice must not stay under 'C-2', where it would pass for that
  // customer's record.
  expect([list.rows.value, list.failed.value]).toEqual([[], true])
})

it('lists what has come overnight, and lets nobody write on while the signatures are sent', async () => {
  vi.useRealTimers()
  vi.mocked(getPendingSignatures).mockResolvedValue([])
  // Never settles, so the screen stays in the state of sending.
  vi.mocked(addSignature).mockReturnValue(new Promise(() => {}))
  const { wrapper, cover, uncover, close } = mountScreen(ServiceSignature, 'service-signature')
  await flushPromises()
  cover()
  vi.mocked(getPendingSignatures).mockResolvedValue([day])
  // Coming back to the screen reads the list again, which now has one entry to tap.
  uncover()
  await flushPromises()
  await wrapper.get('[role=listitem] button').trigger('click')
  await flushPromises()
  // Calls the pad's callback directly, as if a signature had been drawn and confirmed.
  wrapper.getComponent(SignaturePad).props('done')({
    dataUrl: 'data:image/png;base64,AA==',
    blob: new Blob(),
  })
  const isLocked = () => 'inert' in wrapper.get('main').attributes()
  // Open before the tap, so that the lock can only come from the sending.
  expect(isLocked()).toBe(false)
  await wrapper.get('footer .primary').trigger('click')
  expect(isLocked()).toBe(true)
  close()
})

it('says why nobody can sign yet when the orders could not be loaded', async () => {
  vi.useRealTimers()
  // The expected message below is in this language.
  await setLocale('zh-CN')
  vi.mocked(getPendingSignatures).mockResolvedValue([day])
  vi.mocked(getSignatureCards).mockRejectedValue(new RequestError('503', 503))
  const { wrapper, close } = mountScreen(ServiceSignature, 'service-signature')
  await flushPromises()
  await wrapper.get('[role=listitem] button').trigger('click')
  await flushPromises()
  await wrapper.get('footer .primary').trigger('click')
  await flushPromises()
  // With the orders unread, the button explains the failed loading instead of sending.
  expect(toast).toHaveBeenLastCalledWith('加载失败')
  close()
})

it('says that a list is older when its tab is tapped and it can not be read', async () => {
  vi.useRealTimers()
  // The first reading succeeds, so there is a list to show; the one caused by returning to the tab
  // fails.
  vi.mocked(getPendingSignatures)
    .mockResolvedValueOnce([day])
    .mockRejectedValueOnce(new RequestError('503', 503))
  const { wrapper, close } = mountScreen(ServiceSignature, 'service-signature')
  await flushPromises()
  const [pending, signed] = wrapper.findAll('[role=tab]')
  await signed!.trigger('click')
  await flushPromises()
  await pending!.trigger('click')
  await flushPromises()
  // The strip gets the key of the message, so this holds in any language.
  expect(wrapper.getComponent(OlderStrip).props('older')).toBe('common.notUpdated')
  close()
})
