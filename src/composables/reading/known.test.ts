/*
 * Checks when a shared list asks the server and when it makes do with what it has. Each test uses
 * a list name of its own, because `known` hands out one instance per name, user and tenant, and
 * its copy on the phone goes by that name too.
 */
import { effectScope } from 'vue'
import { expect, it, vi } from 'vitest'
import { keepReply, keptReply } from '@/utils/offline/copies'
import { RequestError } from '@/utils/server/request-error'
import { known } from './known'

it('asks once for all views, also when the first one closes, and again only for what is older', async () => {
  const ask = vi.fn(async () => ['a'])
  const view = effectScope()
  const first = view.run(() => known('shelves', ask).read())
  view.stop()
  expect(await Promise.all([first, known('shelves', ask).read()])).toEqual([['a'], ['a']])
  await known('shelves', ask).read(60_000)
  expect(ask).toHaveBeenCalledOnce()
})

it('keeps what was read when the server can not be asked, but not for who may no longer see it', async () => {
  const ask = vi.fn(async () => ['a'])
  const list = known('tools', ask)
  await list.read()
  ask.mockRejectedValueOnce(new RequestError('no network'))
  expect([await list.read(), list.failed.value]).toEqual([['a'], true])
  // Unlike the failure without a reply above, a 403 takes the rows away and removes the copy.
  ask.mockRejectedValueOnce(new RequestError('no right', 403))
  expect([await list.read(), list.failed.value]).toEqual([undefined, true])
  await vi.waitFor(async () => expect(await keptReply('tools')).toBeUndefined())
})

it('shows what the phone knows while the server is silent, and does not ask for what is new enough', async () => {
  keepReply('places', ['shelf'], { readAt: Date.now() - 1000 })
  await vi.waitFor(async () => expect(await keptReply('places')).toBeDefined())
  const ask = vi.fn(() => new Promise<string[]>(() => {}))
  const places = known('places', ask)
  // The copy is one second old and up to a minute is accepted, so nothing is asked.
  expect([await places.read(60_000), ask.mock.calls.length]).toEqual([['shelf'], 0])
  void places.read()
  expect([places.value.value, places.loading.value]).toEqual([['shelf'], true])
})

it('asks again for what was read while the clock of the phone was ahead', async () => {
  // Read an hour ahead, the copy has a negative age, which a plain comparison with 60 000 would
  // take for new.
  keepReply('racks', ['old'], { readAt: Date.now() + 3_600_000 })
  await vi.waitFor(async () => expect(await keptReply('racks')).toBeDefined())
  expect(await known('racks', async () => ['new']).read(60_000)).toEqual(['new'])
})
