/** Spare parts that are used up during an inspection. */
import { computed, ref } from 'vue'
import { useMaterialForm } from '@/components/material-form/material-form'
import { useBookedMaterials } from '@/composables/materials/booked-materials'
import { useReload } from '@/composables/reading/reload'
import type { WorkOrder } from '@/types'
import { showSizedToast } from '@/utils/text/sized-toast'
import type { InspectionCore } from '../screen'
import { inspectionMaterialTexts } from './texts'

export function useInspectionMaterials({ current, addPart }: Pick<InspectionCore, 'current' | 'addPart'>) {
  const isOpen = ref(false)
  const records = useBookedMaterials()
  const target = computed(
    (): WorkOrder | null =>
      current.value && { ...current.value.state.order, work_order_id: current.value.id },
  )
  /** Those of the former order go at once. */
  const rows = computed(() => records.rows.filter((record) => record._source_wo_id === current.value?.id))
  const load = async () => {
    if (current.value) await records.show([current.value.id])
  }
  const mayAdd = computed(() => !current.value?.readOnly)
  useReload({ load, renew: load, failed: computed(() => records.failed) }, { onReturn: true })

  // The phone keeps the records by itself: an order's snapshot needn't.
  addPart('materials', { read: () => records.known, show() {}, load })

  const form = useMaterialForm({
    target: () => target.value,
    records,
    texts: inspectionMaterialTexts,
    meta: (entry) => ({ replaceQuotationItemId: entry.replace_quotation_item_id }),
    partFields: { numbers: ['part_no', 'part_number'], freeParts: true },
    replacedInItems: true,
    keepBatch: true,
    // The drawer stays open for the next part.
    saved: () => {},
    tell: (title, look) => showSizedToast({ title, ...look }),
  })

  return {
    isOpen,
    target,
    rows,
    records,
    form,
    /** Not once the order is completed. */
    mayAdd,
    load,
    openMaterialModal(): void {
      isOpen.value = true
      void load()
      void form.open()
    },
    closeMaterialModal(): void {
      isOpen.value = false
      form.close()
    },
  }
}

export type InspectionMaterials = ReturnType<typeof useInspectionMaterials>
