/** What screens read from single and grouped work orders, past the many forms in which they arrive. */
import type { ApprovalStep, GroupStatusSummary, HierarchyGroup, WorkOrder } from '@/types'

/** A work order or a group, as a list row or a drawer holds it. */
export type OrderRecord = WorkOrder | HierarchyGroup
export type GroupMeta = Partial<HierarchyGroup> & Record<string, unknown>

export declare function isGroup(record: OrderRecord | null | undefined): record is HierarchyGroup
export declare function groupCount(group: HierarchyGroup): number
export declare function statusSummary(group: HierarchyGroup): Required<GroupStatusSummary>
export declare function firstChild(group: HierarchyGroup): WorkOrder | undefined
/** The child that stands for the group's root equipment. */
export declare function rootChild(group: HierarchyGroup): WorkOrder | undefined
export declare function groupApproval(group: HierarchyGroup): { status: string; steps: ApprovalStep[] }
export declare function currentUserId(other?: 'id' | 'username'): string
export declare function placeholderGroup(id: string, title?: string, meta?: GroupMeta): HierarchyGroup
export declare function findGroup(id: string, title?: string, meta?: GroupMeta): Promise<HierarchyGroup>
export declare function assignee(order: WorkOrder, first?: 'assigned_to_name' | 'assignee_name'): string
export declare function assignees(
  orders: WorkOrder[],
  options?: { first?: 'assigned_to_name' | 'assignee_name'; none?: string },
): string
export declare function groupTitle(group: HierarchyGroup): string
