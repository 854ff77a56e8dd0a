/** What is being entered, and what the server gets of it. */
import type { SparePartOption } from '@/types'
import { typedNumber } from '@/utils/text/typed-number'

export interface MaterialEntry {
  category_id: string
  part: SparePartOption | null
  storage_location_id: string
  /** The quotation line in whose place the part is booked. */
  replace_quotation_item_id: string
  /** As typed. */
  quantity: string
  unit_cost: number
  batch_no: string
  /** As a label told it: that batch goes with its part. */
  scanned_batch: string
  notes: string
  /** The server may correct a stock that is too low. */
  allow_adjust: boolean
}

export const emptyEntry = (): MaterialEntry => ({
  category_id: '',
  part: null,
  storage_location_id: '',
  replace_quotation_item_id: '',
  quantity: '1',
  unit_cost: 0,
  batch_no: '',
  scanned_batch: '',
  notes: '',
  allow_adjust: false,
})

export const isComplete = ({ part, storage_location_id, quantity }: MaterialEntry): boolean =>
  Boolean(part && storage_location_id && typedNumber(quantity) >= 1)

/** Something was entered that would be missed. */
export const isStarted = ({ part, batch_no, notes }: MaterialEntry): boolean =>
  Boolean(part || batch_no.trim() || notes.trim())

/** The stock that is too low for the entry, else null. It warns and doesn't block. */
export function shortStock({ part, quantity }: MaterialEntry): number | null {
  return part && typedNumber(quantity) > part.quantity ? part.quantity : null
}

interface BodyOptions {
  /** Sent when nothing was noted. */
  notes?: string
  /** The replaced line is named in the list of lines too. */
  replacedInItems?: boolean
}

/** Servers of different age read the line at the top or in `items`. */
export function materialBody(
  entry: MaterialEntry,
  { notes = '', replacedInItems = false }: BodyOptions = {},
): Record<string, unknown> {
  const { storage_location_id, unit_cost, batch_no, allow_adjust } = entry
  const quantity = typedNumber(entry.quantity)
  const part_id = entry.part?.spare_part_id ?? ''
  const replaced = entry.replace_quotation_item_id && {
    replace_quotation_item_id: entry.replace_quotation_item_id,
  }
  return {
    part_id,
    storage_location_id,
    quantity,
    unit_cost,
    notes: entry.notes || notes,
    allow_adjust,
    batch_no,
    ...replaced,
    items: [
      { part_id, storage_location_id, quantity, unit_cost, batch_no, ...(replacedInItems && replaced) },
    ],
  }
}
