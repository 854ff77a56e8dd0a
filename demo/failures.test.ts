// @vitest-environment node
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createDemo } from './server'

/**
 * Replaced before every test, so neither ordered failures nor written comments reach the next one.
 */
let demo: ReturnType<typeof createDemo>
let api = ''
let headers: Record<string, string> = {}

beforeEach(async () => {
  demo = createDemo({ push: 0 })
  // Port 0 lets the system pick a free port, so the address is known only once listen has
  // answered.
  api = `http://127.0.0.1:${(await demo.listen(0, 0)).port}/api/v1`
  const body = JSON.stringify({ username: 'demo', password: 'demo' })
  const { access_token } = await (await fetch(`${api}/auth/login`, { method: 'POST', body })).json()
  headers = { Authorization: `Bearer ${access_token}`, 'X-Tenant-ID': 'TENANT-EAST' }
})
afterEach(() => demo.close())

/**
 * Orders a failure without using the network. The path is matched as a part, so a login goes
 * through untouched.
 */
const fail = (how: object) =>
  demo.app.request('/demo/fail', { method: 'POST', body: JSON.stringify({ path: '/comments', ...how }) })
const address = () => `${api}/work-orders/WO-310000-0033/comments`
const write = (content: string) =>
  fetch(address(), { method: 'POST', headers, body: JSON.stringify({ content }) })
const written = async () => (await fetch(address(), { headers })).text()

test('a reply gets lost after the request was carried out, a dropped request leaves nothing', async () => {
  // Used up after one request, since times falls back to 1. The next write then meets the failure
  // ordered next.
  await fail({ method: 'POST', lost: true })
  await expect(write('first')).rejects.toThrow()
  await fail({ method: 'POST', dropped: true })
  await expect(write('second')).rejects.toThrow()
  expect((await write('third')).status).toBeLessThan(300)
  const comments = await written()
  expect(comments).toContain('first')
  expect(comments).not.toContain('second')
  expect(comments).toContain('third')
})

test('a silent server answers late, or refuses late', async () => {
  await fail({ silent: 0.3 })
  await fail({ silent: 0.3, status: 409, message: '已关闭' })
  const began = performance.now()
  expect((await write('late')).ok).toBe(true)
  // Two writes are held for 300 ms each, 600 in all. The limits of 290 and 590 allow for timers
  // that fire slightly early.
  expect(performance.now() - began).toBeGreaterThan(290)
  const refused = await write('never')
  expect(performance.now() - began).toBeGreaterThan(590)
  expect([refused.status, (await refused.json()).message]).toEqual([409, '已关闭'])
  expect(await written()).not.toContain('never')
})
