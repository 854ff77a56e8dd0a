/** Begins a session and keeps what it brings. */
import * as store from '@/platform/store'
import type { Tenant } from '@/types'
import { MobileAuth } from '@/utils/mobile-auth'
import { MobileTenant } from '@/utils/mobile-tenant'
import { requestSession, type Credentials, type SignInReply } from './requests'

export interface SignIn extends Credentials {
  tenant: Tenant
  /** All that these credentials open. */
  tenants: readonly Tenant[]
  rememberMe: boolean
}

function keepFlag(key: 'kalvio_remember' | 'kalvio_is_global_user', on: boolean): void {
  if (on) store.set(key, 'true')
  else store.remove(key)
}

/** Global users may enter more tenants than their credentials named. */
function tenantsOf(reply: SignInReply): Tenant[] | null {
  const { user } = reply
  if (user?.is_global_user !== true && reply.is_global_user !== true) return null
  return [user?.accessible_tenants, reply.accessible_tenants].find(Array.isArray) ?? []
}

/** Whether somebody is signed in afterwards. Rejects when the server refuses or doesn't answer. */
export async function signIn({ username, password, tenant, tenants, rememberMe }: SignIn): Promise<boolean> {
  const { tenant_id, tenant_name, tenant_code } = tenant
  MobileTenant.setTenant(tenant_id, tenant_name || tenant_id, tenant_code)
  const reply = await requestSession({ username, password }, tenant_id)
  if (!reply?.access_token) return false

  MobileAuth.setToken(reply.access_token)
  MobileAuth.startSessionHeartbeat()
  const { user } = reply
  if (user) {
    MobileAuth.setUser(user)
    if (Array.isArray(user.permissions)) MobileAuth.setPermissions(user.permissions)
  }
  if (!MobileAuth.getPermissions().length) {
    await MobileAuth.validateToken()
    // The server didn't know its own token: that has signed out again.
    if (!MobileAuth.getToken()) return false
  }

  keepFlag('kalvio_remember', rememberMe)
  store.set('kalvio_last_tenant_id', tenant_id)
  const global = tenantsOf(reply)
  keepFlag('kalvio_is_global_user', global !== null)
  MobileTenant.saveTenantList(global ?? [...tenants])
  return true
}
