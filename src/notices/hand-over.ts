/** Hands a notice to the screen that knows how to open what it is about. */
import * as bus from '@/platform/bus'
import { isFailure } from '@/platform/failures'
import * as pages from '@/platform/screens/pages'
import { switchToMainTab, tellUnopened } from '@/utils/main-tab'
import { putOnce } from '@/utils/navigation/markers'
import { groupedWorkOrderTarget, type Notice } from './subject'

/** Opens the group on the workbench; false when the notice names none. */
export function openGroupedWorkOrderTarget(notice: unknown): boolean {
  const target = groupedWorkOrderTarget(notice)
  if (!target) return false
  putOnce('kalvio_pending_grouped_workorder_target', target)
  switchToMainTab(pages.routePath('workbench'))
  return true
}

/** Whether it navigated: not when the notification center is on top. */
export function openNotificationsWithTarget(notice?: Notice | null): boolean {
  if (notice) putOnce('kalvio_pending_notification_target', { ...notice, ts: Date.now() })
  if (pages.top() === 'notifications') {
    bus.emit('pending-notification-target')
    return false
  }
  pages
    .push('notifications')
    .catch((error: unknown) => {
      if (!isFailure(error, 'cancelled')) return pages.push('notifications')
    })
    .catch((error: unknown) => tellUnopened('notifications', error))
  return true
}
