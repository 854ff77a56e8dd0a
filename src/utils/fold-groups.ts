/** Lists of work orders in which the orders of one group stand as one card. */
import type { HierarchyGroup, WorkOrder } from '@/types'

export interface FoldedGroup extends HierarchyGroup {
  isGroup: true
  work_orders: WorkOrder[]
  work_order_count: number
}

export interface FoldOptions {
  /** Adds an order to the group: counts, root equipment, highest priority. */
  extend?(group: FoldedGroup, order: WorkOrder): void
  time(record: WorkOrder): string | undefined
  /** '>=' lets a later order of the same time stand for the group. */
  later?: '>' | '>='
}

export declare function foldGroups(
  orders: readonly WorkOrder[],
  options: FoldOptions,
): (WorkOrder | FoldedGroup)[]
