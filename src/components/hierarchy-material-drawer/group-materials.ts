/** Which of a group's orders gets the parts. Without one, the records of all are shown. */
import { computed, ref, watch, type ComputedRef } from 'vue'
import { useMaterialForm, type MaterialForm } from '@/components/material-form/material-form'
import { useMaterialRecords, type MaterialRecords } from '@/components/material-form/records'
import type { HierarchyGroup, WorkOrder } from '@/types'
import { inPlanOrder } from './child-order'
import { groupTexts } from './texts'

export interface GroupMaterials {
  orders: ComputedRef<WorkOrder[]>
  /** Null in the summary of all. */
  target: ComputedRef<WorkOrder | null>
  records: MaterialRecords
  form: MaterialForm
  selectMaterialAll(): Promise<void>
  onTargetChange(order: WorkOrder): Promise<void>
}

export function useGroupMaterials(
  props: { readonly visible: boolean; readonly group: HierarchyGroup | null },
  submitted: (order: WorkOrder) => void,
): GroupMaterials {
  const orders = computed(() => inPlanOrder(props.group?.work_orders ?? []))
  const targetId = ref('')
  const target = computed(() => orders.value.find((order) => order.work_order_id === targetId.value) ?? null)

  const records = useMaterialRecords()
  const form = useMaterialForm({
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

  const loadRecords = () =>
    target.value ? records.load(target.value.work_order_id) : records.loadAll(orders.value)

  async function start() {
    targetId.value = ''
    if (orders.value.length === 0) return records.clear()
    await Promise.all([form.open(), loadRecords()])
  }

  watch(
    () => ({ visible: props.visible, group: props.group }),
    ({ visible, group }, before) => {
      if (!visible) return
      const isSame = before?.visible && group?.hierarchy_group_id === before.group?.hierarchy_group_id
      // The screen reads its group again after each booking: what is being entered by then has to stay.
      void (isSame ? loadRecords() : start())
    },
    { immediate: true },
  )

  return {
    orders,
    target,
    records,
    form,
    async selectMaterialAll() {
      targetId.value = ''
      await Promise.all([form.follow(), loadRecords()])
    },
    async onTargetChange(order) {
      if (targetId.value === order.work_order_id) return
      targetId.value = order.work_order_id
      await Promise.all([form.follow(), loadRecords()])
    },
  }
}
