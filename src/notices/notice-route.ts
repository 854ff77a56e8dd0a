/** Where a tapped notice leads. Screens differ in a few rows; each hands in its own. */
import * as pages from '@/platform/pages'
import * as store from '@/platform/store'
import type { Notification, PendingGroupTarget, TopNotice } from '@/types'
import {
  groupedWorkOrderTarget,
  openGroupedWorkOrderTarget,
  setMainTabSource,
  switchToMainTab,
} from '@/utils/main-tab'
import { firstText } from '@/utils/replies'

export type DispatchView = 'dispatch-mgmt' | 'quick-assign'

export type NoticeRoute =
  | { to: 'group'; target: PendingGroupTarget }
  | { to: 'dispatch'; view: DispatchView }
  | { to: 'order'; id: string }
  | { to: 'approval'; id: string }
  | { to: 'approvals' | 'orders' | 'notifications' }

export interface NoticeRules {
  /** A business type "work_order…" leads to the task center even without that category. */
  orderTypes?: boolean
  /** False: an approval that can't be named leads nowhere instead of to the approval tab. */
  approvalTab?: boolean
  /** The record that the screen itself shows: a notice about it leads nowhere. */
  own?: string
}

const recordIds = [
  'record_id',
  'recordId',
  'approval_record_id',
  'approvalRecordId',
  'approval_id',
  'approvalId',
]

const lower = (value: unknown): string => String(value ?? '').toLowerCase()
const text = (value: unknown): string => String(value ?? '')

/** The first row that matches, or null when the notice leads nowhere. */
export function routeNotice(
  notice: TopNotice | Partial<Notification> | null | undefined,
  { orderTypes = false, approvalTab = true, own }: NoticeRules = {},
): NoticeRoute | null {
  if (!notice) return null
  const group = groupedWorkOrderTarget(notice)
  if (group) return { to: 'group', target: group }

  const fields = notice as Record<string, unknown>
  const category = lower(fields.category)
  const type = lower(fields.business_type || fields.businessType)
  const businessId = text(fields.business_id || fields.businessId)
  if (category === 'dispatch' || type.startsWith('dispatch')) {
    const quick = text(fields.action_url || fields.actionUrl).includes('quick-assign')
    return { to: 'dispatch', view: quick ? 'quick-assign' : 'dispatch-mgmt' }
  }
  if (type.startsWith('work_order') && businessId.startsWith('WO-')) return { to: 'order', id: businessId }
  if (category === 'approval' || type.startsWith('approval')) {
    const id = firstText(fields, recordIds) || businessId
    if (id) return id === own ? null : { to: 'approval', id }
    return approvalTab ? { to: 'approvals' } : null
  }
  if (category === 'work_order' || (orderTypes && type.startsWith('work_order'))) return { to: 'orders' }
  return category ? { to: 'notifications' } : null
}

/** Opens the screen of a route. `from` is the route of the screen that opens it, whose tab stays lit. */
export async function openNoticeRoute(route: NoticeRoute | null, from: string): Promise<void> {
  switch (route?.to) {
    case 'group':
      openGroupedWorkOrderTarget(route.target)
      break
    case 'dispatch':
      store.set('dispatch_view_mode', route.view)
      setMainTabSource(from)
      await pages.push('dispatch')
      break
    case 'order':
      await pages.push('workorder-detail', { id: route.id })
      break
    case 'approval':
      await pages.push('approval-detail', { id: route.id })
      break
    case 'approvals':
      switchToMainTab(pages.routePath('approval'))
      break
    case 'orders':
      switchToMainTab(pages.routePath('workorders'))
      break
    case 'notifications':
      await pages.push('notifications')
      break
    default:
  }
}
