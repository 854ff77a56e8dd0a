import { effectScope } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import type { WorkOrder } from '@/types'
import { OfflineStorage } from '@/utils/offline-storage'
import { RequestError } from '@/utils/server/request-error'
import { currentOwner } from '@/utils/session/owner'
import { useClosing, type CloseEntry } from './close'

const apiRequest = vi.hoisted(() => vi.fn())
vi.mock('@/utils/api', () => ({ apiRequest }))
const added = vi.hoisted(() => ({ sendNote: vi.fn(), sendOrderPhotos: vi.fn(), confirm: vi.fn() }))
vi.mock('@/composables/writing/notes', () => added)
vi.mock('@/composables/writing/photos', () => ({ ...added, photosText: () => '' }))
vi.mock('@/composables/asking/confirm', () => added)

const given: CloseEntry = { reason: 'plan_changed', remark: 'later', photos: ['local://1'] }
const closedAs = (close_reason: string, close_remark: string | null) =>
  ({ work_order_id: 'W', status: 'completed', close_reason, close_remark }) as WorkOrder

function close(now: WorkOrder) {
  const closing = effectScope().run(() => useClosing())!
  closing.entry.value = { ...given }
  const done = vi.fn(() => 'closed')
  const send = () =>
    closing.close({
      id: 'W',
      address: '/close',
      body: {},
      read: () => 'closed now',
      orders: ['W'],
      closed: async () => [now],
      found: () => 'found closed',
      done,
      failed: 'failed',
    })
  return { send, done }
}

beforeEach(() => {
  vi.resetAllMocks()
  apiRequest.mockRejectedValueOnce(new RequestError('no reply'))
  apiRequest.mockRejectedValue(new RequestError('closed already', 409))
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
  expect(await send()).toBe(false)
  added.confirm.mockResolvedValueOnce(false)
  expect(await send()).toBe(false)
  expect(added.sendNote).not.toHaveBeenCalled()
  expect(await send()).toBe(true)
  expect(added.sendNote).toHaveBeenCalledWith('W', 'later')
  expect(added.sendOrderPhotos).toHaveBeenCalledWith(['W'], ['local://1'])
  expect(done).not.toHaveBeenCalled()
})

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
  added.confirm.mockResolvedValueOnce(false)
  await offer()
  expect(added.sendOrderPhotos).not.toHaveBeenCalled()

  await offer()
  expect(added.sendNote).toHaveBeenCalledTimes(notes)
  expect(added.sendOrderPhotos).toHaveBeenCalledWith(['W'], ['local://1'])
  await vi.waitFor(async () => expect(await OfflineStorage.getDraft('close_W')).toBeNull())
})
