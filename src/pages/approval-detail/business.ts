/** What is approved: the inspections of a report, and the way to what other screens show. */
import { openGroupList } from '@/composables/overlay-host'
import { mayReplaceAll } from '@/composables/asking/unsaved'
import { mayHandIn } from '@/composables/writing/drafts'
import * as pages from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import type { ReportItem } from '@/types'
import { translate as t } from '@/utils/i18n'
import { setMainTabSource } from '@/utils/main-tab'
import { groupInOrder } from '@/utils/text/group-in-order'
import { recordBusiness } from '@/vocabulary/business-types'

/** The inspections of a report by group, or by equipment. The group's root equipment names it. */
export const groupedItems = (items: readonly ReportItem[]) =>
  groupInOrder(
    items,
    (item) =>
      item.hierarchy_group_id
        ? `grp:${item.hierarchy_group_id}`
        : `eq:${item.equipment_id || item.source_work_order_id || ''}`,
    (item) => Boolean(item.equipment_id) && item.equipment_id === item.hierarchy_root_equipment_id,
  ).map(({ key, leader, rows }) => ({
    key,
    title: leader.equipment_name || leader.equipment_id || '-',
    items: rows,
  }))

/** The equipment screen keeps the main tab lit that is handed over. */
export function openEquipment(id: string, tab: 'approval' | 'approval-detail'): void {
  setMainTabSource(pages.routePath(tab))
  void pages.push('equipment', { equipment_id: id })
}
export const openOrder = (id: string) => pages.push('workorder-detail', { id })

/** Where somebody changes what is approved. Its drafts are named by its type. */
const forms: Record<string, (id: string) => unknown> = {
  purchase_request: (id) => pages.push('purchase-request', { id, edit: 'true' }),
  quotation: (id) => pages.push('quotation-create', { id }),
}
export const mayHandInAgain = async (type: string, id: string): Promise<boolean> =>
  !Object.hasOwn(forms, type) || mayHandIn(type, id, () => forms[type]!(id))

/** What a tap on "view" does; reports and quotations are shown on the screen itself. */
export async function openBusiness(type: string, id: string): Promise<void> {
  if (type === 'work_order_group') {
    if (await mayReplaceAll()) openGroupList()
  } else if (recordBusiness.is(type, 'work_order')) await openOrder(id)
  else if (type === 'equipment') openEquipment(id, 'approval')
  else {
    const { text } = recordBusiness.tag(type)
    toast(t('approval.viewBusinessDetailUnsupported', { type: text }))
  }
}
