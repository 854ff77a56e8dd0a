/** The spare parts booked on the orders of the group that is shown. */
import { watch } from 'vue'
import { useBookedMaterials, type BookedMaterials } from '@/composables/materials/booked-materials'
import { useStockList } from '@/composables/materials/spare-parts'
import { childrenOf } from '@/records/orders'
import type { HierarchyGroup, MaterialRecord } from '@/types'
import { materialTitle } from './words'

/** The material form, from which the user comes back to the same group, has read them meanwhile. */
const readMeanwhile = 60_000

/**
 * Another record object reads them anew, a change inside it doesn't. While the group itself is `coming`, those of the
 * orders that its card knows are on their way already.
 */
export function useMaterialSummary(
  shown: () => HierarchyGroup | null,
  coming: () => boolean,
): {
  records: BookedMaterials
  titleOf(record: MaterialRecord): string
  retry(): void
} {
  const records = useBookedMaterials()
  const parts = useStockList('spare parts')
  let last: HierarchyGroup | null = null
  /** When they were asked for by the card alone. */
  let aheadAt = 0

  async function read(group: HierarchyGroup, maxAge?: number) {
    await records.show(
      childrenOf(group).flatMap((order) => order.work_order_id || []),
      maxAge,
    )
    if (records.rows.some(({ part_code, part_name }) => !part_code || !part_name)) await parts.ensure()
  }

  watch(
    [shown, coming],
    ([group, isComing], [before]) => {
      // A second more: it isn't asked when exactly.
      const ahead = aheadAt && Date.now() - aheadAt + 1000
      aheadAt = group && isComing ? aheadAt || Date.now() : 0
      if (!group || group === before) return
      void read(group, group === last ? readMeanwhile : ahead)
      last = group
    },
    { immediate: true },
  )

  return {
    records,
    titleOf: (record) => {
      const id = record.part_id
      const part = id && parts.options.value.find((each) => [each.spare_part_id, each.part_id].includes(id))
      return materialTitle(record, part || undefined)
    },
    retry: () => last && void read(last),
  }
}
