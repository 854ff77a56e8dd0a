/*
 * Exercises unsent writes, drafts, cached records and the making of room on a full device, all
 * through `offline`. The picture upload is replaced and `sender` plays the server, while the
 * entries go through the database module. The user and tenant in the store decide whose entries a
 * call sees, so `signIn` in the middle of a test changes the owner for what follows. Some tests
 * make database writes fail or fake the clock, to reach what a full device or the passing of days
 * brings about.
 */
import { Blob as RealBlob } from 'node:buffer'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { create, markSent, read } from '@/platform/device/files'
import * as database from '@/platform/storage/database'
import * as store from '@/platform/storage/store'
import type { OfflineRequest } from '@/types'
import { keepReply, keptReply } from './offline/copies'
import { OfflineStorage as offline } from './offline-storage'
import { RequestError } from './server/request-error'
import { forgetSession } from './session/session-headers'

/**
 * `vi.mock` is lifted above the imports, so the function that its factory hands out has to be
 * hoisted as well.
 */
const upload = vi.hoisted(() => vi.fn())
vi.mock('./server/request', () => ({ uploadWorkOrderFile: upload }))

const signIn = (user: string, tenant: string) => {
  store.set('kalvio_user', JSON.stringify({ user_id: user }))
  store.set('kalvio_tenant_id', tenant)
}
/**
 * The token's header is passed in lower case to show that it is dropped whatever its spelling;
 * `Content-Type` has to survive.
 */
const queue = (url = '/a', body: object = {}, more: Partial<OfflineRequest['metadata']> = {}) =>
  offline.addOfflineRequest(
    url,
    'POST',
    { authorization: 'Bearer x', 'Content-Type': 'application/json' },
    JSON.stringify(body),
    { type: 'comment', workOrderId: 'WO-1', ...more },
  )
/**
 * Each request uses up one outcome: a number fails with that status, null fails without one, as
 * when there is no network. Once the list is empty every request succeeds, so `sender(401)`
 * refuses the first write and would accept the second.
 */
const sender = (...outcomes: (number | null)[]) => ({
  request: vi.fn(async () => {
    const status = outcomes.shift()
    if (status !== undefined) throw new RequestError('no', status ?? undefined)
  }),
})

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  // Clearing reaches only the entries of whoever is signed in, so each owner is signed in and
  // cleared in turn. U1 in T1 comes last because the tests start as that user.
  for (const [user, tenant] of [
    ['U2', 'T1'],
    ['U1', 'T1'],
  ] as const) {
    signIn(user, tenant)
    await offline.clearAll()
  }
})

describe('queued writes', () => {
  it('go out in order as they were made, without the token of that time', async () => {
    await queue('/a')
    await queue('/b')
    const auth = sender()
    expect(await offline.syncOfflineRequests(auth)).toEqual({ successCount: 2, failCount: 0, waitCount: 0 })
    const header = { 'Content-Type': 'application/json' }
    const options = { method: 'POST', data: '{}', header, timeout: 60_000 }
    expect(auth.request.mock.calls).toEqual([
      ['/a', options],
      ['/b', options],
    ])
    expect(await offline.getPendingRequests()).toEqual([])
  })

  // Of these only 422 is an answer to the write itself and uses up one of its three tries. In all
  // four cases the entry keeps waiting, with the message of the error.
  it.each([
    ['a refusal', 422, 1],
    ['no network', null, 0],
    ['a busy server', 503, 0],
    ['too many requests', 429, 0],
  ])('count %s as they should', async (_, status, retryCount) => {
    await queue()
    await offline.syncOfflineRequests(sender(status))
    expect(await offline.getPendingRequests()).toMatchObject([{ retryCount, error: 'no' }])
  })

  it('are left to the user after the third refusal, with its reason', async () => {
    const id = await queue()
    // The third 400 brings the count to 3, which moves the entry from the pending ones to the
    // failed ones. From there it goes out only by `sendAgain`: a further refusal leaves it among
    // the failed, a success removes it.
    for (let round = 0; round < 3; round++) await offline.syncOfflineRequests(sender(400))
    expect(await offline.getPendingRequests()).toEqual([])
    expect(await offline.getFailedRequests()).toMatchObject([{ id, error: 'no' }])
    expect(await offline.sendAgain(id, sender(403))).toMatchObject({ failCount: 1 })
    expect(await offline.getFailedRequests()).toMatchObject([{ id }])
    expect(await offline.sendAgain(id, sender())).toMatchObject({ successCount: 1 })
    expect(await offline.getFailedRequests()).toEqual([])
  })

  it('count as sent when the order has their rating already', async () => {
    const auth = { request: vi.fn(async (): Promise<unknown> => ({ rating: 4 })) }
    const metadata = { type: 'rating', workOrderId: 'WO-1' } as const
    const attempt = { from: 1, to: 2 }
    await offline.addOfflineRequest('/orders/1/rate', 'POST', {}, '{"rating":4}', metadata, { attempt })
    expect(await offline.syncOfflineRequests(auth)).toMatchObject({ successCount: 1, failCount: 0 })
    // The one call reads the order, at the address of the write without `/rate`. Its rating of 4
    // equals the queued one, so the write counts as done and isn't sent.
    expect(auth.request.mock.calls).toEqual([['/orders/1']])
  })

  it('keep the words of a rating when a colleague has given as many stars', async () => {
    const refused = Object.assign(new Error('already_rated'), { status: 400 })
    const auth = {
      request: vi.fn(async (address: string): Promise<unknown> => {
        if (address.endsWith('/rate')) throw refused
        // The stars are equal but the feedback differs, so this can't be the user's own rating.
        // The write is therefore sent, refused with 400, and stays queued with its words, as one
        // refusal is fewer than three.
        return { rating: 4, feedback: 'theirs' }
      }),
    }
    const metadata = { type: 'rating', workOrderId: 'WO-1' } as const
    const body = '{"rating":4,"feedback":"mine"}'
    await offline.addOfflineRequest('/orders/1/rate', 'POST', {}, body, metadata, {
      attempt: { from: 1, to: 2 },
    })
    expect(await offline.syncOfflineRequests(auth)).toMatchObject({ successCount: 0, failCount: 1 })
    expect(await offline.getPendingRequests()).toMatchObject([{ body, error: 'already_rated' }])
  })

  it('stay when the session ends on the way', async () => {
    await queue()
    await queue()
    const auth = sender(401)
    await offline.syncOfflineRequests(auth)
    // The 401 ends the run. Had it gone on, the second write would have succeeded and left the
    // queue, since `sender` has no further failure to give.
    expect(auth.request).toHaveBeenCalledTimes(1)
    expect(await offline.getPendingRequests()).toMatchObject([{ retryCount: 0 }, { retryCount: 0 }])
  })

  it('wait for their user and tenant', async () => {
    await queue()
    signIn('U2', 'T1')
    // This sender would accept anything, so the zero shows that U2 has nothing to send, not that
    // sending failed.
    const auth = sender()
    expect(await offline.syncOfflineRequests(auth)).toMatchObject({ successCount: 0, failCount: 0 })
    signIn('U1', 'T2')
    expect(await offline.getPendingRequests()).toEqual([])
    signIn('U1', 'T1')
    expect(await offline.getPendingRequests()).toHaveLength(1)
  })

  it('go out once, though asked for twice and held back by a full device', async () => {
    await queue()
    const auth = sender()
    // With changes to the database refused, the sent entry can't be removed from the queue. That
    // it is done with must be remembered in memory, or the later run would send it a second time.
    const change = vi.spyOn(database, 'change').mockRejectedValue(new Error('full'))
    const both = await Promise.all([offline.syncOfflineRequests(auth), offline.syncOfflineRequests(auth)])
    expect(both).toMatchObject([both[0]!, { successCount: 1, failCount: 0 }])
    await offline.syncOfflineRequests(auth)
    change.mockRestore()
    expect(auth.request).toHaveBeenCalledTimes(1)
  })

  it('go out when they are asked for, though others are just being sent', async () => {
    const [first, second] = [await queue('/a'), await queue('/b')]
    await queue('/c')
    const auth = sender()
    // The last call names no ids and so asks for all that waits, but the first two writes are
    // already on their way. It is left with `/c`, hence one success for each call.
    const sending = [[first], [second], undefined].map((only) => offline.syncOfflineRequests(auth, only))
    const sent = await Promise.all(sending)
    expect(sent.map(({ successCount }) => successCount)).toEqual([1, 1, 1])
    expect(auth.request).toHaveBeenCalledTimes(3)
  })

  it('send their pictures first, each once, and go without one that is refused', async () => {
    const files = ['a', 'b', 'c'].map((name) => ({
      file: `local://${name}/${name}.jpg`,
      kind: 'finding' as const,
      field: 'photo_urls',
    }))
    await queue('/f', { photo_urls: ['http://files/0.jpg'] }, { files })
    // The first picture gets its address. The second fails without a status, which is no refusal,
    // so the write has to wait for the next run and isn't sent yet.
    upload.mockResolvedValueOnce({ url: 'http://files/a.jpg' }).mockRejectedValueOnce(new RequestError('no'))
    const auth = sender()
    expect(await offline.syncOfflineRequests(auth)).toMatchObject({ successCount: 0, failCount: 1 })
    expect(auth.request).not.toHaveBeenCalled()

    // Only `Date` is faked: ten seconds pass for the code while real timers keep running for what
    // is awaited.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10_000 })
    // A 413 is a refusal, so the write goes out without this picture. The run then reports one
    // success for the write and one failure for the missing picture.
    upload.mockRejectedValueOnce(new RequestError('too large', 413))
    upload.mockResolvedValueOnce({ data: { file_url: 'http://files/c.jpg' } })
    expect(await offline.syncOfflineRequests(auth)).toMatchObject({ successCount: 1, failCount: 1 })
    vi.useRealTimers()
    // The first picture isn't uploaded again, because its address was stored with the entry before
    // the first run gave up. The second appears twice, once for each run.
    expect(upload.mock.calls.map(([, file]) => file)).toEqual([
      files[0]!.file,
      files[1]!.file,
      files[1]!.file,
      files[2]!.file,
    ])
    // The address that the body held from the start stays in front, and the refused picture leaves
    // no gap.
    const data = JSON.stringify({ photo_urls: ['0', 'a', 'c'].map((name) => `http://files/${name}.jpg`) })
    expect(auth.request).toHaveBeenLastCalledWith('/f', expect.objectContaining({ data }))
  })

  it('are not reported as kept when the device refuses', async () => {
    vi.spyOn(database, 'change').mockRejectedValue(new Error('full'))
    await expect(queue()).rejects.toThrow('full')
    await expect(offline.saveDraft('inspection', {}, 'd')).rejects.toThrow('full')
  })
})

describe('drafts', () => {
  it('keep place and last error when saved again, and belong to their user', async () => {
    await offline.saveDraft('inspection', { n: 1 }, 'a')
    await offline.saveDraft('approval', { n: 2 }, 'b')
    // The timestamp stands for the content that was sent. A draft can be marked only with the
    // timestamp it still has, so that a late reply doesn't declare newer input as synced.
    const { timestamp } = (await offline.getDraft('a'))!
    expect(await offline.markDraftSyncStatus('a', false, timestamp, 'offline')).toBe(true)
    await offline.saveDraft('inspection', { n: 3 }, 'a')
    signIn('U2', 'T1')
    expect(await offline.getDraft('a')).toBeNull()
    await offline.saveDraft('inspection', { n: 4 }, 'a')
    signIn('U1', 'T1')
    expect(await offline.getAllDrafts()).toMatchObject([
      { id: 'a', data: { n: 3 }, syncedToServer: false, lastSyncError: 'offline' },
      { id: 'b' },
    ])
    // What was sent is older than what has been entered since.
    expect(await offline.markDraftSyncStatus('a', true, timestamp)).toBe(false)
    // The refused mark has changed nothing: the newer content still counts as unsynced. With its
    // own timestamp, the next mark succeeds and leaves only `b`.
    expect(await offline.getUnsyncedDrafts()).toMatchObject([{ data: { n: 3 } }, { id: 'b' }])
    await offline.markDraftSyncStatus('a', true, (await offline.getDraft('a'))!.timestamp)
    expect(await offline.getUnsyncedDrafts()).toMatchObject([{ id: 'b' }])
    expect(await offline.markDraftSyncStatus('nowhere', true, 0)).toBe(false)
    await offline.deleteDraft('a')
    expect(await offline.getDraftsByType('inspection')).toEqual([])
  })

  it('keep what two tabs enter at the same moment', async () => {
    const enter = (answer: object) =>
      offline.changeDraft<object>('inspection', 'a', (stored) => ({ ...stored, ...answer }))
    // Both changes start before either has finished. Each must work on what is stored at its turn;
    // if both had read the empty draft first, the later one would overwrite the other's answer.
    await Promise.all([enter({ oil: 'low' }), enter({ brake: 'worn' })])
    expect(await offline.getDraft('a')).toMatchObject({ data: { oil: 'low', brake: 'worn' } })
  })

  it('belong to the user whose session has just ended', async () => {
    await offline.saveDraft('inspection', { n: 1 }, 'a')
    forgetSession()
    store.remove('kalvio_tenant_id')
    // Nobody is signed in and the tenant is gone, yet the draft must replace the one of U1 in T1.
    // Otherwise, what is typed while a session runs out would be lost to its user.
    await offline.saveDraft('inspection', { n: 2 }, 'a')
    signIn('U2', 'T1')
    expect(await offline.getAllDrafts()).toEqual([])
    signIn('U1', 'T1')
    expect(await offline.getAllDrafts()).toMatchObject([{ data: { n: 2 } }])
  })

  it('and unsent writes of others outlive the clearing of the cache', async () => {
    await offline.saveDraft('inspection', { n: 1 }, 'a')
    await queue('/mine')
    signIn('U2', 'T1')
    await queue('/theirs')
    await offline.clearAll()
    // U2 loses the write just queued, while the write and the draft of U1 are there again once U1
    // is back.
    expect(await offline.getPendingRequests()).toEqual([])
    signIn('U1', 'T1')
    expect(await offline.getPendingRequests()).toMatchObject([{ url: '/mine' }])
    expect(await offline.getAllDrafts()).toMatchObject([{ id: 'a' }])
  })

  it('lose only what can not be stored', () => {
    const loop: Record<string, unknown> = { keep: [1, { at: new Date(0) }], text: 'x' }
    // The object contains itself directly and again through a child. A key with such a value is
    // left out, while in an array `undefined` holds the place, so the other items keep their
    // positions.
    loop.self = loop
    loop.children = [{ name: 'child', parents: [loop] }]
    expect(offline.cleanDataForStorage(loop)).toEqual({
      keep: [1, { at: '1970-01-01T00:00:00.000Z' }],
      text: 'x',
      children: [{ name: 'child', parents: [undefined] }],
    })
  })
})

it('keeps the latest copy of a record for a week', async () => {
  vi.useFakeTimers({ now: 1_000_000, toFake: ['Date'] })
  vi.spyOn(console, 'warn').mockReturnValue()
  // The record with an empty id isn't kept: the list read below holds only `1` and `2`.
  await offline.cacheWorkOrders([{ work_order_id: '1' }, { work_order_id: '2' }, { work_order_id: '' }])
  const others = Array.from({ length: 600 }, (_, at) => ({ equipment_id: `EQ-${at}` }))
  await offline.cacheEquipments(others)
  vi.setSystemTime(2_000_000)
  await offline.cacheWorkOrders([{ work_order_id: '1', title: 'new' }])
  expect(await offline.getCachedWorkOrders()).toMatchObject([{ title: 'new' }, { work_order_id: '2' }])
  // Record 2 was stored at 1,000,000 and is now 604,800,001 ms old, one more than a week. Record 1
  // was stored again at 2,000,000, which makes it 603,800,001 ms old, so it stays.
  vi.setSystemTime(1_000_001 + 604_800_000)
  await offline.cleanExpiredCache()
  vi.useRealTimers()
  expect(await offline.getCachedWorkOrder('2')).toBeNull()
  expect(await offline.getCachedEquipments()).toEqual([])
  expect(await offline.getCachedWorkOrder('1')).toMatchObject({ title: 'new' })
})

it('makes room for a photo on a full phone by what nobody needs and what the server has, not by the lists for a cellar', async () => {
  // The database in memory copies only real ones.
  vi.stubGlobal('Blob', RealBlob)
  const addPhoto = () => create(new Blob(['x']), 'crack.jpg', { keep: true })
  // The clock starts a week and 100 seconds back, so the cached order has expired once real time
  // returns. The photo belongs to no draft.
  vi.useFakeTimers({ now: Date.now() - 604_900_000, toFake: ['Date'] })
  const unused = await addPhoto()
  await offline.cacheWorkOrders([{ work_order_id: 'expired' }])
  vi.useRealTimers()
  keepReply('tasks', ['WO-1'])
  // `keepReply` isn't awaited, so the test waits until the copy can be read. Otherwise its write
  // could meet one of the refusals set up below.
  await vi.waitFor(async () => expect(await keptReply('tasks')).toBeDefined())

  const put = vi.spyOn(IDBObjectStore.prototype, 'put')
  const full = () => {
    throw new DOMException('full', 'QuotaExceededError')
  }
  // The next two writes fail as on a full device, and later ones reach the real `put`. The photo
  // can be stored only after the code has made room and tried again.
  put.mockImplementationOnce(full).mockImplementationOnce(full)
  await addPhoto()
  await expect(read(unused, 'bytes')).rejects.toMatchObject({ kind: 'unavailable' })
  expect(await offline.getCachedWorkOrder('expired')).toBeNull()

  const [waiting, sent, unnoted] = [await addPhoto(), await addPhoto(), await addPhoto()]
  // The draft refers to all three photos, so none of them can go as unused. From here on it
  // matters only which the server has.
  await offline.saveDraft('inspection', [waiting, sent, unnoted], 'today')
  await markSent(sent)
  expect(await read(sent, 'bytes')).toHaveLength(1)
  // The note that this photo was sent can't be written, so its bytes are given up at once.
  put.mockImplementationOnce(full)
  await markSent(unnoted)
  await expect(read(unnoted, 'bytes')).rejects.toMatchObject({ kind: 'unavailable' })
  put.mockImplementationOnce(full)
  // Now the photo marked as sent makes room. The one still waiting for the server stays, and so
  // does the list.
  await addPhoto()
  await expect(read(sent, 'bytes')).rejects.toMatchObject({ kind: 'unavailable' })
  expect(await read(waiting, 'bytes')).toHaveLength(1)
  expect(await keptReply('tasks')).toMatchObject({ value: ['WO-1'] })
  vi.unstubAllGlobals()
})

it('gives up inspections that the server has after a month, and on a full phone those that nobody has looked at today, but no lists for a photo', async () => {
  vi.stubGlobal('Blob', RealBlob)
  const photo = () => create(new Blob(['x']), 'crack.jpg', { keep: true })
  const inspect = async (order: string, data: object = {}, isSent = true) => {
    const picture = await photo()
    await offline.saveSnapshot(order, { workOrderId: order })
    await offline.saveDraft('inspection', { photos: [picture], ...data }, `inspection_${order}`)
    // The draft is read back for its timestamp, without which it couldn't be marked.
    const { timestamp } = (await offline.getDraft(`inspection_${order}`))!
    await offline.markDraftSyncStatus(`inspection_${order}`, isSent, timestamp)
    return picture
  }
  const left = async () => (await offline.getAllDrafts()).map(({ id }) => id.replace('inspection_', ''))

  // `Date` starts 31 days back and later moves on by 29, so `young` is two days old when real time
  // returns and `today` is new.
  vi.useFakeTimers({ now: Date.now() - 31 * 86_400_000, toFake: ['Date'] })
  const old = await inspect('old')
  const unsent = await inspect('unsent', {}, false)
  await inspect('marked', { mark: { reason: 'locked' } })
  await offline.saveDraft('inspection_order', {}, 'inspection_order_EQ-1')
  await inspect('seen')
  vi.setSystemTime(Date.now() + 29 * 86_400_000)
  const young = await inspect('young')
  vi.useRealTimers()
  // Saving the snapshot again counts as looking at the inspection. This alone keeps `seen`, which
  // is as old as `old` and was sent too.
  await offline.saveSnapshot('seen', { workOrderId: 'seen' })
  await inspect('today')
  await offline.dropOldInspections()
  // The first three are over a month old but stay: one is unsent, one carries a mark, and one is a
  // draft of another type.
  const needed = ['unsent', 'marked', 'order_EQ-1', 'seen']
  expect(await left()).toEqual([...needed, 'young', 'today'])
  expect(await offline.hasSnapshot('old')).toBe(false)
  await expect(read(old, 'bytes')).rejects.toMatchObject({ kind: 'unavailable' })

  keepReply('tasks', ['WO-1'])
  await vi.waitFor(async () => expect(await keptReply('tasks')).toBeDefined())
  const put = vi.spyOn(IDBObjectStore.prototype, 'put')
  const full = () => {
    throw new DOMException('full', 'QuotaExceededError')
  }
  put.mockImplementationOnce(full)
  await photo()
  // Room for the photo comes from `young`, which the server has and nobody has opened today.
  expect(await left()).toEqual([...needed, 'today'])
  put.mockImplementationOnce(full)
  // Nothing is left that may go for a photo, so it is refused with kind `full` and the drafts stay
  // as they were.
  await expect(photo()).rejects.toMatchObject({ kind: 'full' })
  expect(await left()).toEqual([...needed, 'today'])
  // In a cellar the lists lead to the inspections.
  expect(await keptReply('tasks')).toBeDefined()
  // A snapshot is worth more than a photo here: to store it, even the kept list is given up.
  put.mockImplementationOnce(full)
  await offline.saveSnapshot('today', { workOrderId: 'today' })
  expect(await keptReply('tasks')).toBeUndefined()
  await expect(read(young, 'bytes')).rejects.toMatchObject({ kind: 'unavailable' })
  expect(await read(unsent, 'bytes')).toHaveLength(1)
  vi.unstubAllGlobals()
})
