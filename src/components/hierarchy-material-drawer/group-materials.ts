/** Which of a group's orders gets the parts. Without one, the records of all are shown. */
import { computed, ref, watch, type ComputedRef } from 'vue'
import { useMaterialForm, type MaterialForm } from '@/components/material-form/material-form'
import { useBookedMaterials, type BookedMaterials } from '@/composables/materials/booked-materials'
import { newestFirst } from '@/records/materials'
import type { HierarchyGroup, MaterialRecord, WorkOrder } from '@/types'
import { inPlanOrder } from '@/records/plan-order'
import { groupTexts } from './texts'

/**
 * The chosen order steers everything here: the records shown, their sorting and where the form
 * books to.
 */
export interface GroupMaterials {
  orders: ComputedRef<WorkOrder[]>
  /** Null in the summary of all. */
  target: ComputedRef<WorkOrder | null>
  records: BookedMaterials
  /** Of all orders, the newest come first. */
  rows: ComputedRef<readonly MaterialRecord[]>
  form: MaterialForm
  loadRecords(): void
  selectMaterialAll(): Promise<void>
  onTargetChange(order: WorkOrder): Promise<void>
}

/** The drawer from which this one opens shows the same records. */
const justRead = 60_000

export function useGroupMaterials(
  props: { readonly visible: boolean; readonly group: HierarchyGroup | null },
  submitted: (order: WorkOrder) => void,
): GroupMaterials {
  const orders = computed(() => inPlanOrder(props.group?.work_orders ?? []))
  const targetId = ref('')
  // Also falls back to null when the group is read again and the chosen order is no longer in it.
  const target = computed(() => orders.value.find((order) => order.work_order_id === targetId.value) ?? null)

  const records = useBookedMaterials()
  const form = useMaterialForm({
    // A function, so that the form asks for the current order each time instead of keeping the
    // first one.
    target: () => target.value,
    records,
    texts: groupTexts,
    meta: (entry, locationName) => ({
      partName: entry.part?.name || entry.part?.spare_part_id,
      storageLocationName: locationName,
      batchNo: entry.batch_no,
    }),
    defaultNotes: () => `[统一领料] ${props.group?.hierarchy_plan_name || '组合工单'}`,
    keepCategory: true,
    ignoreSameScope: true,
    saved: submitted,
  })

  // Covers the chosen order, or all of them without one. `maxAge` in milliseconds lets records
  // read shortly before do.
  const loadRecords = (maxAge?: number) =>
    records.show(
      (target.value ? [target.value] : orders.value).map((order) => order.work_order_id),
      maxAge,
    )

  async function start() {
    // Cleared first, since both the form and loadRecords read the target. The form is opened only
    // if the group has orders.
    targetId.value = ''
    await Promise.all([orders.value.length && form.open(), loadRecords(justRead)])
  }

  watch(
    () => ({ visible: props.visible, group: props.group }),
    ({ visible, group }, before) => {
      if (!visible) return
      // On the first run there is no `before`, so start() follows. It also does when the drawer is
      // reopened with the same group, because it was hidden before.
      const isSame = before?.visible && group?.hierarchy_group_id === before.group?.hierarchy_group_id
      // The screen may read its group again meanwhile: what is being entered by then has to stay.
      void (isSame ? loadRecords(justRead) : start())
    },
    { immediate: true },
  )

  return {
    orders,
    target,
    records,
    rows: computed(() => (target.value ? records.rows : newestFirst(records.rows))),
    form,
    // Takes no argument, so that an event passed by a caller can't end up as `maxAge`.
    loadRecords: () => void loadRecords(),
    async selectMaterialAll() {
      targetId.value = ''
      await Promise.all([form.follow(), loadRecords(justRead)])
    },
    async onTargetChange(order) {
      // Choosing the same order again changes nothing. Otherwise the id has to be set before
      // follow() and loadRecords(), which both work with the new target.
      if (targetId.value === order.work_order_id) return
      targetId.value = order.work_order_id
      await Promise.all([form.follow(), loadRecords()])
    },
  }
}
