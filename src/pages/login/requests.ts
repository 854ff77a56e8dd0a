/** The sign-in screen's own calls. There is no session yet, so they carry no token and no stored tenant. */
import * as http from '@/platform/http'
import type { Tenant, User } from '@/types'
import { send } from '@/utils/server/request-send'
import { buildApiUrl } from '@/utils/session/server-address'
import { defaultTenantId } from '@/utils/session/session-headers'

export interface Credentials {
  username: string
  password: string
}

export interface Verification {
  accessible_tenants?: Tenant[] | null
  default_tenant_id?: string | null
}

export interface SignInReply {
  access_token?: string
  user?: User | null
  is_global_user?: boolean
  accessible_tenants?: Tenant[] | null
}

const probeTimeout = 6000

const post = <T>(target: string, data: Credentials, header: Record<string, string> = {}): Promise<T> =>
  send<T>(
    buildApiUrl(target),
    { method: 'POST', data, header: { 'Content-Type': 'application/json', ...header } },
    (status) => status === 200,
  )

export const requestVerification = ({ username, password }: Credentials) =>
  post<Verification | null>('/api/v1/auth/verify-credentials', { username, password })

export const requestSession = ({ username, password }: Credentials, tenantId: string) =>
  post<SignInReply | null>(
    '/api/v1/auth/login',
    { username, password },
    { 'X-Tenant-ID': tenantId || defaultTenantId },
  )

/** The status with which the server answers. Rejects when it doesn't. */
export async function probeServer(address: string): Promise<number> {
  const { status } = await http.request({ url: `${address}/docs`, timeout: probeTimeout })
  return status
}
