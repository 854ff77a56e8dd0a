/** The drawers of sensor alerts and certificates. */
import { computed, ref } from 'vue'
import { useLoad, type Load } from '@/composables/reading/load'
import { toast } from '@/platform/messages/toast'
import type { Notification, TopNotice } from '@/types'
import { path } from '@/utils/server/address'
import { apiRequest } from '@/utils/api'
import { failureText } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { firstText, readList } from '@/utils/server/replies'

export type AlertFields = Record<string, string | number | null | undefined>

/** Whose certificates the address names; '' when it can't be read. */
function certificateOwner(address: string): string {
  // For example, "/users/a%2Fb/certifications" gives "a%2Fb", which is decoded to "a/b"; without a
  // match it is ''.
  const found = /\/users\/([^/]+)\/certifications/i.exec(address)?.[1] ?? ''
  try {
    // A broken escape such as "%E0%" makes this throw.
    return decodeURIComponent(found)
  } catch {
    return ''
  }
}

/** The certificate that is meant, or the only one there is. */
const meantCertificate = (all: readonly AlertFields[], id: string): AlertFields | null =>
  all.find((one) => String(one.certification_id ?? '').trim() === id) ?? (all.length === 1 ? all[0]! : null)

/**
 * The two ids do double work: each says what its load is about, and its drawer is open as long as
 * it isn't empty.
 */
export function useAlertDrawers() {
  const sensorId = ref('')
  const owner = ref('')
  const certificateId = ref('')

  /** What was read before stays open. */
  const told = (forbidden: string, otherwise: string, isKnown: () => boolean) => (error: unknown) => {
    writeLog('warn', 'pages/notifications', '[Notif]', error)
    // This is asked only now because told is called while sensor and certificates are still being
    // made, so their values can't be read at that time.
    if (!isKnown()) close()
    const text = failureText(error, translate(otherwise), {
      status: { 403: translate(forbidden) },
      server: false,
    })
    toast(text!)
  }
  const sensor: Load<AlertFields> = useLoad(
    async () => {
      const alert = await apiRequest<AlertFields | null>(path`/api/v1/sensor-alerts/${sensorId.value}`)
      // An empty reply would open a drawer with nothing in it, so it is treated as a failure.
      if (!alert) throw new Error('empty reply')
      return alert
    },
    {
      about: () => sensorId.value,
      failed: told('sensorAlert.detail.noPermission', 'sensorAlert.detail.loadFailed', () =>
        Boolean(sensor.value.value),
      ),
    },
  )
  // An empty list doesn't count as known, so a failure after one closes the drawer.
  const certificates: Load<AlertFields[]> = useLoad(
    async () => readList<AlertFields>(await apiRequest(path`/api/v1/users/${owner.value}/certifications`)),
    {
      about: () => owner.value,
      failed: told('certification.messages.noPermission', 'certification.messages.loadFailed', () =>
        Boolean(certificates.value.value?.length),
      ),
    },
  )

  function close(): void {
    // Only the ids are emptied, which closes either drawer; what was read isn't touched here, so
    // the same alert can be shown again without a network.
    sensorId.value = owner.value = ''
  }

  return {
    sensorOpen: computed(() => Boolean(sensorId.value)),
    sensor: sensor.value,
    certificatesOpen: computed(() => Boolean(owner.value)),
    certificates: certificates.value,
    certificate: computed(() => meantCertificate(certificates.value.value ?? [], certificateId.value)),
    close,

    async showSensorAlert(id: string): Promise<void> {
      // This comes before the load, whose address is built from it, and it opens the drawer while
      // the reply is awaited.
      sensorId.value = id
      await sensor.load()
    },
    async showCertificates(notice: Partial<Notification> | TopNotice): Promise<void> {
      const address = firstText(notice, ['action_url'])
      if (!address) return
      const named = certificateOwner(address)
      // The drawer hasn't been opened yet, so a message is enough.
      if (!named) {
        toast(translate('certification.messages.loadFailed'))
        return
      }
      // The id only picks one from the owner's list; it isn't part of the request.
      certificateId.value = firstText(notice, ['business_id'])
      owner.value = named
      const found = await certificates.load()
      // Without a list there is nothing more to say here, as failures are told by the load itself.
      // Only a list that came and is empty closes the drawer.
      if (!found || found.length) return
      close()
      toast(translate('certification.messages.noCerts'))
    },
  }
}
export type AlertDrawers = ReturnType<typeof useAlertDrawers>
