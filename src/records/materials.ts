/** Spare parts booked on orders, past the many forms in which their records arrive. */
import type { MaterialRecord, OfflineRequest } from '@/types'
import { readTime } from '@/utils/text/format'
import { firstOf, firstText, isRecord, readList, timeFields } from '@/utils/server/replies'

type Row = Record<string, unknown>

const idFields = ['id', 'material_id', 'record_id']
const partIdFields = ['part_id', 'spare_part_id', 'partId']
const codeFields = [
  'part_code',
  'spare_part_code',
  'part_no',
  'part_number',
  'partNo',
  'code',
  'material_code',
  'materialCode',
]
const nameFields = [
  'part_name',
  'partName',
  'spare_part_name',
  'sparePartName',
  'material_name',
  'materialName',
  'name',
]
const quantityFields = [
  'quantity',
  'qty',
  'used_quantity',
  'usedQuantity',
  'applied_quantity',
  'appliedQuantity',
]
const batchFields = ['batch_no', 'batchNo', 'batch', 'lot_no', 'lotNo']

/** A record may be flat, hold its part in `part`, or hold its line in `items`. */
function readMaterial(record: Row): MaterialRecord {
  // Part fields are looked up in the first line alone. Anything there that is no record becomes
  // {}, so the look-ups below find nothing instead of failing.
  const [first] = readList(record.items)
  const line = isRecord(first) ? first : {}
  const part = record.part || line.part
  // The record is tried under all the names before the line is, so a `name` on the record wins
  // over a `part_name` on the line.
  const text = (fields: string[]) => firstText(record, fields) || firstText(line, fields)

  const part_id = text(partIdFields) || firstText(part, ['part_id', 'spare_part_id'])
  const part_code =
    text(codeFields) || firstText(part, ['part_code', 'spare_part_code', 'part_no', 'part_number', 'code'])
  // 'present' together with ?? lets a quantity of 0 stand, where || would go on to the line. The
  // final || 0 turns NaN, from a word or from no quantity at all, into 0.
  const quantity =
    Number(firstOf(record, quantityFields, 'present') ?? firstOf(line, quantityFields, 'present')) || 0
  const batch_no = text(batchFields)
  const created_at = text(timeFields)
  // The order matters: the line's fields lie over the record's and the read ones over both, or a
  // line's own `id` would replace the booking's. Without an id one is joined, as
  // P-1-B-2026-03-01-2 for two of part P-1 from batch B.
  return {
    ...record,
    ...line,
    id:
      text(idFields) ||
      [part_id || part_code || 'material', batch_no, created_at || Date.now(), quantity].join('-'),
    part_id,
    part_code,
    part_name: text(nameFields) || firstText(part, ['name', 'part_name', 'material_name']),
    quantity,
    batch_no,
    created_at,
  }
}

export const readMaterials = (records: unknown): MaterialRecord[] =>
  readList(records).filter(isRecord).map(readMaterial)

/** A queued write as a record. The metadata has the names, which the body lacks. */
export function waitingMaterial(
  { id, timestamp, metadata }: Pick<OfflineRequest, 'id' | 'timestamp' | 'metadata'>,
  body: Row,
): MaterialRecord {
  // An empty body still gives a full record, with '' for its texts and 0 for its numbers. A
  // timestamp of 0 counts as none and becomes the present time.
  return {
    id: `offline_${id}`,
    part_id: firstText(body, ['part_id']),
    part_code: firstText(body, ['part_code', 'spare_part_code', 'part_no', 'part_number']),
    part_name:
      firstText(metadata, ['partName']) || firstText(body, ['part_name']) || firstText(body, ['part_id']),
    storage_location_id: firstText(body, ['storage_location_id']),
    storage_location_name: firstText(metadata, ['storageLocationName']),
    quantity: Number(body.quantity) || 0,
    unit_cost: Number(body.unit_cost) || 0,
    notes: firstText(body, ['notes']),
    batch_no: firstText(body, ['batch_no']),
    quotation_item_id: firstText(body, ['replace_quotation_item_id', 'quotation_item_id']),
    created_at: new Date(timestamp || Date.now()).toISOString(),
    offline: true,
  }
}

/** Records that the server just saved, behind those that are known already. */
export function mergeMaterials(
  shown: readonly MaterialRecord[],
  saved: readonly MaterialRecord[],
): MaterialRecord[] {
  // A Map keeps the order of insertion, so shown records stay in place and new ones follow.
  const merged = new Map(shown.map((record) => [record.id, record]))
  // Looking into the growing map also drops a second saved record of the same id; a record already
  // shown is not replaced.
  for (const record of saved) if (!merged.has(record.id)) merged.set(record.id, record)
  return [...merged.values()]
}

/** Newest first, those without a time last. */
export function newestFirst(records: readonly MaterialRecord[]): MaterialRecord[] {
  const timeOf = ({ created_at }: MaterialRecord) => readTime(created_at)?.getTime() ?? -Infinity
  // Sorts a copy, because sort works in place and the caller's list is readonly.
  return [...records].sort((a, b) => {
    const [first, second] = [timeOf(a), timeOf(b)]
    // Two records without a time would give -Infinity minus -Infinity, which is NaN; the 0 leaves
    // them in the order they came.
    return first === second ? 0 : second - first
  })
}
