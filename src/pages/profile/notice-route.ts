/*
 * Picks one target for a notice by testing in a fixed order: group, dispatch, work order,
 * approval, and the list of notifications for the rest.
 */
import type { TopNotice } from '@/types'
import { groupedWorkOrderTarget } from '@/utils/main-tab'
import type { NoticeRoute } from '@/notices/notice-route'

/** Where a notice leads from the profile. The business type counts as sent, and everything leads somewhere. */
export function routeFromProfile(notice: TopNotice): NoticeRoute {
  const group = groupedWorkOrderTarget(notice)
  if (group) return { to: 'group', target: group }
  const type = notice.business_type ?? ''
  const id = notice.business_id ?? ''
  if (type.startsWith('dispatch') || notice.category?.toLowerCase() === 'dispatch') {
    return {
      to: 'dispatch',
      view: notice.action_url?.includes('quick-assign') ? 'quick-assign' : 'dispatch-mgmt',
    }
  }
  if (type.startsWith('work_order')) return id.startsWith('WO-') ? { to: 'order', id } : { to: 'orders' }
  // The first id that isn't empty wins, with the business id last. An approval without one goes to
  // the notifications.
  const record = notice.record_id || notice.approval_id || id
  return type.startsWith('approval') && record ? { to: 'approval', id: record } : { to: 'notifications' }
}
