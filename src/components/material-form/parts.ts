/** Spare parts to choose from: how they arrive, which ones a list keeps, and what a scanned label means. */
import type { Label } from '@/composables/asking/scan'
import { partId } from '@/composables/materials/spare-parts'
import { readPartLabel } from '@/records/part-label'
import type { SparePartOption } from '@/types'
import { anyHolds, matchExact } from '@/utils/text/match'
import { firstOf, firstText, type Row } from '@/utils/server/replies'
import type { Tone } from '@/vocabulary/tone'

export interface PartFields {
  /** Where the part's number stands, the first filled one. */
  numbers?: readonly string[]
  /** A price of 0 is a price; else the next field is looked at. */
  freeParts?: boolean
}

const priceFields = ['unit_price', 'current_cost', 'cost_price']

/** Rows without an id can't be booked and are left out. */
export function readParts(
  rows: readonly Row[],
  { numbers = ['part_number', 'part_no'], freeParts = false }: PartFields = {},
): SparePartOption[] {
  return rows.flatMap((row) => {
    const id = partId(row)
    if (!id) return []
    const price = freeParts
      ? firstOf(row, priceFields, 'present')
      : priceFields.map((field) => Number(row[field])).find(Boolean)
    return {
      ...row,
      spare_part_id: id,
      part_id: firstText(row, ['part_id']) || id,
      name: firstText(row, ['name', 'part_name', 'label']) || id,
      part_number: firstText(row, numbers),
      category_id: firstText(row, ['category_id']),
      quantity: Number(row.quantity) || 0,
      unit_price: Number(price) || 0,
      storage_location_id: firstText(row, ['storage_location_id']),
    }
  })
}

/** What stands on the shelf. */
export const partCode = (part: SparePartOption): string => part.part_number || part.spare_part_id

export function stockTone(quantity: number): Tone {
  if (quantity === 0) return 'danger'
  return quantity > 0 && quantity <= 5 ? 'warning' : 'success'
}

interface PartFilter {
  text?: string
  /** The chosen category with all below it; without it every category. */
  categories?: ReadonlySet<string> | null
}

/** Where a part's name, codes and measures stand. */
const searched = ['name', 'spare_part_id', 'part_number', 'part_no', 'part_code', 'part_spec', 'spec']

export function filterParts(
  parts: readonly SparePartOption[],
  { text = '', categories }: PartFilter,
): SparePartOption[] {
  return parts.filter(
    (part) =>
      (!categories || categories.has(part.category_id ?? '')) &&
      anyHolds([...searched.map((field) => part[field]), ...Object.values(part.name_i18n ?? {})], text),
  )
}

type LabelMeaning =
  | { part: SparePartOption }
  /** Known, but not to be chosen here. */
  | { outside: 'bom' | 'category' }
  /** No part is called so. */
  | { unknown: string }
  /** Nothing to look the code up in, or no code at all: the label tells a batch. */
  | { batch: string }

interface LabelContext {
  /** The parts offered now, and all that are known. */
  offered: readonly SparePartOption[]
  known: readonly SparePartOption[]
  categories?: ReadonlySet<string> | null
  /** Of a label without a code, the batch that was read counts; else its whole text. */
  keepBatch?: boolean
}

const partCalled = (parts: readonly SparePartOption[], code: string) =>
  matchExact(parts, code, ['part_number', 'spare_part_id', 'name'])[0]

/** Where no rule of the server fits, a label is read as a stock count reads it, unless its whole text is a code. */
export function withOwnWords(label: Label, known: readonly SparePartOption[]): Label {
  if (label.code || partCalled(known, label.raw)) return label
  const { partCode: code, batch } = readPartLabel(label.raw, label)
  return { ...label, code, batch }
}

export function readLabel(
  label: Label,
  scanned: string,
  { offered, known, categories, keepBatch = false }: LabelContext,
): LabelMeaning {
  const code = label.code || label.raw
  if (!code) return { batch: (keepBatch && label.batch) || scanned }
  if (known.length === 0) return { batch: label.batch || scanned }
  const part = partCalled(offered, code)
  if (!part) return partCalled(known, code) ? { outside: 'bom' } : { unknown: code }
  if (categories && part.category_id && !categories.has(part.category_id)) return { outside: 'category' }
  return { part }
}
