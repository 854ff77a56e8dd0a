/**
 * With it a screen shows orders, groups and equipment above itself, lets faults be reported, and carries out what the
 * drawers ask for. `components/overlay-host/OverlayHostView.vue` draws it.
 */
import type { Equipment, WorkOrder } from '@/types'
import type { OrderRecord } from '@/records/orders'
import { useEquipmentPopup, type EquipmentPopupOptions } from './equipment-popup'
import { useFaultReport } from './fault-report'
import { useOrderDrawer, type OrderDrawerOptions } from './order-drawer'

export { openDetail, openGroupList, showWork, startWork } from './starts'

export interface OverlayHostOptions extends OrderDrawerOptions {
  /** Left out on screens without equipment. */
  popup?: EquipmentPopupOptions
  report?: {
    /** A fault that is reported from the popup takes its place; else it lies above. */
    hidesPopup?: boolean
  }
}

export interface OverlayHost {
  drawer: ReturnType<typeof useOrderDrawer>
  popup: ReturnType<typeof useEquipmentPopup> | null
  report: ReturnType<typeof useFaultReport>
  /** An order or a group, as a list row has it; the ids are enough where it is fetched. */
  showOrder(row: OrderRecord): Promise<void>
  showEquipment(record: Equipment): Promise<void>
  /** Opens for what `find` brings; that there is none is told. */
  seekEquipment(find: () => Promise<Equipment | null>, none?: string): Promise<void>
  /** Closes whatever is open. */
  closeAll(): void
  /** Without an equipment the user chooses one. */
  reportFault(equipment?: Equipment): void
}

/** Shows one subject at a time, unless an order of an equipment's history lies above the equipment. */
export function useOverlayHost({
  popup: popupOptions,
  report: { hidesPopup = false } = {},
  ...options
}: OverlayHostOptions): OverlayHost {
  const drawer = useOrderDrawer(options)
  const star = { ...options.star, texts: undefined }
  const popup = popupOptions ? useEquipmentPopup(popupOptions, { openOrder, reportFault, star }) : null
  const report = useFaultReport(() => popup?.visible.value && popup.close())

  /** A row of an equipment's history knows little of its order, not even its approval, and its group only by name. */
  function openOrder(row: WorkOrder): unknown {
    if (!row.hierarchy_group_id) return drawer.show(row, true)
    const group = { work_orders: [row], ...row, hierarchy_group_id: row.hierarchy_group_id }
    return drawer.show(group, true, row.work_order_id)
  }
  function reportFault(equipment?: Equipment): void {
    drawer.close()
    if (hidesPopup) popup?.close()
    report.open(equipment)
  }

  return {
    drawer,
    popup,
    report,
    async showOrder(row) {
      if (popup?.visible.value) popup.close()
      await drawer.show(row)
    },
    async showEquipment(record) {
      drawer.close()
      await popup?.show(record)
    },
    async seekEquipment(find, none) {
      drawer.close()
      await popup?.seek(find, none)
    },
    closeAll() {
      drawer.close()
      if (popup?.visible.value) popup.close()
      report.close()
    },
    reportFault,
  }
}
