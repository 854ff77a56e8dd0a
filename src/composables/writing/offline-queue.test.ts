/*
 * Tests that a write made on a phone reaches the server once, whatever happens to the request, the
 * reply or the app. The main test plays sixty seeded trials: `newServer` books requests and fails
 * in many ways, and `startApp` loads the queue anew as after a restart. `post` joins the two,
 * drawing a fate for each request and at times closing the app in the middle. Time is faked, so
 * work that waits is awaited through `pass`. Two shorter tests follow one write each, past a
 * silent server and with pictures that go out first.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import * as store from '@/platform/storage/store'
import { dice, pass, wait, type Dice } from '@/platform/test-chance'
import { RequestError } from '@/utils/server/request-error'
import type { QueuedWrite } from './offline-queue'

/**
 * Vitest moves the mock below above the imports, so the function it hands out has to exist by
 * then.
 */
const upload = vi.hoisted(() => vi.fn())
vi.mock('@/utils/server/request', () => ({ uploadWorkOrderFile: upload }))

const url = '/api/v1/work-orders/WO-1/materials'
const fields = ['part_id', 'quantity']

/**
 * What a request gives to an app that is closed: it neither resolves nor rejects, so no code
 * behind it runs on.
 */
const never = new Promise<never>(() => {})

/** Books what reaches it, and lists who did it and when by its own clock. */
function newServer(random: Dice, clockAhead: number) {
  const records: { part_id: string; quantity: string; created_by: string; created_at: string }[] = []
  const book = (body: string, created_by = 'U-1') => {
    const { part_id, quantity } = JSON.parse(body) as { part_id: string; quantity: number }
    const created_at = new Date(Date.now() + clockAhead).toISOString()
    // The list gives quantities as text with two decimals, 2 as "2.00", while the write carries
    // the number 2. Matching a record with a waiting write has to bridge that.
    records.push({ part_id, quantity: quantity.toFixed(2), created_by, created_at })
  }
  // Placeholders until `startApp` puts in the functions of the modules it has just loaded. The
  // server outlives the app, so they are replaced at each start.
  const server = { tellTime: (_date: string) => {}, noReply: () => new Error() }
  const reply = <T>(body: T): T => {
    server.tellTime(new Date(Date.now() + clockAhead).toUTCString())
    return body
  }
  // What can happen to one request. The hard ones book and then throw: to the app they look like a
  // request that was lost on the way, yet sending them again would book twice.
  const fates: Record<string, (body: string) => Promise<unknown>> = {
    async answered(body) {
      await wait(random.below(3000))
      book(body)
      await wait(random.below(500))
      return reply({ saved: 1 })
    },
    async 'lost on the way'() {
      await wait(random.below(8000))
      throw server.noReply()
    },
    async 'arrived, but the answer is lost'(body) {
      await wait(random.below(8000))
      book(body)
      throw server.noReply()
    },
    async 'saved only after the network has gone'(body) {
      await wait(random.below(8000))
      // The error comes first and the record up to four seconds later, so a list read in between
      // doesn't show it yet. The third argument of `setTimeout` is handed to `book`, whose
      // `created_by` stays 'U-1'.
      setTimeout(book, random.below(4000), body)
      throw server.noReply()
    },
    async 'silent, saved or not'(body) {
      // The delay is below the 60 seconds of the timeout, so a record that is made at all stands
      // there before the app hears of the failure.
      if (random.below(2)) setTimeout(book, random.below(60_000), body)
      await wait(60_000)
      throw new RequestError('timeout')
    },
    async 'a proxy in trouble'(body) {
      if (random.below(2)) book(body)
      throw new RequestError('bad gateway', 502)
    },
    async 'the session is over'() {
      // Nothing is booked here, so a write dropped on this answer would be missing at the end of
      // the trial.
      throw new RequestError('signed out', 401)
    },
  }
  return Object.assign(server, { records, book, reply, fates })
}

/** The app as it is after a start. Once closed, nothing of it goes on. */
async function startApp(server: ReturnType<typeof newServer>, random: Dice) {
  // Has to come before the imports below: they then load fresh copies, and what the former app
  // held in memory is gone, as after a real start.
  vi.resetModules()
  const { sendOrQueue } = await import('./offline-queue')
  const { OfflineStorage } = await import('@/utils/offline-storage')
  server.tellTime = (await import('@/platform/network/server-clock')).noteServerTime
  const { failure } = await import('@/platform/failures')
  const { noReply } = await import('@/utils/server/request-error')
  server.noReply = () => noReply(failure('network'), '')
  const fates = Object.values(server.fates)
  // The executor of the promise runs at once, so `now` is the real closing function before any
  // request can call it.
  const isClosed = { now: () => {} }
  const closed = new Promise<'closed'>((resolve) => (isClosed.now = () => resolve('closed')))

  /** `luck`: one in so many requests is answered; one in twice so many closes the app. */
  const post = async (body: string, luck: number) => {
    // With a luck of 1 `below` can give nothing but 0, so the request is answered. With 6 one in
    // six is sure to be, and the others draw from all fates, 'answered' among them.
    const fate = random.below(luck) ? random.pick(fates) : server.fates.answered!
    if (luck > 1 && !random.below(2 * luck)) {
      // The request is out and may still be booked, but the app won't hear of it. The empty catch
      // keeps its failure from counting as an unhandled rejection.
      fate(body).catch(() => {})
      setTimeout(isClosed.now, random.below(2000))
      return never
    }
    return fate(body)
  }
  return {
    closed,
    waiting: OfflineStorage.getPendingRequests,
    async book(body: { part_id: string; quantity: number }) {
      const write = { url, body, type: 'material', workOrderId: 'WO-1', fields } as const
      await sendOrQueue(() => post(JSON.stringify(body), 6), write)
    },
    sync: (luck: number) =>
      OfflineStorage.syncOfflineRequests({
        async request(_, options) {
          // With options it is a write, without them the reading of the list. The list is a copy,
          // so that a later booking doesn't slip into what the app has already read.
          if (options) return post(options.data, luck)
          if (luck > 1 && !random.below(3)) throw new RequestError('network')
          return server.reply({ items: [...server.records] })
        },
      }),
  }
}

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  // Only these three are faked; other ways of putting off work keep running by themselves.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  store.set('kalvio_token', 'T')
  store.set('kalvio_user', JSON.stringify({ user_id: 'U-1' }))
  upload.mockReset()
})
afterEach(() => vi.useRealTimers())

// The trial number is the seed, so a failing trial can be played again alone.
it('books each part exactly once, whatever fails and whenever the app is closed', async () => {
  const wrong: string[] = []
  for (let trial = 1; trial <= 60; trial++) {
    const random = dice(trial)
    // From ten minutes behind the phone's clock to just under ten minutes ahead.
    const server = newServer(random, random.below(1_200_000) - 600_000)
    // The queue belongs to a user and tenant, so a tenant of its own keeps the leftovers of one
    // trial out of the next.
    store.set('kalvio_tenant_id', `trial ${trial}`)
    // An iPhone that has just woken up says so.
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(trial % 2 === 0)
    let app = await startApp(server, random)
    const attempt = async (work: Promise<unknown>) => {
      // Closing may win over the work at hand. The next step then meets a new app, which knows of
      // the write only what was stored.
      if ((await pass(Promise.race([work, app.closed]))) === 'closed') app = await startApp(server, random)
    }

    const made: string[] = []
    for (let booking = 0; booking < 5; booking++) {
      // Most look alike, and a colleague books the same.
      const body = { part_id: random.pick(['bearing', 'bearing', 'belt']), quantity: random.pick([1, 1, 2]) }
      made.push(`${body.quantity} ${body.part_id}`)
      // An equal record by 'U-2' must not pass for the user's own write, or that write would be
      // struck off unsent.
      if (!random.below(3)) server.book(JSON.stringify(body), 'U-2')
      await attempt(app.book(body))
      await pass(wait(random.below(random.pick([3000, 90_000]))))
      if (!random.below(4)) await attempt(app.sync(3))
    }
    // Three rounds with trouble, then rounds in which each request is answered. The limit of 20
    // ends a trial whose queue doesn't empty, and the comparison below then shows what is missing.
    for (let round = 0; round < 20 && (await app.waiting()).length; round++) {
      await attempt(app.sync(round < 3 ? 3 : 1))
      await pass(wait(30_000))
    }
    const booked = server.records
      .filter((record) => record.created_by === 'U-1')
      .map((record) => `${Number(record.quantity)} ${record.part_id}`)
    // Sorted, since writes may arrive in another order than they were made. A missing booking and
    // a double one both make the two lists differ.
    if (booked.sort().join() !== made.sort().join())
      wrong.push(`trial ${trial}: made ${made.join()}; booked ${booked.join()}`)
  }
  expect(wrong).toEqual([])
})

// The refusal comes after 30 seconds, long after the form was told that its write is queued, so it
// can't be handed back there and has to turn up among the failed requests.
it('lets nobody wait in front of a silent server, and shows a late refusal in the profile', async () => {
  const { sendOrQueue } = await import('./offline-queue')
  const { OfflineStorage } = await import('@/utils/offline-storage')
  store.set('kalvio_tenant_id', 'silent')
  const write = { url, body: { content: 'noisy' }, type: 'comment', workOrderId: 'WO-1' } as const
  const refuse = async () => {
    await wait(30_000)
    throw new RequestError('closed', 422)
  }
  const from = Date.now()
  expect(await pass(sendOrQueue(refuse, write))).toHaveProperty('queued')
  expect(Date.now() - from).toBeLessThan(10_000)
  expect(await pass(OfflineStorage.getPendingRequests())).toHaveLength(1)
  // The rest of a series doesn't try what has just failed.
  expect(await pass(sendOrQueue(null, write))).toHaveProperty('queued')
  await pass(wait(40_000))
  expect(await pass(OfflineStorage.getFailedRequests())).toMatchObject([{ error: 'closed' }])
  // What is left is the write that was stored with `null`; it was not tried, so its count is still
  // 0.
  expect(await pass(OfflineStorage.getPendingRequests())).toMatchObject([{ retryCount: 0 }])
})

it('sends pictures before their write, each once, however often the network goes', async () => {
  const { sendOrQueue } = await import('./offline-queue')
  const { OfflineStorage } = await import('@/utils/offline-storage')
  store.set('kalvio_tenant_id', 'pictures')
  const files = ['a', 'b', 'c'].map((name) => ({
    file: `local://${name}/${name}.jpg`,
    kind: 'finding' as const,
    field: 'photo_urls',
  }))
  const body = { description: 'crack', photo_urls: [] }
  const write: QueuedWrite = {
    url,
    body,
    type: 'extra_finding',
    workOrderId: 'WO-1',
    fields: ['description'],
    files,
  }
  const taken = (_: string, file: string) => ({ url: `http://files/${file.slice(-5)}` })
  const arrived: unknown[] = []
  const post = async (sent: object) => arrived.push(sent)

  // The first picture arrives and the second gets no answer, so the write waits with 'b' and 'c'
  // still to go and `post` hasn't been called.
  upload.mockImplementationOnce(taken).mockRejectedValueOnce(new RequestError('network'))
  expect(await pass(sendOrQueue(post, write))).toHaveProperty('queued')
  // On the second way 'b' arrives and 'c' is refused for good. The write then goes out without 'c'
  // instead of being held up by it.
  upload.mockImplementationOnce(taken).mockRejectedValueOnce(new RequestError('too large', 413))
  const auth = {
    request: async (_: string, options?: { data: string }) => options && post(JSON.parse(options.data)),
  }
  await pass(OfflineStorage.syncOfflineRequests(auth))
  expect(upload.mock.calls.map(([, file]) => file.slice(-5))).toEqual(['a.jpg', 'b.jpg', 'b.jpg', 'c.jpg'])
  const photo_urls = ['http://files/a.jpg', 'http://files/b.jpg']
  expect(arrived).toEqual([{ ...body, photo_urls }])

  // A slow one goes on by itself: meanwhile nobody else sends it.
  upload.mockImplementation(async (order: string, file: string) => {
    // Three pictures take 150 seconds. The sync below comes less than 90 seconds after the start,
    // with one picture up, and must leave the write alone because its attempt was renewed with
    // that step.
    await wait(50_000)
    return taken(order, file)
  })
  const result = await pass(sendOrQueue(post, write))
  await pass(wait(80_000))
  expect(await pass(OfflineStorage.syncOfflineRequests(auth))).toMatchObject({ waitCount: 1 })
  expect(await pass('ending' in result ? result.ending! : Promise.reject(result))).toMatchObject({
    missing: 0,
  })
  expect(arrived).toHaveLength(2)
  expect(await pass(OfflineStorage.getPendingRequests())).toEqual([])
})
