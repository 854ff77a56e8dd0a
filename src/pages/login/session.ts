/** Begins a session and keeps what it brings. */
import * as store from '@/platform/storage/store'
import type { Tenant } from '@/types'
import { MobileAuth } from '@/utils/mobile-auth'
import { MobileTenant } from '@/utils/mobile-tenant'
import type { Credentials } from '@/utils/server/credentials'
import { requestSession, type SignInReply } from './requests'

interface SignIn extends Credentials {
  tenant: Tenant
  /** All that these credentials open. */
  tenants: readonly Tenant[]
  rememberMe: boolean
}

/** What went wrong, by its text. */
type SignInProblem = 'login.loginFailed' | 'login.notKept'

/** Global users may enter more tenants than their credentials named. */
function tenantsOf(reply: SignInReply): Tenant[] | null {
  const { user } = reply
  if (user?.is_global_user !== true && reply.is_global_user !== true) return null
  return [user?.accessible_tenants, reply.accessible_tenants].find(Array.isArray) ?? []
}

/** Null when somebody is signed in afterwards. Rejects when the server refuses or doesn't answer. */
export async function signIn({
  username,
  password,
  tenant,
  tenants,
  rememberMe,
}: SignIn): Promise<SignInProblem | null> {
  const { tenant_id, tenant_name, tenant_code } = tenant
  // With another tenant still in force, everything would be read from there and written there.
  if (!MobileTenant.setTenant(tenant_id, tenant_name || tenant_id, tenant_code)) return 'login.notKept'
  const reply = await requestSession({ username, password }, tenant_id)
  if (!reply?.access_token) return 'login.loginFailed'

  const { user } = reply
  const isKept =
    MobileAuth.setToken(reply.access_token) &&
    (!user || MobileAuth.setUser(user)) &&
    (!Array.isArray(user?.permissions) || MobileAuth.setPermissions(user.permissions))
  if (!isKept) {
    MobileAuth.logout()
    return 'login.notKept'
  }
  MobileAuth.startSessionHeartbeat()
  if (!MobileAuth.getPermissions().length) {
    await MobileAuth.validateToken()
    // The server didn't know its own token: that has signed out again.
    if (!MobileAuth.getToken()) return 'login.loginFailed'
  }

  // The name outlives the sign-out. The password is never stored.
  if (rememberMe) store.setAll({ kalvio_remember: 'true', kalvio_username: username })
  else store.remove('kalvio_remember', 'kalvio_username')
  store.set('kalvio_last_tenant_id', tenant_id)
  const global = tenantsOf(reply)
  if (global) store.set('kalvio_is_global_user', 'true')
  else store.remove('kalvio_is_global_user')
  MobileTenant.saveTenantList(global ?? [...tenants])
  return null
}
