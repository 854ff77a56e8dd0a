/*
 * Drives the record store against IndexedDB itself: order and separation by owner, changes that
 * are whole or nothing, a full device, a page that is left and a device that doesn't answer. The
 * tests share one database, so the records of the kind are removed before each test. Trouble comes
 * from outside, by replacing `put`, sending page events or holding a transaction open, and the
 * outcome is read back from the database.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import * as database from './database'
import { answer } from './indexed-db'

const owner = { userId: 'U1', tenantId: 'T1' }
const kind = 'inspection_snapshot'
/**
 * `list` gives values without their ids, so a record names itself by its first key, as in { a: 1
 * }.
 */
const ids = () =>
  database.read(async (open) => (await open(kind, owner).list()).map((each) => Object.keys(each)[0]))

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  await database.removeOldest(kind, {})
})

it('keeps records apart by owner, in the order in which they came', async () => {
  await database.change(async (open) => {
    for (const id of ['b', 'a', 'c']) await open(kind, owner).put(id, { [id]: 1 })
    await open(kind, owner).put('b', { b: 2 })
    // `U` is the beginning of `U1`, so the two shelves lie side by side in key order, and clearing
    // one must not reach into the other.
    await open(kind, { ...owner, userId: 'U' }).put('a', { other: 1 })
  })
  expect(await ids()).toEqual(['b', 'a', 'c'])
  await database.change((open) => open(kind, { ...owner, userId: 'U' }).clear())
  expect(await database.read((open) => open(kind, owner).get('b'))).toEqual({ b: 2 })
})

it('changes everything or nothing, also when two do it at once', async () => {
  const add = () =>
    database.change(async (open) => {
      const found = (await open(kind, owner).get('n')) as { n: number } | undefined
      await open(kind, owner).put('n', { n: (found?.n ?? 0) + 1 })
    })
  await Promise.all([add(), add(), add()])
  const failing = database.change(async (open) => {
    await open(kind, owner).clear()
    throw new Error('changed my mind')
  })
  await expect(failing).rejects.toThrow('changed my mind')
  expect(await database.read((open) => open(kind, owner).get('n'))).toEqual({ n: 3 })
})

it('gives up what may go when the device is full, and says when that was not enough', async () => {
  const put = IDBObjectStore.prototype.put
  for (const id of ['1', '2', '3', '4'])
    await database.change((open) => open(kind, owner).put(id, { [id]: 1 }))
  let room = 0
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
    if (room < 1) throw new DOMException('full', 'QuotaExceededError')
    room--
    return put.call(this, value, key)
  })
  database.whenFull(async () => {
    const removed = await database.removeOldest(kind, {
      most: 1,
      keep: async (_, { id }) => ['1', 'new'].includes(id),
    })
    // Two removals make room for one record. The first try fails, 2 goes and room is 0.5; the
    // second fails, 3 goes and room is 1; the third stores `new`. For 5 only 4 may go, so the next
    // call removes nothing and the change rejects.
    room += removed / 2
    return removed > 0
  })
  await database.change((open) => open(kind, owner).put('new', { new: 1 }))
  expect(await ids()).toEqual(['1', '4', 'new'])
  await expect(database.change((open) => open(kind, owner).put('5', {}))).rejects.toMatchObject({
    kind: 'full',
  })
  expect(await ids()).toEqual(['1', 'new'])
})

/** The tables as another page of the app gets them. */
const elsewhere = async () => {
  const connection = await answer(indexedDB.open('kalvio'))
  return connection.transaction('records', 'readwrite').objectStore('records')
}

it('holds up no other page when its own is left, and goes on when that is shown again', async () => {
  const turn = (type: string) => dispatchEvent(Object.assign(new Event(type), { persisted: true }))
  let isLeft = false
  const change = database.change(async (open) => {
    await open(kind, owner).put('1', { 1: 1 })
    // `dispatchEvent` answers true here, so the page is left only once: the run after `pageshow`
    // goes through to the end.
    if (!isLeft) isLeft = turn('pagehide')
    await open(kind, owner).put('2', { 2: 1 })
  })
  await vi.waitUntil(() => isLeft)
  const later = database.change((open) => open(kind, owner).put('3', { 3: 1 }))
  expect(await answer((await elsewhere()).count())).toBe(0)
  turn('pageshow')
  await Promise.all([change, later])
  expect((await ids()).toSorted()).toEqual(['1', '2', '3'])
})

it('gives up when the device is silent, and stores nothing afterwards', async () => {
  const records = await elsewhere()
  let isBlocked = true
  // An IndexedDB transaction lives while it has requests, so each answer asks again and the change
  // behind it can't start.
  const block = () => isBlocked && records.count().addEventListener('success', block)
  block()
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const change = database.change((open) => open(kind, owner).put('1', { 1: 1 }))
  const refused = expect(change).rejects.toMatchObject({ kind: 'unavailable' })
  // The clock starts only once the transaction has been asked for; time moved on earlier would not
  // count.
  await vi.waitUntil(() => vi.getTimerCount() > 0)
  await vi.advanceTimersByTimeAsync(10_000)
  await refused
  vi.useRealTimers()
  isBlocked = false
  expect(await ids()).toEqual([])
})
