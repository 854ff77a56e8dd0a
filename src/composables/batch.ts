import type { RouteName, Routes, WorkOrder } from '@/types'

/** Calls one after another, never side by side. */
export declare function runEach<T>(
  items: readonly T[],
  call: (item: T, index: number) => Promise<unknown>,
  options?: { stopOnError?: boolean; failed?(item: T, error: unknown): void },
): Promise<{ done: T[]; failed: T[] }>

export interface BatchInspection {
  groupId: string
  groupName?: string
  orders: readonly WorkOrder[]
  isWaiting(order: WorkOrder): boolean
  from?: Routes['inspection']['from']
}

/** Puts the waiting orders of a group in progress and opens their inspection, whatever failed. */
export declare function openBatchInspection(inspection: BatchInspection): Promise<void>
export type { RouteName }
