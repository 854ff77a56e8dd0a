/** Which tenants the typed credentials open. Asked as soon as both fields rest. */
import { computed, readonly, ref, shallowRef, watch } from 'vue'
import { useLatest } from '@/composables/reading/latest'
import { useTimer } from '@/composables/screen/timers'
import * as store from '@/platform/storage/store'
import type { Off, Tenant } from '@/types'
import { failureText, statusOf } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileTenant } from '@/utils/mobile-tenant'
import { requestVerification, type Credentials, type Verification } from '@/utils/server/credentials'

const restMs = 800

/** The tenant used last, else the server's choice, else the first. One that is no longer open leads to the first. */
export function preselect(tenants: readonly Tenant[], last: string | undefined, reply: Verification | null) {
  const wanted = last || reply?.default_tenant_id
  return tenants.find((tenant) => tenant.tenant_id === wanted) ?? tenants[0]
}

const getDefaultTenantOption = (): Tenant => ({
  ...MobileTenant.buildCurrentTenantFallback(),
  is_default_fallback: true,
})

export function useTenants(form: Credentials) {
  const tenantList = shallowRef<Tenant[]>([])
  const selectedTenant = shallowRef<Tenant>()
  const verifying = ref(false)
  /** Why the credentials opened nothing: they are wrong, or nobody could say. */
  const problem = shallowRef<{ text: string; isRefusal: boolean } | null>(null)
  const lastCredentials = shallowRef<Credentials | null>(null)
  const latest = useLatest()
  const timers = useTimer()
  let stopWaiting: Off = () => {}

  const verified = computed(
    () =>
      lastCredentials.value !== null &&
      lastCredentials.value.username === form.username &&
      lastCredentials.value.password === form.password,
  )

  function resetTenantState(): void {
    stopWaiting()
    latest.drop()
    verifying.value = false
    lastCredentials.value = null
    problem.value = null
    tenantList.value = []
    selectedTenant.value = undefined
  }

  async function verifyCredentials(): Promise<void> {
    stopWaiting()
    const { username, password } = form
    if (!username || !password || verifying.value || verified.value) return
    const isCurrent = latest.start()
    verifying.value = true
    try {
      const reply = await requestVerification({ username, password })
      if (!isCurrent()) return
      const open = reply?.accessible_tenants ?? []
      tenantList.value = open.length ? open : [getDefaultTenantOption()]
      // Only signing out forgets the tenant in which the session ended: what was begun waits there.
      const last = store.get('kalvio_tenant_id') || store.get('kalvio_last_tenant_id')
      selectedTenant.value = preselect(tenantList.value, last, reply)
      lastCredentials.value = { username, password }
      problem.value = null
    } catch (failure) {
      if (!isCurrent()) return
      resetTenantState()
      const isRefusal = statusOf(failure) === 401
      const text = isRefusal ? t('login.wrongCredentials') : failureText(failure, t('login.verifyFailed'))
      problem.value = { text, isRefusal }
      writeLog('warn', 'pages/login/login', '[Login] credentials not verified:', text)
    } finally {
      if (latest.isLast(isCurrent)) verifying.value = false
    }
  }

  /** Nobody asked for it: what was refused isn't sent again, for some servers lock the account after a few tries. */
  function verifyUnasked(): void {
    if (!problem.value?.isRefusal) void verifyCredentials()
  }

  /** Resolves when it is known what the credentials open, or when others are being typed. */
  async function untilVerified(): Promise<void> {
    void verifyCredentials()
    if (!verifying.value) return
    await new Promise<void>((done) => watch(verifying, () => done(), { once: true, flush: 'sync' }))
  }

  function debouncedVerify(): void {
    stopWaiting()
    if (form.username && form.password) stopWaiting = timers.after(restMs, verifyUnasked)
  }

  /** What runs is about other credentials by now. */
  function typed(): void {
    latest.drop()
    verifying.value = false
    problem.value = null
    debouncedVerify()
  }
  watch(
    () => form.username,
    () => {
      resetTenantState()
      typed()
    },
    { flush: 'sync' },
  )
  watch(() => form.password, typed, { flush: 'sync' })

  /** What the picker shows while there is nothing to pick. */
  const currentTenantName = computed(() => {
    if (verifying.value) return t('login.verifying')
    return t(verified.value ? 'login.selectTenant' : 'login.enterCredentialsFirst')
  })

  return {
    /** Empty until they belong to what stands in the fields. */
    tenantList: computed(() => (verified.value ? tenantList.value : [])),
    selectedTenant: computed(() => selectedTenant.value),
    verified,
    verifying: readonly(verifying),
    problem,
    currentTenantName,
    resetTenantState,
    verifyUnasked,
    untilVerified,
    debouncedVerify,
    /** Asks again although nothing was typed. */
    refreshTenants(): Promise<void> {
      resetTenantState()
      return verifyCredentials()
    },
    selectTenantOption(tenant: Tenant): void {
      selectedTenant.value = tenant
      MobileTenant.setTenant(tenant.tenant_id, tenant.tenant_name, tenant.tenant_code)
    },
  }
}

export type Tenants = ReturnType<typeof useTenants>
