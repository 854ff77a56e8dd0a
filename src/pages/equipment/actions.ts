/** What the user does with an equipment: the popup with its drawers, and the ways to the other equipment screens. */
import { startWork, useOverlayHost } from '@/composables/overlay-host'
import * as pages from '@/platform/screens/pages'
import type { Equipment } from '@/types'
import { translate } from '@/utils/i18n'
import { requirePermission } from '@/utils/permissions'
import { canStartOrder } from '@/vocabulary/order-status'
import type { ViewMode } from '@/utils/navigation/equipment-screen'
import { saveFilters, type EquipmentFilters } from './filters'

/** The form and the component screen lead to a new equipment screen, which takes over view and filters. */
export function openEquipmentForm(filters: EquipmentFilters, view: ViewMode): void {
  // The permission comes first, so a refused user leaves no filters behind for a later equipment
  // screen.
  if (!requirePermission('equipment:create', 'equipment.noCreatePermission')) return
  saveFilters(filters, view)
  void pages.push('equipment-create', { return_view_mode: view })
}

/**
 * The view is a function because it can change after the host is set up; each way out asks for the
 * one shown at that moment. The filters are one object, read when they are saved.
 */
export function useEquipmentHost(options: {
  filters: EquipmentFilters
  view(): ViewMode
  deleted(equipment: Equipment): unknown
}) {
  const { filters, view, deleted } = options
  return useOverlayHost({
    fetches: ['order', 'group'],
    start: startWork('equipment', canStartOrder),
    names: 'asSent',
    booksOnce: true,
    star: { source: 'equipment' },
    texts: {
      // The texts are looked up when the function is called, not when the host is made.
      approval: () => ({
        notFound: translate('tasks.approvalNotFound'),
        noRecord: translate('tasks.approvalNotFound'),
        lookupFailed: translate('tasks.approvalQueryFailed'),
        withdrawn: translate('approval.cancelSuccess'),
        withdrawFailed: translate('approval.cancelFailed'),
        resubmitted: translate('approval.resubmitSuccess'),
        resubmitFailed: translate('approval.resubmitFailed'),
      }),
    },
    popup: {
      rowKeepsPopup: true,
      // The form gets just the id; the view travels with the saved filters.
      edit(equipment_id) {
        saveFilters(filters, view())
        void pages.push('equipment-edit', { equipment_id })
      },
      // Here the view goes both ways: with the saved filters and as a parameter of the component
      // screen. Saving comes before the push, so the filters are there when the next screen
      // starts.
      generate(equipment_id) {
        saveFilters(filters, view())
        void pages.push('equipment-generate', { equipment_id, return_view_mode: view() })
      },
      deleted,
    },
    report: { hidesPopup: true },
  })
}
