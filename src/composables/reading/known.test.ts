import { expect, it, vi } from 'vitest'
import { keepReply, keptReply } from '@/utils/offline/copies'
import { known, newKnown } from './known'

const refusal = Object.assign(new Error('no right'), { status: 403 })

it('keeps what was read when the server can not be asked, but not from who may no longer see it', async () => {
  const ask = vi.fn(async () => ['a'])
  const list = newKnown(ask)
  await Promise.all([list.read(), list.read()])
  await list.read(60_000)
  expect(ask).toHaveBeenCalledOnce()
  ask.mockRejectedValueOnce(new Error('no network'))
  expect([await list.read(), list.failed.value]).toEqual([['a'], true])
  ask.mockRejectedValueOnce(refusal)
  expect([await list.renew(), list.failed.value]).toEqual([undefined, true])
})

it('shows what the phone knows while the server is silent', async () => {
  keepReply('places', { found: ['shelf'], readAt: 1 })
  await vi.waitFor(async () => expect(await keptReply('places')).toBeDefined())
  const places = known('places', () => new Promise<string[]>(() => {}))
  void places.read()
  await vi.waitFor(() => expect(places.value.value).toEqual(['shelf']))
  expect(places.loading.value).toBe(true)
})
