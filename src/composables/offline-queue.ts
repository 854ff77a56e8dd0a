import type { OfflineRequest, OfflineRequestType } from '@/types'

export interface QueuedWrite {
  /** Server path, for the later replay. */
  url: string
  body: unknown
  type: OfflineRequestType
  workOrderId: string
  meta?: Record<string, unknown>
}

export type Sent<R> = { sent: R } | { queued: string } | { refused: unknown }

/**
 * Sends a write; without an answer it waits in the offline queue of this user and tenant. What the server refuses
 * is the caller's to tell. Rejects when the device can't store the entry.
 */
export declare function sendOrQueue<R>(send: () => Promise<R>, write: QueuedWrite): Promise<Sent<R>>

/** Rows for the writes that still wait, in the order in which they were made. */
export declare function pendingRows<Row>(
  type: OfflineRequestType,
  workOrderIds: readonly string[],
  build: (entry: OfflineRequest, body: Record<string, unknown>) => Row,
): Row[]
