/** The items of a quotation while it is written: how they begin, belong together, and are sent. */
import type { ReportFinding } from '@/components/quotation/findings'
import { addressesOf, getItemPhotoList, joined, type Phase } from '@/components/quotation/photos'
import {
  sourceKey,
  type OfferedPart,
  type QuotationItem,
  type Source,
} from '@/components/quotation/quotation'
import type { SparePartOption } from '@/types'
import { firstOf, firstText } from '@/utils/server/replies'
import { groupInOrder } from '@/utils/text/group-in-order'
import { typedNumber } from '@/utils/text/typed-number'

/** The photos are addresses, of files on this phone until they are uploaded. */
export interface QuotationEditorRow extends Source, OfferedPart, Record<Phase, string[]> {
  _rowKey: string
  /** The finding that it was made from. */
  _sourceKey: string | null
  _groupKey: string
  /** As typed. */
  quantity: string
  unit_price: string
  /** What the part brought along: it goes with the part. */
  price_of_part: string
}

/** The compiler asks for each field that is neither the form's own nor one of the finding, where it is read and sent. */
type Written = Exclude<keyof QuotationEditorRow, keyof Source | Phase | `_${string}` | 'price_of_part'>

let rowSeq = 0
const nextKey = (kind: 'row' | 'manual') => `${kind}_${Date.now()}_${++rowSeq}`

const sourceOf = (from: Source): Source => ({
  source_report_id: from.source_report_id || null,
  source_work_order_id: from.source_work_order_id || null,
  source_work_order_title: firstText(from, ['source_work_order_title', 'work_order_summary.title']) || null,
  source_check_item: from.source_check_item || null,
  source_check_item_i18n: from.source_check_item_i18n || null,
  mechanism_type: from.mechanism_type || null,
  equipment_group_name: from.equipment_group_name || null,
  equipment_group_name_i18n: from.equipment_group_name_i18n || null,
  component_equipment_id: from.component_equipment_id || null,
  component_equipment_name: from.component_equipment_name || null,
  component_equipment_name_i18n: from.component_equipment_name_i18n || null,
})

const rowOf = (key: string | null, source: Source, group = key ?? nextKey('manual')): QuotationEditorRow => ({
  _rowKey: nextKey('row'),
  _sourceKey: key,
  _groupKey: group,
  part_id: null,
  part_code: null,
  part_name: null,
  part_name_i18n: null,
  part_spec: null,
  quantity: '1',
  unit_price: '',
  price_of_part: '',
  ...sourceOf(source),
  before: [],
  after: [],
})

/** A price of 0 is an empty field. */
const typed = (value: unknown, empty: string) => (Number(value) ? String(Number(value)) : empty)

export function buildEditableItem(item: QuotationItem, position: number): QuotationEditorRow {
  const isSourced = item.source_report_id || item.source_work_order_id
  const written = {
    part_id: item.part_id || null,
    part_code: item.part_code || null,
    part_name: item.part_name || null,
    part_name_i18n: item.part_name_i18n || null,
    part_spec: item.part_spec || null,
    quantity: typed(item.quantity ?? 1, '0'),
    unit_price: typed(item.unit_price, ''),
    before: getItemPhotoList(item, 'before'),
    after: getItemPhotoList(item, 'after'),
  } satisfies Record<Written | Phase, unknown>
  return { ...rowOf(isSourced ? sourceKey(item) : `manual_${item.id || position}`, item), ...written }
}

const buildItemFromAbnormal = (finding: ReportFinding): QuotationEditorRow => ({
  ...rowOf(
    finding.result_id || [finding.report, finding.work_order_id ?? '', finding.item_id ?? ''].join('::'),
    {
      source_report_id: finding.report,
      source_work_order_id: finding.work_order_id,
      source_work_order_title: firstText(finding, [
        'source_work_order_title',
        'work_order_title',
        'work_order_summary.title',
      ]),
      source_check_item: finding.item_title,
      source_check_item_i18n: finding.item_title_i18n,
      mechanism_type: finding.category_code,
      equipment_group_name: finding.equipment_group_name,
      component_equipment_id: finding.component_equipment_id,
      component_equipment_name: finding.component_equipment_name,
    },
  ),
  before: addressesOf(finding.photos ?? []),
})

/** Without the findings that have a row already. */
export function newRows(rows: readonly QuotationEditorRow[], findings: readonly ReportFinding[]) {
  const keys = new Set(rows.map((row) => row._sourceKey))
  return findings.map(buildItemFromAbnormal).filter(({ _sourceKey: key }) => !keys.has(key) && keys.add(key))
}

/** What stands behind a "#" tells rows apart that belong together. */
export const getItemGroupKey = (row: QuotationEditorRow): string =>
  (row._groupKey || row._sourceKey || row._rowKey).split('#')[0] || row._rowKey

export interface RowGroup {
  key: string
  /** The first row with photos speaks for all. */
  leader: QuotationEditorRow
  rows: QuotationEditorRow[]
  photos: Record<Phase, string[]>
}

export const groupRows = (rows: readonly QuotationEditorRow[]): RowGroup[] =>
  groupInOrder(rows, getItemGroupKey, ({ before, after }) => before.length + after.length > 0).map(
    (group) => ({
      ...group,
      photos: {
        before: joined(...group.rows.map(({ before }) => before)),
        after: joined(...group.rows.map(({ after }) => after)),
      },
    }),
  )

/** Another part for the same finding, below the others; without a group a part that stands alone. */
export function addRow(
  rows: readonly QuotationEditorRow[],
  group?: RowGroup,
): [QuotationEditorRow[], string] {
  const leader = group?.leader
  const row = leader
    ? { ...rowOf(null, leader, leader._groupKey), before: [...leader.before], after: [...leader.after] }
    : rowOf(null, {})
  const at = group ? rows.indexOf(group.rows.at(-1)!) + 1 : rows.length
  return [rows.toSpliced(at, 0, row), row._rowKey]
}

/** The first row of a group hands its photos on to the next. */
export function removeRow(
  rows: readonly QuotationEditorRow[],
  row: QuotationEditorRow,
): QuotationEditorRow[] {
  const group = rows.filter((one) => one._groupKey === row._groupKey)
  const heir = group[0] === row ? group[1] : undefined
  return rows
    .filter((one) => one !== row)
    .map((one) =>
      one === heir
        ? { ...one, before: joined(row.before, one.before), after: joined(row.after, one.after) }
        : one,
    )
}

/** The first price that the part has: one of 0 hides the others. */
const priceOf = (part?: SparePartOption) =>
  typed(firstOf(part, ['current_cost', 'cost_price', 'unit_price'], 'present'), '')

/**
 * What belonged to the part before it goes with it; a price that somebody typed stays. `former` is that part, if it is
 * known: a saved row doesn't tell where its price came from.
 */
export function takePart(row: QuotationEditorRow, part: SparePartOption, former?: SparePartOption): void {
  const isAnother = row.part_id !== part.spare_part_id
  const isFree =
    typedNumber(row.unit_price) === 0 || [row.price_of_part, priceOf(former)].includes(row.unit_price)
  const price = priceOf(part)
  Object.assign(row, {
    part_id: part.spare_part_id,
    part_code: firstText(part, ['part_no', 'part_code']) || (isAnother ? null : row.part_code),
    part_name: firstText(part, ['name', 'label']),
    part_name_i18n: part.name_i18n ?? null,
    part_spec: firstText(part, ['part_spec', 'spec']) || (isAnother ? null : row.part_spec),
    ...(isFree && { unit_price: price, price_of_part: price }),
  })
}

export const photosBody = (before: string[], after: string[]) => ({
  before_photo_urls: before.length ? before : undefined,
  after_photo_urls: after.length ? after : undefined,
  before_images: before,
  after_images: after,
})

export const itemBody = (row: QuotationEditorRow, order: string) =>
  ({
    part_id: row.part_id,
    part_code: row.part_code,
    part_name: row.part_name,
    part_name_i18n: row.part_name_i18n,
    part_spec: row.part_spec,
    quantity: typedNumber(row.quantity),
    unit_price: typedNumber(row.unit_price),
    source_key: row._sourceKey || row._groupKey || row._rowKey,
    source_report_id: row.source_report_id,
    source_work_order_id: order || null,
    source_check_item: row.source_check_item,
    source_check_item_i18n: row.source_check_item_i18n,
    mechanism_type: row.mechanism_type,
    ...photosBody(row.before, row.after),
  }) satisfies Record<Written, unknown> & Record<string, unknown>
