/** The items of a quotation by the finding that they come from, each group with its photos. */
import { findingPhotos, orderOf, type ReportFinding } from '@/components/quotation/findings'
import { getItemPhotoList, joined, type Phase } from '@/components/quotation/photos'
import { checkItemName, itemId, sourceKey, type QuotationItem } from '@/components/quotation/quotation'
import { firstText } from '@/utils/server/replies'
import { groupInOrder } from '@/utils/text/group-in-order'

/** Where else photos stand than in the items. */
export interface PhotoSources {
  findings: ReportFinding[]
  /** The files of work orders, by their ids. */
  files: Map<string, unknown[]>
  /** False: some couldn't be asked for. */
  isWhole: boolean
}

export interface ItemGroup {
  key: string
  /** The first item with photos speaks for all. */
  leader: QuotationItem
  items: QuotationItem[]
  photos: Record<Phase, string[]>
  /** Photos of the finished work that the work order has, too: they show when the quotation names none. */
  filed: string[]
}

/** Older items name their report, but not their work order. */
export const withOrders = (
  items: readonly QuotationItem[],
  findings: readonly ReportFinding[],
): QuotationItem[] =>
  items.map((item) =>
    item.source_report_id && !item.source_work_order_id
      ? { ...item, source_work_order_id: orderOf(item, findings) }
      : item,
  )

const sourceFields = [
  'source_report_id',
  'source_work_order_id',
  'component_equipment_id',
  'equipment_group_name',
  'component_equipment_name',
]

export function getItemGroupKey(item: QuotationItem, position: number): string {
  const own = item._groupKey || item._sourceKey
  if (own) return own
  if (firstText(item, sourceFields)) return sourceKey(item)
  if (item.source_check_item || item.source_check_item_i18n)
    return `source-check_${checkItemName(item) || 'na'}`
  const part = firstText(item, ['part_id', 'part_code', 'part_name']) || 'na'
  return `manual_${itemId(item) || position}_${part}`
}

/** What a save makes of an item. */
export const afterPhotos = (photos: string[]) => ({ after_photo_urls: photos, after_images: photos })

export function groupItems(items: readonly QuotationItem[], sources?: PhotoSources): ItemGroup[] {
  const { findings = [], files } = sources ?? {}
  const rows = withOrders(items, findings).map((item, position) => {
    const orderFiles = files?.get(item.source_work_order_id ?? '')
    const before = getItemPhotoList(item, 'before', orderFiles)
    return {
      item,
      key: getItemGroupKey(item, position),
      before: before.length ? before : findingPhotos(item, findings),
      after: getItemPhotoList(item, 'after', orderFiles),
      filed: getItemPhotoList({ ...item, ...afterPhotos([]) }, 'after', orderFiles),
    }
  })
  return groupInOrder(
    rows,
    ({ key }) => key,
    ({ before, after }) => before.length + after.length > 0,
  ).map(({ key, leader, rows: members }) => ({
    key,
    leader: leader.item,
    items: members.map(({ item }) => item),
    photos: {
      before: joined(...members.map(({ before }) => before)),
      after: joined(...members.map(({ after }) => after)),
    },
    filed: joined(...members.map(({ filed }) => filed)),
  }))
}
