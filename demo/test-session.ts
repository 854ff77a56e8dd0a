/** What a test of the demo server begins with: a fresh server, where `demo` is signed in at the first company. */
import { afterEach, beforeEach } from 'vitest'
import { createDemo } from './server'

export type Json = Record<string, any> // oxlint-disable-line typescript/no-explicit-any

export function useDemo() {
  let demo: ReturnType<typeof createDemo>
  let token = ''
  const authorization = () => ({ Authorization: `Bearer ${token}` })

  /** `path` stands below `/api/v1`. */
  async function call(method: string, path: string, data?: unknown, tenant = 'TENANT-EAST') {
    const reply = await demo.app.request(`/api/v1${path}`, {
      method,
      headers: { 'X-Tenant-ID': tenant, ...(token && authorization()) },
      body: data === undefined || data instanceof FormData ? data : JSON.stringify(data),
    })
    const body: Json = await reply.json()
    return { status: reply.status, body }
  }
  async function signIn(name: string) {
    token = ''
    token = (await call('POST', '/auth/login', { username: name, password: name })).body.access_token
  }

  beforeEach(async () => {
    demo = createDemo({ push: 0 })
    await signIn('demo')
  })
  afterEach(() => demo.close())

  return {
    call,
    get: async (path: string, tenant?: string) => (await call('GET', path, undefined, tenant)).body,
    signIn,
    authorization,
    /** Any address, without a session. */
    request: (path: string, init?: RequestInit) => demo.app.request(path, init),
    listen: () => demo.listen(0, 0),
  }
}
