import type { HierarchyGroup, WorkOrder } from '@/types'

export interface ResolveOptions {
  /** Ids that the record carries count. */
  own?: boolean
  /** A failed lookup is tried once more as a plain work order. */
  retry?: boolean
}
/** The id of the approval record of an order or a group, '' when there is none. */
export declare function resolveRecordId(
  record: WorkOrder | HierarchyGroup,
  options?: ResolveOptions,
): Promise<string>
/** False when no approval record was found. */
export declare function withdraw(
  record: WorkOrder | HierarchyGroup,
  options?: ResolveOptions,
): Promise<boolean>
/** False when no approval record was found. A withdrawn group is submitted again as a group. */
export declare function resubmit(
  record: WorkOrder | HierarchyGroup,
  options?: ResolveOptions & { note?: string },
): Promise<boolean>
