import { afterEach, expect, it, vi } from 'vitest'
import * as store from '@/platform/storage/store'
import * as server from './server-address'

afterEach(() => server.clearStoredServerAddress())

it.each([
  ['10.0.0.5:8000/app?x=1', 'http://10.0.0.5:8000'],
  ['  HTTPS://Plant.example:/ ', 'https://Plant.example'],
  ['http://[::1]:8000', 'http://[::1]:8000'],
  ['plant.example extra', 'http://plant.example'],
  ['http://user@plant.example', ''],
  ['http://', ''],
  ['设备.example', ''],
  ['', ''],
])('normalizes %j', (typed, address) => expect(server.normalizeServerAddress(typed)).toBe(address))

it('builds addresses on the server in force', () => {
  expect(server.buildApiUrl('/a')).toBe(`${server.defaultServerAddress}/a`)
  expect(() => server.storeServerAddress('a@b')).toThrow('INVALID_API_BASE_URL')
  expect(server.storeServerAddress('plant:8000/x')).toBe('http://plant:8000')
  expect(server.buildApiUrl()).toBe('http://plant:8000')
  expect(server.buildApiUrl('a')).toBe('http://plant:8000/a')
  expect(server.buildApiUrl('HTTPS://other/a')).toBe('HTTPS://other/a')
  expect(server.resolveFileUrl('uploads/1.png')).toBe('http://plant:8000/uploads/1.png')
  expect(server.resolveFileUrl({ url: 'x' })).toBe('')
})

it('takes the address of a release with a "/" at its end, too', async () => {
  vi.stubEnv('VITE_SERVER_ADDRESS', 'https://plant.example/maintenance/')
  vi.resetModules()
  const { buildApiUrl, defaultServerAddress, storeServerAddress } = await import('./server-address')
  vi.unstubAllEnvs()
  expect(buildApiUrl('/api')).toBe('https://plant.example/maintenance/api')
  // Whoever tries the address that is in force, and saves it, doesn't lose its path.
  storeServerAddress(defaultServerAddress)
  expect(buildApiUrl('/api')).toBe('https://plant.example/maintenance/api')
})

it('tells the own server from others that look like it', () => {
  server.storeServerAddress('http://plant:8000')
  expect(server.isOwnServer('HTTP://PLANT:8000/a')).toBe(true)
  for (const url of [
    'http://plant:8000.evil.example/',
    'http://plant:8000@evil.example/',
    'http://plant/',
    '/a',
  ]) {
    expect(server.isOwnServer(url)).toBe(false)
  }
})

it('notes a server that users have set, and leaves what waits for the one in force where it is', () => {
  const noted = (address: string) => {
    server.storeServerAddress(address)
    return store.get('kalvio_other_server')
  }
  // Set before it was noted: a second time is no move.
  store.set('api_base_url', 'http://old:8000')
  expect(noted('old:8000')).toBeUndefined()
  expect(noted('Plant:8000')).toBe('plant:8000')
  expect(noted('https://plant:8000')).toBe('plant:8000')
  expect(noted(server.defaultServerAddress)).toBe('')
})
