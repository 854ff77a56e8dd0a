/** What a purchase request holds, past the forms in which it arrives. */
import type { PurchaseReceipt, ReceiptProgressLine } from '@/types'
import { readList } from '@/utils/server/replies'

export interface Receipts {
  receipts: PurchaseReceipt[]
  progress: ReceiptProgressLine[]
}

/** Receipts and progress come in one reply. */
export function readReceipts(reply: unknown): Receipts {
  const { progress } = (reply ?? {}) as { progress?: unknown }
  return {
    receipts: readList(reply, ['items', 'data', 'history']),
    progress: readList((progress as { items?: unknown } | null)?.items),
  }
}

const numberOf = (value: unknown) => Number(value) || 0

/** What has come in: as told, else what was ordered without the rest. */
export function receivedOf(line: ReceiptProgressLine): number {
  const told = line.received_qty === undefined ? NaN : Number(line.received_qty)
  if (Number.isFinite(told) && told >= 0) return told
  return Math.max(0, numberOf(line.ordered_qty) - numberOf(line.remaining_qty))
}
