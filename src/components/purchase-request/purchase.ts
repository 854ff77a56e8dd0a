/** What a purchase request holds, past the forms in which it arrives. */
import type { PurchaseReceipt, ReceiptProgressLine } from '@/types'
import { rounded } from '@/utils/decimals'
import { readList } from '@/utils/server/replies'

export interface Receipts {
  receipts: PurchaseReceipt[]
  progress: ReceiptProgressLine[]
}

/** Not every server rounds what it has reckoned: the last 2.7 m would be more than is still to come. */
const tidy = (line: ReceiptProgressLine): ReceiptProgressLine =>
  line.remaining_qty ? { ...line, remaining_qty: rounded(Number(line.remaining_qty)) } : line

/** Receipts and progress come in one reply. */
export function readReceipts(reply: unknown): Receipts {
  const { progress } = (reply ?? {}) as { progress?: unknown }
  return {
    receipts: readList(reply, ['items', 'data', 'history']),
    progress: readList<ReceiptProgressLine>((progress as { items?: unknown } | null)?.items).map(tidy),
  }
}

const numberOf = (value: unknown) => Number(value) || 0

/** What has come in: as told, else what was ordered without the rest. */
export function receivedOf(line: ReceiptProgressLine): number {
  const told = line.received_qty === undefined ? NaN : Number(line.received_qty)
  if (Number.isFinite(told) && told >= 0) return rounded(told)
  return Math.max(0, rounded(numberOf(line.ordered_qty) - numberOf(line.remaining_qty)))
}
