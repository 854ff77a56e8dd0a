/** Which tenants the typed credentials open. Asked as soon as both fields rest. */
import { computed, readonly, ref, shallowRef, watch } from 'vue'
import { useLatest } from '@/composables/latest'
import { useTimer } from '@/composables/screen'
import * as store from '@/platform/store'
import type { Off, Tenant } from '@/types'
import { failureText } from '@/utils/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileTenant } from '@/utils/mobile-tenant'
import { verifyCredentials, type Credentials, type Verification } from './requests'

const restMs = 800

/** The tenant used last, else the server's choice, else the first. One that is no longer open leads to the first. */
export function preselect(tenants: readonly Tenant[], last: string | undefined, reply: Verification | null) {
  const wanted = last || reply?.default_tenant_id
  return tenants.find((tenant) => tenant.tenant_id === wanted) ?? tenants[0]
}

const currentTenant = (): Tenant => ({
  ...MobileTenant.buildCurrentTenantFallback(),
  is_default_fallback: true,
})

export function useTenants(form: Credentials) {
  const tenants = shallowRef<Tenant[]>([])
  const selected = shallowRef<Tenant>()
  const verifying = ref(false)
  const error = ref('')
  const verifiedFor = shallowRef<Credentials | null>(null)
  const latest = useLatest()
  const timers = useTimer()
  let stopWaiting: Off = () => {}

  const verified = computed(
    () =>
      verifiedFor.value !== null &&
      verifiedFor.value.username === form.username &&
      verifiedFor.value.password === form.password,
  )

  function forget(): void {
    stopWaiting()
    latest.drop()
    verifying.value = false
    verifiedFor.value = null
    error.value = ''
    tenants.value = []
    selected.value = undefined
  }

  async function verify(): Promise<void> {
    stopWaiting()
    const { username, password } = form
    if (!username || !password || verifying.value || verified.value) return
    const isCurrent = latest.start()
    verifying.value = true
    error.value = ''
    try {
      const reply = await verifyCredentials({ username, password })
      if (!isCurrent()) return
      const open = reply?.accessible_tenants ?? []
      tenants.value = open.length ? open : [currentTenant()]
      selected.value = preselect(tenants.value, store.get('kalvio_last_tenant_id'), reply)
      verifiedFor.value = { username, password }
    } catch (failure) {
      if (!isCurrent()) return
      forget()
      error.value = failureText(failure, {
        status: { 401: '用户名或密码错误' },
        server: true,
        fallback: '验证失败',
      })!
      writeLog('warn', 'pages/login/login', '[Login] credentials not verified:', error.value)
    } finally {
      if (latest.isLast(isCurrent)) verifying.value = false
    }
  }

  function verifySoon(): void {
    stopWaiting()
    if (form.username && form.password) stopWaiting = timers.after(restMs, () => void verify())
  }

  /** What runs is about other credentials by now. */
  function typed(): void {
    latest.drop()
    verifying.value = false
    verifySoon()
  }
  watch(
    () => form.username,
    () => {
      forget()
      typed()
    },
    { flush: 'sync' },
  )
  watch(() => form.password, typed, { flush: 'sync' })

  /** What the picker shows while there is nothing to pick. */
  const state = computed(() => {
    if (verifying.value) return t('login.verifying')
    if (error.value) return error.value
    return t(verified.value ? 'login.selectTenant' : 'login.enterCredentialsFirst')
  })

  return {
    /** Empty until they belong to what stands in the fields. */
    tenants: computed(() => (verified.value ? tenants.value : [])),
    selected: computed(() => selected.value),
    verified,
    verifying: readonly(verifying),
    error: readonly(error),
    state,
    forget,
    verify,
    verifySoon,
    /** Asks again although nothing was typed. */
    refresh(): Promise<void> {
      forget()
      return verify()
    },
    select(tenant: Tenant): void {
      selected.value = tenant
      MobileTenant.setTenant(tenant.tenant_id, tenant.tenant_name, tenant.tenant_code)
    },
  }
}

export type Tenants = ReturnType<typeof useTenants>
