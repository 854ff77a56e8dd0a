/** What a purchase request holds, past the forms in which it arrives. */
import type { ReceiptProgressLine, Receipts } from '@/types'
import { rounded } from '@/utils/decimals'

/** A draft has none, and not everybody may see them. */
export const noReceipts: Receipts = { receipts: [], progress: [] }

const numberOf = (value: unknown) => Number(value) || 0

/** What has come in: as told, else what was ordered without the rest. */
export function receivedOf(line: ReceiptProgressLine): number {
  const told = line.received_qty === undefined ? NaN : Number(line.received_qty)
  if (Number.isFinite(told) && told >= 0) return rounded(told)
  return Math.max(0, rounded(numberOf(line.ordered_qty) - numberOf(line.remaining_qty)))
}
