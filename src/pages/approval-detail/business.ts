/** Quotations and aggregate reports under approval, and the way to what else is approved. */
import { openGroupList } from '@/composables/overlay-host'
import { mayReplaceAll } from '@/composables/asking/unsaved'
import * as pages from '@/platform/pages'
import { toast } from '@/platform/toast'
import { translate as t } from '@/utils/i18n'
import { setMainTabSource } from '@/utils/main-tab'
import { groupInOrder } from '@/utils/text/group-in-order'
import { recordBusiness } from '@/vocabulary/business-types'

export interface ReportItem {
  hierarchy_group_id?: string | null
  hierarchy_root_equipment_id?: string | null
  equipment_id?: string
  equipment_name?: string
  source_work_order_id?: string
  source_bill_code?: string
  inspection_date?: string
  pass_count?: number
  fail_count?: number
  abnormal_count?: number
}
export interface Report {
  report_code?: string
  title?: string
  customer_name?: string
  period_start?: string
  period_end?: string
  report_type?: string
  status?: string
  reporter_name?: string
  reported_at?: string
  notes?: string
  summary_json?: {
    health_score?: number
    pass_rate?: number
    total_abnormal?: number
    total_pass?: number
    total_fail?: number
    top_abnormal?: { category?: string; count?: number }[]
  } | null
  items?: ReportItem[]
}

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

/** The facts that have a text. */
export const filledFacts = (facts: readonly (readonly [label: string, text: string | null | undefined])[]) =>
  facts.flatMap(([label, text]) => (text ? [{ label, text }] : []))
