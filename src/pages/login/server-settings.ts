/** The server address: typed, tried and kept. */
import { computed, readonly, ref, shallowRef, watch } from 'vue'
import { useLatest } from '@/composables/latest'
import * as store from '@/platform/store'
import { toast } from '@/platform/toast'
import { translate as t } from '@/utils/i18n'
import { MobileAuth } from '@/utils/mobile-auth'
import { getServerBaseUrl, normalizeServerAddress, storeServerAddress } from '@/utils/server-address'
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
  return { ok: false, text: t('login.serverConnectionUnexpectedStatus', { status: status || '-' }) }
}

/** `saved` is called when another server, or the same one anew, is in force. */
export function useServerSettings(saved: () => void) {
  const inUse = ref(getServerBaseUrl())
  const address = ref(inUse.value)
  const error = ref('')
  const outcome = shallowRef<Outcome | null>(null)
  const testing = ref(false)
  const latest = useLatest()

  function clear(): void {
    latest.drop()
    testing.value = false
    error.value = ''
    outcome.value = null
  }
  watch(address, clear, { flush: 'sync' })

  function readAddress(): string {
    clear()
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
    inUse: readonly(inUse),
    isChanged: computed(() => address.value.trim() !== inUse.value.trim()),
    clear,

    async test(): Promise<void> {
      const target = readAddress()
      if (!target) return
      const isCurrent = latest.start()
      testing.value = true
      const found = await probeServer(target).then(outcomeOf, () => ({
        ok: false,
        text: t('login.serverConnectionFailed'),
      }))
      if (!isCurrent()) return
      outcome.value = found
      testing.value = false
    },

    async save(): Promise<void> {
      const target = readAddress()
      if (!target) return
      // First, while the old address is in force: its token must not reach another server.
      MobileAuth.logout()
      storeServerAddress(target)
      store.remove('kalvio_last_tenant_id')
      const isKept = await store.flush().then(
        () => true,
        () => false,
      )
      inUse.value = getServerBaseUrl()
      saved()
      if (isKept) toast(t('login.serverAddressSaved'), { icon: 'success', duration: 1800 })
      else error.value = t('common.saveFailed')
    },
  }
}

export type ServerSettings = ReturnType<typeof useServerSettings>
