/** The one server that the app talks to: the build's own, or the one that the user has set on the sign-in screen. */
import * as store from '@/platform/storage/store'
import { system } from '@/platform/device/system'

export const defaultServerAddress: string =
  import.meta.env.VITE_SERVER_ADDRESS?.replace(/\/+$/, '') || `http://${system.pageHost()}:8000`

/** Scheme, host and optional port of what the user typed; '' when it is no address. */
export function normalizeServerAddress(text: string | null | undefined): string {
  const typed = (text ?? '').trim()
  // It alone may have a path.
  if (typed === defaultServerAddress) return typed
  const address = /^[a-z][a-z\d+.-]*:\/\//i.test(typed) ? typed : `http://${typed}`
  const [, scheme, authority] = /^([^:]+):\/\/([^/?#\s]+)/.exec(address) ?? []
  const host = authority?.replace(/:$/, '')
  return scheme && host && /^[\w.:[\]-]+$/.test(host) ? `${scheme.toLowerCase()}://${host}` : ''
}

/** Host and port: a server that moves from http to https is still the same. */
const hostOf = (address: string) => normalizeServerAddress(address).split('://')[1]?.toLowerCase()

/**
 * Stores the address and answers the one in force. Throws "INVALID_API_BASE_URL" for what is none.
 *
 * It also notes to which server the work on this phone belongs (see `owner.ts`). Only a user's choice changes that: a
 * release with a new address of its own takes along what waits.
 */
export function storeServerAddress(text: string): string {
  const address = normalizeServerAddress(text)
  if (!address) throw new Error('INVALID_API_BASE_URL')
  const host = hostOf(address)
  const isNew = host !== hostOf(getServerBaseUrl())
  store.setAll({
    api_base_url: address,
    ...(isNew && { kalvio_other_server: host === hostOf(defaultServerAddress) ? '' : host }),
  })
  return getServerBaseUrl()
}

export const clearStoredServerAddress = (): void => store.remove('api_base_url', 'kalvio_other_server')

export const getStoredServerAddress = (): string => normalizeServerAddress(store.get('api_base_url'))

export const getServerBaseUrl = (): string => getStoredServerAddress() || defaultServerAddress

const isAbsolute = (address: string) => /^https?:\/\//i.test(address)

/** The absolute address of a server path. */
export function buildApiUrl(path = ''): string {
  if (isAbsolute(path)) return path
  return getServerBaseUrl() + (path && !path.startsWith('/') ? `/${path}` : path)
}

/** The absolute address of a file that the server named, '' without one. */
export function resolveFileUrl(path: unknown): string {
  return typeof path === 'string' && path ? buildApiUrl(path) : ''
}

/** Whether the address belongs to the server in force. Token and tenant go nowhere else. */
export function isOwnServer(url: string): boolean {
  try {
    return new URL(url).origin === new URL(getServerBaseUrl()).origin
  } catch {
    return false
  }
}
