/*
 * Takes the login form from the tap to home: it checks both fields, waits until the tenants of the
 * typed credentials are known, signs in and opens home. The form stays live during each wait, so
 * the path keeps a copy of what was typed and stops when the fields differ afterwards. The tap
 * goes through run of useBusy, which also supplies the loading state.
 */
import { reactive, watch } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import * as store from '@/platform/storage/store'
import { toast } from '@/platform/messages/toast'
import { failureText, statusOf } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { enterHome } from '@/entry/session-start'
import type { ServerSettings } from './server-settings'
import { signIn } from './session'
import type { Tenants } from './tenants'

/** The word of success can be read before home covers it. */
const readingMs = 500

export interface SignInForm {
  username: string
  password: string
  rememberMe: boolean
}

/**
 * The name comes back only while it is remembered, and '' stands in when none is stored. The
 * password starts empty.
 */
export function newForm(): SignInForm {
  const rememberMe = MobileAuth.isRemembered()
  return { username: (rememberMe && store.get('kalvio_username')) || '', password: '', rememberMe }
}

/** On a shared phone nobody else needs them. Not at each start: in a cellar, old copies are all there is. */
const forgetOldCopies = () =>
  import('@/utils/offline-storage')
    .then(({ OfflineStorage }) => OfflineStorage.cleanExpiredCache())
    .catch((error: unknown) => writeLog('warn', 'pages/login/login', '[Login] old copies stay:', error))

export function useSignIn(form: SignInForm, tenants: Tenants, settings: ServerSettings) {
  // A tap sets both marks, and each falls when its own field changes.
  const isMissing = reactive({ username: false, password: false })
  const { busy: loading, run } = useBusy()
  watch(
    () => form.username,
    () => (isMissing.username = false),
  )
  watch(
    () => form.password,
    () => (isMissing.password = false),
  )

  /** What stands in the way of signing in, '' when nothing does. */
  async function obstacle(): Promise<string> {
    // Comes before the wait, so a tap starts no verification while the address is unsaved.
    if (settings.hasUnsavedServerAddressChange.value) return t('login.saveServerAddressFirst')
    await tenants.untilVerified()
    // The wait can end without success: the request failed, or other credentials were typed.
    if (!tenants.verified.value) return tenants.problem.value?.text || t('login.verifyTenantFirst')
    return tenants.selectedTenant.value ? '' : t('login.selectTenant')
  }

  async function enter(): Promise<void> {
    // A name of blanks counts as missing; a password of blanks does not.
    isMissing.username = !form.username.trim()
    isMissing.password = !form.password
    if (isMissing.username || isMissing.password) return
    // Copies from before the wait, since form can hold other text once obstacle returns.
    const { username, password } = form
    const reason = await obstacle()
    // The tap meant what stood there.
    if (form.username !== username || form.password !== password) return
    const tenant = tenants.selectedTenant.value
    if (reason || !tenant) {
      // A refusal stands below its field.
      if (reason !== tenants.problem.value?.text) toast(reason)
      return
    }
    try {
      const credentials = { username: username.trim(), password }
      const problem = await signIn({
        ...credentials,
        tenant,
        tenants: tenants.tenantList.value,
        rememberMe: form.rememberMe,
      })
      // What signIn returns is a text key; what it throws goes to the catch.
      if (problem) {
        toast(t(problem), { duration: 3000 })
        return
      }
    } catch (error) {
      writeLog('error', 'pages/login/login', '[Login] sign-in failed:', error)
      const text = failureText(error, t('login.refused'))
      toast((statusOf(error) && text) || t('login.loginFailed'))
      return
    }
    toast(t('login.loginSuccess'), { icon: 'success', duration: 1500 })
    await new Promise((resolve) => setTimeout(resolve, readingMs))
    // The sign-in has succeeded by now, so when home refuses, the session is ended again.
    if (await enterHome()) return void forgetOldCopies()
    MobileAuth.logout()
    toast(t('login.loginFailed'))
  }

  return { isMissing, loading, handleLogin: () => run(enter) }
}
