/** Quotations as the server sends them, and how they are named and reckoned wherever they are shown. */
import { pickLocalizedText } from '@/records/localized-record'
import type { ItemSource, OfferedPart, QuotationItem } from '@/types'
import { firstText } from '@/utils/server/replies'
import { amount } from '@/utils/text/format'
import { quotationStatus } from '@/vocabulary/reports'

export type { OfferedPart, Quotation, QuotationItem, SourceReport } from '@/types'
export type Source = ItemSource

export const idOf = (quotation: unknown): string => firstText(quotation, ['id', 'quotation_id'])
export const itemId = (item: QuotationItem): string => firstText(item, ['id', 'quotation_item_id'])

/** What was replaced or cancelled is still shown, but costs nothing. */
export const isOffered = ({ status }: QuotationItem): boolean =>
  !quotationStatus.is(status, 'replaced', 'cancelled')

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
