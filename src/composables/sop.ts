import type { Ref } from 'vue'
import type { HierarchyGroup, WorkOrder } from '@/types'

export interface SopLink {
  [field: string]: unknown
}
/** The documents of one order of a group. */
export interface SopBlock {
  work_order_id: string
  title: string
  equipment_name: string
  items: SopLink[]
}
export interface SopViewer {
  visible: boolean
  loading: boolean
  error: string
  title: string
  /** One block an order, in place of one list. */
  batchMode: boolean
  items: SopLink[]
  batchGroups: SopBlock[]
}
export interface Sop {
  /** Bind the viewer drawer to it. */
  viewer: Readonly<Ref<SopViewer>>
  /** `complete` fetches an order that lacks its equipment or type; what was fetched is handed to `completed`. */
  openOrder(
    order: WorkOrder,
    options?: { complete?: boolean; completed?(order: WorkOrder): void; titleId?: string },
  ): Promise<void>
  openGroup(orders: readonly WorkOrder[], titleId: string): Promise<void>
  close(): void
}
export declare function canViewSop(): boolean
export declare function useSop(): Sop
export type { HierarchyGroup }
