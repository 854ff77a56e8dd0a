/** The sign-in screen's own calls. */
import * as http from '@/platform/network/http'
import type { Tenant, User } from '@/types'
import { postCredentials, type Credentials } from '@/utils/server/credentials'
import { defaultTenantId } from '@/utils/session/owner'

/**
 * Any field may be missing, so signIn takes a reply without access_token for a failed sign-in.
 */
export interface SignInReply {
  access_token?: string
  user?: User | null
  is_global_user?: boolean
  accessible_tenants?: Tenant[] | null
}

const probeTimeout = 6000

/**
 * The tenant travels in a header, not among the credentials. An empty one gives way to the default
 * tenant.
 */
export const requestSession = (credentials: Credentials, tenantId: string) =>
  postCredentials<SignInReply | null>('/api/v1/auth/login', credentials, {
    'X-Tenant-ID': tenantId || defaultTenantId,
  })

/** The status with which the server answers. Rejects when it doesn't. */
export async function probeServer(address: string): Promise<number> {
  // Only the status matters; the page itself is not read.
  const { status } = await http.request({ url: `${address}/docs`, timeout: probeTimeout })
  return status
}
