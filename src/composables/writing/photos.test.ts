/*
 * Tests `sendOrderPhotos` against a mocked upload, with the real offline storage beneath it. The
 * photos of each order are stored as one entry before the first upload, and what becomes of them
 * shows in the counts of missing and waiting ones and in the lists of pending and failed requests.
 * Each test lets some uploads fail in one way (file gone, refused, no answer) and checks that a
 * later try sends what is left and nothing twice.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import * as store from '@/platform/storage/store'
import { failure } from '@/platform/failures'
import { MobileAuth } from '@/utils/mobile-auth'
import { OfflineStorage } from '@/utils/offline-storage'
import { RequestError } from '@/utils/server/request-error'
import { sendOrderPhotos } from './photos'

const upload = vi.hoisted(() => vi.fn())
// Replaces the upload alone; the rest of the module stays real.
vi.mock('@/utils/server/request', async (original) => ({
  ...(await original<object>()),
  uploadWorkOrderFile: upload,
}))

const photos = ['a', 'b', 'c'].map((name) => `local://${name}/${name}.jpg`)
const sent = () => upload.mock.calls.map(([order, file]) => `${order} ${file.at(-5)}`)

beforeEach(() => {
  vi.resetAllMocks()
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  store.set('kalvio_token', 'T')
  store.set('kalvio_user', JSON.stringify({ user_id: 'U-1' }))
  return OfflineStorage.clearAll()
})
afterEach(() => void vi.useRealTimers())

it('leaves out a photo that is gone from the phone, counts it, and sends the others', async () => {
  // The second upload, 'b' for W1, finds no file. That is counted once and not tried again, while
  // the same photo still goes to W2.
  upload.mockResolvedValueOnce({}).mockRejectedValueOnce(failure('unavailable')).mockResolvedValue({})
  expect(await sendOrderPhotos(['W1', 'W2'], photos)).toEqual({ missing: 1, waiting: 0 })
  expect(sent()).toEqual(['W1 a', 'W1 b', 'W1 c', 'W2 a', 'W2 b', 'W2 c'])
  expect(await OfflineStorage.getPendingRequests()).toEqual([])
})

it('keeps what the server refuses, so that it can be sent again', async () => {
  const refusal = new RequestError('HTTP 413', 413, { message: 'too large' })
  // After 'a' each upload is refused. Refused photos count as waiting, since they are kept, but
  // they stand among the failed requests and not among the pending ones.
  upload.mockResolvedValueOnce({}).mockRejectedValue(refusal)
  expect(await sendOrderPhotos(['W1'], photos)).toEqual({ missing: 0, waiting: 2 })
  expect(await OfflineStorage.getPendingRequests()).toEqual([])
  const refused = async () => (await OfflineStorage.getFailedRequests())[0]
  const files = [{ file: photos[1] }, { file: photos[2] }]
  expect(await refused()).toMatchObject({ error: 'too large', metadata: { type: 'photo', files } })

  // The entry is looked up anew each time. It holds just 'b' and 'c', so 'a' isn't uploaded again.
  const again = async () => OfflineStorage.sendAgain((await refused())!.id, MobileAuth)
  expect(await again()).toMatchObject({ successCount: 0, failCount: 2 })
  expect(await refused()).toMatchObject({ metadata: { files } })
  upload.mockResolvedValue({})
  expect(await again()).toMatchObject({ successCount: 1, failCount: 0 })
  expect([await refused(), sent().slice(-2)]).toEqual([undefined, ['W1 b', 'W1 c']])
})

it('keeps what got no answer for the profile, and sends none that the order has already', async () => {
  // Without an answer to 'b' the sending stops, so 'b' and 'c' wait and 'c' hasn't been tried.
  upload.mockResolvedValueOnce({}).mockRejectedValueOnce(new RequestError('no reply')).mockResolvedValue({})
  expect(await sendOrderPhotos(['W1'], photos)).toEqual({ missing: 0, waiting: 2 })

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10_000 })
  // While the list of the order can't be read nobody knows whether 'b' arrived, so this sync
  // uploads nothing.
  const request = vi.spyOn(MobileAuth, 'request').mockRejectedValueOnce(new RequestError('no reply'))
  expect(await OfflineStorage.syncOfflineRequests(MobileAuth)).toMatchObject({ failCount: 1 })
  // The list now has 'b', which is taken as arrived, and only 'c' goes out.
  request.mockResolvedValue({ items: [{ file_name: 'a.jpg' }, { file_name: 'b.jpg' }] })
  expect(await OfflineStorage.syncOfflineRequests(MobileAuth)).toMatchObject({
    successCount: 1,
    failCount: 0,
  })
  expect(sent()).toEqual(['W1 a', 'W1 b', 'W1 c'])
})
