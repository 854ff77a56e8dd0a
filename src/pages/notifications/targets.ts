/** What a notification is about opens here, in the place of what is open, or on the screen that knows it. */
import { mayReplace } from '@/composables/asking/unsaved'
import type { OverlayHost } from '@/composables/overlay-host'
import { openApprovalById, openNotice, type Ways } from '@/notices/open-notice'
import { subjectOf, type Notice } from '@/notices/subject'
import * as pages from '@/platform/screens/pages'
import { findEquipmentCalled } from '@/records/find-equipment'
import { takeOnce } from '@/utils/navigation/markers'
import type { AlertDrawers } from './alerts'

interface Targets {
  host: OverlayHost
  alerts: AlertDrawers
  /** The main tab that is lit here. */
  mainTab: () => string
}

export function useTargets({ host, alerts, mainTab }: Targets) {
  /** All that other screens leave to this one: a way that is missing here would lead back to here for ever. */
  const here: Omit<Ways, 'dispatch' | 'orders' | 'other'> = {
    group: ({ hierarchy_group_id, title, message }) =>
      host.showOrder({
        hierarchy_group_id,
        hierarchy_plan_name: title || message || hierarchy_group_id,
        isGroup: true,
      }),
    order: (id) => host.showOrder({ work_order_id: id, isGroup: false }),
    approval: openApprovalById,
    equipment: (key) => host.seekEquipment(() => findEquipmentCalled(key)),
    certificates: (_, notice) => alerts.showCertificates(notice),
    sensorAlert: alerts.showSensorAlert,
    purchase: (id) => pages.push('purchase-request', id ? { id } : {}),
    stock: () => pages.push('inventory-alerts'),
    training: () => pages.push('my-training', {}),
  }

  async function open(notice: Notice): Promise<void> {
    if (subjectOf(notice, { exact: true }).kind === 'other' || !(await mayReplace())) return
    alerts.close()
    host.closeAll()
    await openNotice(notice, { tab: mainTab(), exact: true, here })
  }

  return {
    open,
    /** What another screen or a link has handed over. */
    async openPending(): Promise<void> {
      const pending = takeOnce('kalvio_pending_notification_target')
      if (pending) await open(pending)
    },
  }
}
