/** What the server has noticed about the equipment. */
import { computed, shallowRef } from 'vue'
import { useLoad } from '@/composables/reading/load'
import { query } from '@/utils/server/address'
import { apiRequest } from '@/utils/api'
import { translate as t } from '@/utils/i18n'
import { readList } from '@/utils/server/replies'
import { showSizedToast } from '@/utils/text/sized-toast'
import type { InspectionCore } from '../screen'

export interface SmartAlert {
  alert_id: string
  alert_type?: string
  alert_level?: string
  title?: string
  message?: string
  equipment_name?: string
  suggestion?: string
}

const most = 3

/**
 * Loads the alerts for the equipment of the order and lends them to the screen as its part
 * 'smartAlerts', which can be read, shown from a kept copy, or loaded anew. While the order has no
 * equipment the list is empty and nothing is requested.
 */
export function useSmartAlerts({ order, addPart }: InspectionCore) {
  const equipmentId = () => order.value?.equipment_id ?? ''
  const alerts = useLoad(
    async () => {
      // At most 10 are asked for and three of them come first, so hasMore speaks only of what was
      // loaded.
      const asked = { equipment_id: equipmentId(), status: 'active', limit: 10 }
      return asked.equipment_id
        ? readList<SmartAlert>(await apiRequest(`/api/v1/alerts${query(asked)}`), ['alerts'])
        : []
    },
    { about: equipmentId },
  )
  // read() gives undefined until something is known; showing nothing kept clears the list, which
  // is not the same as an empty one.
  addPart('smartAlerts', {
    read: () => alerts.value.value,
    show(kept) {
      if (kept) alerts.set(kept as SmartAlert[])
      else alerts.clear()
    },
    load: alerts.renew,
  })

  const all = computed(() => alerts.value.value ?? [])
  const shown = shallowRef<readonly SmartAlert[]>([])
  return {
    all,
    isKnown: computed(() => alerts.value.value !== undefined),
    failed: alerts.failed,
    retry: () => void alerts.load(),
    first: computed(() => all.value.slice(0, most)),
    hasMore: computed(() => all.value.length > most),
    /** Those whose details are open. */
    shown,
    /** Only here: it comes back with the next load. */
    dismiss(alert: SmartAlert): void {
      // Compares by identity: the alert must be the very object out of `all`, as a copy would
      // remove nothing.
      alerts.set(all.value.filter((one) => one !== alert))
      showSizedToast(t('inspection.alertDismissed'))
    },
  }
}
export type SmartAlerts = ReturnType<typeof useSmartAlerts>
