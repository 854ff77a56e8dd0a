import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import * as store from '@/platform/storage/store'
import { apiRequest } from '../server/request'
import { currentOwner } from './owner'

const signIn = (user: string, tenant: string) => {
  store.set('kalvio_token', `token of ${user}`)
  store.set('kalvio_user', JSON.stringify({ user_id: user }))
  store.set('kalvio_tenant_id', tenant)
}
const asked: string[] = []
let answer = () => {}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['performance'] })
  signIn('U-1', 'T-1')
  currentOwner()
  vi.advanceTimersByTime(2000)
  asked.length = 0
  vi.stubGlobal('fetch', async (url: string) => {
    asked.push(url.split('/').at(-1)!)
    if (url.endsWith('slow')) await new Promise<void>((resolve) => (answer = resolve))
    return new Response('{}')
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

it.each([
  ['another user', 'U-2', 'T-1'],
  ['another tenant', 'U-1', 'T-2'],
])('sends nothing of a save that was begun before %s came', async (_, user, tenant) => {
  const write = (target: string) => apiRequest(target, { method: 'POST', data: {} })
  // It goes on after a failure, as one does that leaves out a photo.
  const saving = write('/slow')
    .catch(() => {})
    .then(() => write('/rest'))
  const reading = apiRequest('/slow')
  signIn(user, tenant)
  answer()
  await expect(reading).rejects.toMatchObject({ detail: { kind: 'cancelled' } })
  await expect(saving).rejects.toMatchObject({ detail: { kind: 'cancelled' } })
  expect(asked).toEqual(['slow', 'slow'])

  // Whoever taps begins something new.
  document.body.click()
  await write('/new')
  expect(asked.at(-1)).toBe('new')
})
