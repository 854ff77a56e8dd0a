/*
 * Drives the closing of an order with the server calls, notes, photos and the question to the user
 * faked, while drafts go through the storage module itself. Unless a test says otherwise, the
 * first request gets no answer and later ones are refused with 409, which fits both an own close
 * that arrived and a colleague's. What the order then says decides between the two. The cases vary
 * that order, the kept draft and the user's answer.
 */
import { effectScope } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import { shownToast } from '@/platform/messages/toast'
import type { WorkOrder } from '@/types'
import { OfflineStorage } from '@/utils/offline-storage'
import { ensureTexts } from '@/utils/i18n'
import { refusal, RequestError } from '@/utils/server/request-error'
import { currentOwner } from '@/utils/session/owner'
import { useClosing, type CloseEntry, type Closing } from './close'
import { finishCloses } from './finish'

/**
 * `vi.mock` is moved above the imports, so the fakes that its factories use have to be hoisted as
 * well.
 */
const { apiRequest, getWorkOrder } = vi.hoisted(() => ({ apiRequest: vi.fn(), getWorkOrder: vi.fn() }))
vi.mock('@/utils/api', () => ({ apiRequest, getWorkOrder }))
const added = vi.hoisted(() => ({ sendNote: vi.fn(), sendOrderPhotos: vi.fn(), confirm: vi.fn() }))
vi.mock('@/composables/writing/notes', () => added)
vi.mock('@/composables/writing/photos', () => ({ ...added, photosText: () => '' }))
vi.mock('@/composables/asking/confirm', () => added)

const given: CloseEntry = { reason: 'plan_changed', remark: 'later', photos: ['local://1'] }
/**
 * An order with the reason and remark of `given` passes for an own close, one that differs in
 * either for a colleague's.
 */
const closedAs = (close_reason: string, close_remark: string | null) =>
  ({ work_order_id: 'W', status: 'completed', close_reason, close_remark }) as WorkOrder

function close(now: WorkOrder, more: Partial<Closing<string>> = {}) {
  const closing = effectScope().run(() => useClosing())!
  closing.entry.value = { ...given }
  const done = vi.fn(() => 'closed')
  const send = () =>
    closing.close({
      id: 'W',
      address: '/close',
      body: {},
      // This text and that of `found` differ, so that `done` shows whether the result came from
      // the reply or from the order.
      read: () => 'closed now',
      orders: ['W'],
      closed: async () => [now],
      found: () => 'found closed',
      done,
      failed: 'failed',
      ...more,
    })
  return { send, done, closing }
}

beforeEach(() => {
  // The reset also drops answers queued with `Once` that a test hasn't used up, so the defaults
  // are set anew below.
  vi.resetAllMocks()
  apiRequest.mockRejectedValueOnce(new RequestError('no reply'))
  apiRequest.mockRejectedValue(new RequestError('closed already', 409))
  // Only `false` counts as a no; an empty text agrees.
  added.confirm.mockResolvedValue('')
  added.sendNote.mockResolvedValue({ sent: {} })
})

it('takes a close without an answer for done when the order says what was sent', async () => {
  const { send, done } = close(closedAs('plan_changed', 'later'))
  expect(await send()).toBe(true)
  expect(done).toHaveBeenCalledWith('found closed')
  expect(added.sendNote).not.toHaveBeenCalled()
})

it("offers remark and photos to an order that a colleague has closed, and doesn't tell it as an own close", async () => {
  const { send, done } = close(closedAs('completed', null))
  // A missing answer is no refusal, so the first try fails without a question. The 409 of the next
  // try is what leads to the offer.
  expect(await send()).toBe(false)
  added.confirm.mockResolvedValueOnce(false)
  expect(await send()).toBe(false)
  expect(added.sendNote).not.toHaveBeenCalled()
  expect(await send()).toBe(true)
  expect(added.sendNote).toHaveBeenCalledWith('W', 'later')
  expect(added.sendOrderPhotos).toHaveBeenCalledWith(['W'], ['local://1'])
  // `done` would tell the close as the user's own.
  expect(done).not.toHaveBeenCalled()
})

it('names what the server refuses as the form does', async () => {
  await ensureTexts()
  const detail = [{ loc: ['body', 'close_remark'], msg: '过长' }]
  // The reset takes away the queued "no reply" too, so the very first request meets the 422.
  apiRequest.mockReset().mockRejectedValue(refusal(422, { detail }))
  // Without closed orders there is nothing to offer the remark to, and the refusal itself is told.
  const { send } = close(closedAs('completed', null), { closed: async () => undefined })
  expect(await send()).toBe(false)
  expect(shownToast.value?.text).toBe('补充说明: 过长')
})

it('offers remark and photos to the order of a group that a colleague had closed before the others', async () => {
  const { send, done } = close(closedAs('completed', null), { orders: ['W', 'W2'], isPartial: () => true })
  apiRequest.mockReset().mockResolvedValue({})
  expect(await send()).toBe(true)
  expect(done).toHaveBeenCalledWith('closed now')
  // W2 got this close, so its photos go first and unasked; those for W follow only after the
  // question.
  expect(added.sendOrderPhotos.mock.calls.map(([orders]) => orders)).toEqual([['W2'], ['W']])
  expect(added.sendNote).toHaveBeenCalledWith('W', 'later')
})

// The kept remark is "later". An order that says the same needs no note, one that says "done" gets
// it as a note; the photos are offered in both cases.
it.each([
  ['the photos of an own close that arrived', 'later', 0],
  ['remark and photos when a colleague has closed it', 'done', 1],
])('offers what a closed app has left to the closed order: %s', async (_, remark, notes) => {
  const kept = { entry: given, chosen: [] }
  await OfflineStorage.changeDraft('close', 'close_W', () => kept, currentOwner())
  const offer = () =>
    effectScope()
      .run(() => useClosing())!
      .offerLeft('W', async () => [closedAs('plan_changed', remark)])
  // A no keeps the draft, which is why the second offer still finds it.
  added.confirm.mockResolvedValueOnce(false)
  await offer()
  expect(added.sendOrderPhotos).not.toHaveBeenCalled()

  await offer()
  expect(added.sendNote).toHaveBeenCalledTimes(notes)
  expect(added.sendOrderPhotos).toHaveBeenCalledWith(['W'], ['local://1'])
  // The draft is dropped without being awaited, so its end has to be waited for.
  await vi.waitFor(async () => expect(await OfflineStorage.getDraft('close_W')).toBeNull())
})

it("doesn't take an own close from before the app was closed for a colleague's", async () => {
  const kept = { entry: given, chosen: [], isSent: true }
  await OfflineStorage.changeDraft('close', 'close_W', () => kept, currentOwner())
  // The first request of this run is refused at once: only the kept `isSent` tells that an earlier
  // one may have arrived.
  apiRequest.mockReset().mockRejectedValue(new RequestError('closed already', 409))
  const { send, done, closing } = close(closedAs('plan_changed', 'later'))
  closing.entry.value = { reason: null, remark: '', photos: [] }
  closing.open('W')
  // `open` empties the form and fills it from the draft later, without a promise to await.
  await vi.waitFor(() => expect(closing.entry.value).toEqual(given))
  expect(await send()).toBe(true)
  expect(done).toHaveBeenCalledWith('found closed')
  expect(added.confirm).not.toHaveBeenCalled()
  // The call has further arguments, among them the owner, which don't matter here.
  expect(added.sendOrderPhotos.mock.calls[0]!.slice(0, 2)).toEqual([['W'], ['local://1']])
})

it('adds nothing again that another tab has sent from the same form', async () => {
  const kept = { entry: given, chosen: [] }
  await OfflineStorage.changeDraft('close', 'close_W', () => kept, currentOwner())
  const { send, closing } = close(closedAs('plan_changed', 'later'))
  closing.open('W')
  await vi.waitFor(() => expect(closing.entry.value).toEqual(given))
  // Stands for the other tab, which drops the draft once it has sent the form.
  await OfflineStorage.deleteDraft('close_W', currentOwner())
  expect(await send()).toBe(true)
  expect(apiRequest).not.toHaveBeenCalled()
  expect(added.sendOrderPhotos).not.toHaveBeenCalled()
})

// Photos go out only if the form was sent, the order is closed, and it says the same as the entry;
// each other case misses one of these.
it.each([
  ['sent and closed', true, closedAs('plan_changed', 'later'), 1],
  ['sent, but a colleague was faster', true, closedAs('completed', null), 0],
  ['sent, but still open', true, { ...closedAs('plan_changed', 'later'), status: 'in-progress' }, 0],
  ['never sent', false, closedAs('plan_changed', 'later'), 0],
])('sends the photos that a closed app has left of a group: %s', async (_, isSent, now, times) => {
  // The draft is kept under the group, while `chosen` names the order that gets the photos.
  const kept = { entry: given, chosen: ['W'], isSent }
  await OfflineStorage.changeDraft('close', 'close_HG', () => kept, currentOwner())
  getWorkOrder.mockResolvedValue(now)
  await finishCloses()
  expect(added.sendOrderPhotos).toHaveBeenCalledTimes(times)
  // The draft goes only together with its photos; in the other cases it stays.
  expect((await OfflineStorage.getDraft('close_HG')) === null).toBe(times === 1)
})
