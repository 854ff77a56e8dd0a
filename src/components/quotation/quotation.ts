/** Quotations as the server sends them, and how they are named and reckoned wherever they are shown. */
import { pickLocalizedText } from '@/records/localized-record'
import { firstText } from '@/utils/server/replies'
import { amount } from '@/utils/text/format'

/** Where an item comes from: a finding of an inspection, which a report has brought. */
export interface Source {
  source_report_id?: string | null
  source_work_order_id?: string | null
  source_work_order_title?: string | null
  work_order_summary?: { title?: string } | null
  source_check_item?: string | null
  source_check_item_i18n?: unknown
  mechanism_type?: string | null
  equipment_group_name?: string | null
  equipment_group_name_i18n?: unknown
  component_equipment_id?: string | null
  component_equipment_name?: string | null
  component_equipment_name_i18n?: unknown
}

export interface OfferedPart {
  part_id?: string | null
  part_code?: string | null
  part_name?: string | null
  part_name_i18n?: unknown
  part_spec?: string | null
}

/** Its photos go by many names: see `photos.ts`. */
export interface QuotationItem extends Source, OfferedPart {
  id?: string
  quotation_item_id?: string
  status?: string
  quantity?: unknown
  unit_price?: unknown
  line_amount?: unknown
  _groupKey?: string
  _sourceKey?: string
}

/** A report that a quotation is made of. */
export interface SourceReport {
  report_id?: string
  aggregate_report_id?: string
  id?: string
  report_code?: string
  aggregate_report_code?: string
  title?: string
  period_start?: string
  period_end?: string
  /** It waits to be counted anew. */
  is_stale?: boolean
  already_quoted?: boolean
}

export interface Quotation {
  id?: string
  quotation_id?: string
  quotation_code?: string
  status?: string
  title?: string
  customer_id?: string | null
  customer_name?: string | null
  brand?: string | null
  period_start?: string | null
  period_end?: string | null
  quotation_date?: string | null
  service_charge?: unknown
  items_amount?: unknown
  total_amount?: unknown
  item_count?: number
  approved_by_name?: string | null
  notes?: string | null
  items?: QuotationItem[]
  aggregate_reports?: SourceReport[]
}

export const idOf = (quotation: unknown): string => firstText(quotation, ['id', 'quotation_id'])
export const itemId = (item: QuotationItem): string => firstText(item, ['id', 'quotation_item_id'])

/** "¥12.50"; nothing is "¥0.00", and what is no number is shown as sent. */
export const yuan = (value: unknown): string => `¥${amount(value, 'asSent')}`

/** '' when it has no name. */
export const partName = (part: OfferedPart): string =>
  pickLocalizedText(part.part_name_i18n, part.part_name || part.part_code || '')

export const groupName = (source: Source): string =>
  pickLocalizedText(source.equipment_group_name_i18n, source.equipment_group_name ?? '')
export const componentName = (source: Source): string =>
  pickLocalizedText(source.component_equipment_name_i18n, source.component_equipment_name ?? '')
export const checkItemName = (source: Source): string =>
  pickLocalizedText(source.source_check_item_i18n, source.source_check_item ?? '')
export const orderText = (source: Source): string =>
  firstText(source, ['work_order_summary.title', 'source_work_order_title', 'source_work_order_id'])

/** The items of one component, in one work order and report, belong together. */
export const sourceKey = (source: Source): string =>
  [
    'source',
    source.source_report_id,
    source.source_work_order_id,
    source.component_equipment_id || componentName(source),
    groupName(source),
  ]
    .map((part) => part || 'na')
    .join('_')
