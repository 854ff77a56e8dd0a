import type { Tenant } from '@/types'
import { send } from './request-send'
import { buildApiUrl } from '../session/server-address'

export interface Credentials {
  username: string
  password: string
}

export interface Verification {
  accessible_tenants?: Tenant[] | null
  default_tenant_id?: string | null
}

/** Whatever is asked with a name and a password carries no token and no stored tenant. */
export const postCredentials = <T>(
  target: string,
  { username, password }: Credentials,
  header: Record<string, string> = {},
): Promise<T> =>
  send<T>(
    buildApiUrl(target),
    {
      method: 'POST',
      data: { username, password },
      header: { 'Content-Type': 'application/json', ...header },
    },
    (status) => status === 200,
  )

/** Rejects with 401 when they are wrong. Nobody is signed in or out by it. */
export const requestVerification = (credentials: Credentials) =>
  postCredentials<Verification | null>('/api/v1/auth/verify-credentials', credentials)
