/** What a notification is about opens here, in the place of what is open, or on the screen that knows it. */
import { mayReplace } from '@/composables/unsaved'
import type { OverlayHost } from '@/composables/overlay-host'
import { resolveRecordId } from '@/composables/approvals'
import { withNotificationKeys } from '@/notices/notification-text'
import { isDispatchNotification } from '@/notices/words'
import * as pages from '@/platform/pages'
import * as store from '@/platform/store'
import { toast } from '@/platform/toast'
import { findEquipmentCalled } from '@/records/find-equipment'
import { findGroup } from '@/records/orders'
import type { Notification, PendingGroupTarget, TopNotice } from '@/types'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { groupedWorkOrderTarget, setMainTabSource, switchToMainTab } from '@/utils/main-tab'
import { takeOnce } from '@/utils/markers'
import { firstText } from '@/utils/replies'
import type { AlertDrawers } from './alerts'

type Notice = Partial<Notification> | TopNotice

export interface Targets {
  host: OverlayHost
  alerts: AlertDrawers
  /** The main tab that is lit here. */
  mainTab: () => string
}

const starts = (type: string, ...words: string[]) => words.some((word) => type.startsWith(word))

export function useTargets({ host, alerts, mainTab }: Targets) {
  async function openDispatch(notice: Notice): Promise<void> {
    const quick = firstText(notice, ['action_url']).includes('quick-assign')
    store.set('dispatch_view_mode', quick ? 'quick-assign' : 'dispatch-mgmt')
    setMainTabSource(mainTab())
    await pages.push('dispatch')
  }

  /** The groups of a dispatch that nobody has accepted are in no list yet. */
  async function openGroup(notice: Notice, target: PendingGroupTarget): Promise<void> {
    const id = target.hierarchy_group_id
    if (id.startsWith('BD-') && !(await findGroup(id).catch(() => null))) {
      await openDispatch(notice)
      return
    }
    const title = target.title || target.message || id
    await host.showOrder({ hierarchy_group_id: id, hierarchy_plan_name: title, isGroup: true })
  }

  /** A notice may name only the business of its approval. */
  async function openApproval(notice: Notice): Promise<void> {
    const business = firstText(notice, ['business_id'])
    let id = firstText(notice, ['record_id', 'approval_id'])
    if (!id && /^(?:WO|HG)-/.test(business)) {
      const record = business.startsWith('HG-')
        ? { hierarchy_group_id: business, isGroup: true }
        : { work_order_id: business, isGroup: false }
      id = await resolveRecordId(record, { own: false }).catch(() => '')
    }
    id ||= business
    if (id) await pages.push('approval-detail', { id })
  }

  async function openEquipment(key: string): Promise<void> {
    host.drawer.close()
    try {
      const found = await findEquipmentCalled(key)
      if (!found) throw new Error('no such equipment')
      await host.showEquipment(found)
    } catch (error) {
      writeLog('warn', 'pages/notifications', '[Notif] equipment not found:', key, error)
      toast(translate('common.loadFailed'))
    }
  }

  /** The first row that fits. Types are compared as they were sent. */
  async function route(notice: Notice): Promise<void> {
    const type = firstText(notice, ['business_type'])
    const business = firstText(notice, ['business_id'])
    const group = groupedWorkOrderTarget(notice)
    if (group) await openGroup(notice, group)
    else if (isDispatchNotification(notice as Partial<Notification>)) await openDispatch(notice)
    else if (type.startsWith('work_order')) {
      if (business.startsWith('WO-')) await host.showOrder({ work_order_id: business, isGroup: false })
      else switchToMainTab(pages.routePath('workorders'))
    } else if (type.startsWith('approval')) await openApproval(notice)
    else if (business && starts(type, 'warranty_', 'scrap_', 'mandatory_inspection_', 'tool_inspection')) {
      await openEquipment(business)
    } else if (type.startsWith('cert_expiry')) await alerts.showCertificates(notice)
    else if (type === 'sensor_alert' && business) await alerts.showSensorAlert(business)
    else if (type === 'purchase_request_auto_created') {
      await pages.push('purchase-request', business ? { id: business } : {})
    } else if (type.startsWith('inventory_alert')) await pages.push('inventory-alerts')
    else if (type.startsWith('training')) await pages.push('my-training', {})
  }

  async function open(notice: Notice): Promise<void> {
    if (!(await mayReplace())) return
    alerts.close()
    await route(notice)
  }

  return {
    open,
    /** What another screen or a link has handed over. */
    async openPending(): Promise<void> {
      const pending: unknown = takeOnce('kalvio_pending_notification_target')
      if (typeof pending === 'object' && pending) await open(withNotificationKeys(pending as Notice))
    },
  }
}
