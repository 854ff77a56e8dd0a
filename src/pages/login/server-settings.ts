/** The server address: typed, tried and kept. */
import { computed, readonly, ref, shallowRef, watch } from 'vue'
import { useLatest } from '@/composables/reading/latest'
import * as store from '@/platform/storage/store'
import { toast } from '@/platform/messages/toast'
import { translate as t } from '@/utils/i18n'
import { MobileAuth } from '@/utils/mobile-auth'
import { MobileTenant } from '@/utils/mobile-tenant'
import { getServerBaseUrl, normalizeServerAddress, storeServerAddress } from '@/utils/session/server-address'
import { probeServer } from './requests'

export interface Outcome {
  ok: boolean
  text: string
}

/** A server that wants a sign-in for its pages is there as well. */
export function outcomeOf(status: number): Outcome {
  if ((status >= 200 && status < 400) || status === 401 || status === 403) {
    return { ok: true, text: t('login.serverConnectionSuccess', { status }) }
  }
  if (status === 404) return { ok: false, text: t('login.serverConnectionApiNotFound') }
  // A status of 0 is shown as '-'.
  return { ok: false, text: t('login.serverConnectionUnexpectedStatus', { status: status || '-' }) }
}

/** `saved` is called when another server, or the same one anew, is in force. */
export function useServerSettings(saved: () => void) {
  // The address in force, as opposed to the typed one below. The two differ until a save succeeds.
  const appliedServerAddress = ref(getServerBaseUrl())
  const address = ref(appliedServerAddress.value)
  const error = ref('')
  const outcome = shallowRef<Outcome | null>(null)
  const testing = ref(false)
  const latest = useLatest()

  // Also drops a test that is still running, so that its answer can't appear beside an address it
  // wasn't made for.
  function clearServerAddressFeedback(): void {
    latest.drop()
    testing.value = false
    error.value = ''
    outcome.value = null
  }
  // Must be sync. readAddress may rewrite the address just before a test begins; a later flush
  // would run after testing was set to true, and would drop the test that has just started.
  watch(address, clearServerAddressFeedback, { flush: 'sync' })

  function readAddress(): string {
    clearServerAddressFeedback()
    const normal = normalizeServerAddress(address.value)
    if (normal) address.value = normal
    else error.value = t('login.serverAddressInvalid')
    return normal
  }

  return {
    address,
    error: readonly(error),
    outcome: readonly(outcome),
    testing: readonly(testing),
    appliedServerAddress: readonly(appliedServerAddress),
    hasUnsavedServerAddressChange: computed(() => address.value.trim() !== appliedServerAddress.value.trim()),
    clearServerAddressFeedback,

    async testServerConnection(): Promise<void> {
      const target = readAddress()
      if (!target) return
      const isCurrent = latest.start()
      testing.value = true
      // A server that doesn't answer is an outcome like the others, so this never rejects and
      // testing is reset below.
      const found = await probeServer(target).then(outcomeOf, () => ({
        ok: false,
        text: t('login.serverConnectionFailed'),
      }))
      // An edit or a newer test has taken over and set testing for itself; touching it here would
      // disturb that.
      if (!isCurrent()) return
      outcome.value = found
      testing.value = false
    },

    async saveServerAddress(): Promise<void> {
      const target = readAddress()
      if (!target) return
      // First, while the old address is in force: its token must not reach another server.
      MobileAuth.logout()
      // Storing can fail. The session is over by then in any case, so the remaining steps run all
      // the same and only the last words differ.
      const isKept = storeServerAddress(target) === target
      MobileTenant.clear()
      store.remove('kalvio_last_tenant_id')
      // Read back instead of assumed: if storing failed, the typed address still counts as
      // unsaved.
      appliedServerAddress.value = getServerBaseUrl()
      saved()
      if (isKept) toast(t('login.serverAddressSaved'), { icon: 'success', duration: 1800 })
      else error.value = t('common.saveFailed')
    },
  }
}

export type ServerSettings = ReturnType<typeof useServerSettings>
