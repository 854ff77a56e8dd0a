/** Who is asking, as the server wants to hear it. Read from the store at every request. */
import { closeNotice } from '@/platform/messages/notice'
import * as store from '@/platform/storage/store'
import { currentOwner, resolveRequestTenantId } from './owner'
import { isOwnServer } from './server-address'

export const storedToken = (): string => store.get('kalvio_token') || ''

/** Token and tenant for the server in force; nothing for any other address. */
export function sessionHeaders(url: string): Record<string, string> {
  if (!isOwnServer(url)) return {}
  const token = storedToken()
  return {
    ...(token && { Authorization: `Bearer ${token}` }),
    'X-Tenant-ID': resolveRequestTenantId(),
  }
}

/** The headers of a JSON request. What the session says can't be said otherwise by a caller. */
export function requestHeaders(url: string, own: Record<string, string> = {}): Record<string, string> {
  const session = sessionHeaders(url)
  const taken = Object.keys(session).map((name) => name.toLowerCase())
  const others = Object.entries(own).filter(([name]) => !taken.includes(name.toLowerCase()))
  return { 'Content-Type': 'application/json', ...Object.fromEntries(others), ...session }
}

/** Token and tenant for file transfers, which name an empty authorization when nobody is signed in. */
export function transferHeaders(url: string): Record<string, string> {
  return isOwnServer(url) ? { Authorization: '', ...sessionHeaders(url) } : {}
}

/**
 * The stored session ends; tenant, language and server address stay. What waited for the user to open it goes too: the
 * next one on this phone may be somebody else.
 */
export function forgetSession(): void {
  // The screens that close now still save what was entered, for whoever entered it.
  currentOwner()
  store.remove(...ofTheSession)
  closeNotice()
}

const ofTheSession = [
  'kalvio_token',
  'kalvio_user',
  'kalvio_permissions',
  'kalvio_workorders_notice',
  'kalvio_shown_notices',
  'kalvio_pending_notification_target',
  'kalvio_pending_grouped_workorder_target',
] as const
