/**
 * With it a screen shows orders, groups and equipment above itself and carries out what the drawers ask for.
 * `components/overlay-host/OverlayHostView.vue` draws it.
 */
import type { Equipment, FavoriteState, FavoriteTarget, WorkOrder } from '@/types'
import type { GroupMeta, OrderRecord } from '@/utils/orders'
import { useEquipmentPopup, type EquipmentPopupOptions } from './equipment-popup'
import { useOrderDrawer, type OrderDrawerOptions } from './order-drawer'

export { openDetail, openGroupList, showWork, startWork } from './starts'

export interface OverlayHostOptions extends Omit<OrderDrawerOptions, 'starChanged'> {
  /** Left out on screens without equipment. */
  popup?: Omit<EquipmentPopupOptions, 'starChanged' | 'openOrder'>
  /** A star was set or taken away. */
  starChanged?(target: FavoriteTarget, state: FavoriteState): unknown
}

export interface OverlayHost {
  drawer: ReturnType<typeof useOrderDrawer>
  popup: ReturnType<typeof useEquipmentPopup> | null
  showOrder(row: WorkOrder): Promise<void>
  showGroup(id: string, known?: { title?: string; meta?: GroupMeta }): Promise<void>
  /** An order or a group, as a list row has it. */
  showRecord(row: OrderRecord): Promise<void>
  showEquipment(record: Equipment): Promise<void>
}

export function useOverlayHost({ popup: popupOptions, ...options }: OverlayHostOptions): OverlayHost {
  const drawer = useOrderDrawer(options)
  const popup = popupOptions
    ? useEquipmentPopup({
        ...popupOptions,
        starChanged: options.starChanged,
        opening() {
          // One subject at a time, unless the drawer lies above the popup.
          if (!popupOptions.rowKeepsPopup) drawer.close()
          popupOptions.opening?.()
        },
        openOrder: openFromHistory,
      })
    : null

  /** A row of an equipment's history knows its group only by name. */
  function openFromHistory(row: WorkOrder): unknown {
    const { hierarchy_group_id: id } = row
    if (!id) return drawer.showOrder(row)
    const meta = {
      ...row,
      work_orders: Array.isArray(row.work_orders) ? (row.work_orders as WorkOrder[]) : [row],
      status_summary: row.status_summary ?? {
        pending: 0,
        'in-progress': 0,
        draft_completed: 0,
        completed: 0,
      },
    } as GroupMeta
    return drawer.showGroup(id, { title: row.title, meta })
  }

  return {
    drawer,
    popup,
    showOrder: drawer.showOrder,
    showGroup: drawer.showGroup,
    showRecord: drawer.showRecord,
    async showEquipment(record) {
      await popup?.show(record)
    },
  }
}
