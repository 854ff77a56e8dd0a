/** The places and customers by which equipment is narrowed down. */
import { computed, shallowRef, type ComputedRef } from 'vue'
import { knownCustomers } from '@/composables/reading/customers'
import { known } from '@/composables/reading/known'
import type { Load } from '@/composables/reading/load'
import { getLocationTree } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { currentOwner } from '@/utils/session/owner'
import { flattenTree, type TreeOption } from '@/utils/text/options'
import type { EquipmentFilters } from './filters'

export interface Choices {
  /** "All" comes first. */
  options: ComputedRef<TreeOption<unknown>[]>
  /** The name of a chosen entry, '' as long as nobody knows it. */
  nameOf(value: string): string
  loading: ComputedRef<boolean>
  /** Nobody could ask, and nothing is known from before. */
  failed: ComputedRef<boolean>
  read(): Promise<void>
}

interface ChoicesOptions {
  /** The list of the current tenant. What was read before shows at once, and is read afresh behind it. */
  find(): Load<TreeOption<unknown>[]>
  all(entries: TreeOption<unknown>[]): { label: string; count?: number }
  chosen(): string
  /** The server no longer has the chosen entry. */
  vanished(): unknown
}

function useChoices({ find, all, chosen, vanished }: ChoicesOptions): Choices {
  const list = shallowRef(find())
  let { tenantId: tenant } = currentOwner()
  /** Until another list of the same places is there, the former one names what is chosen. */
  const former = shallowRef<TreeOption<unknown>[]>([])
  const entries = computed(() => list.value.value.value ?? former.value)
  const options = computed(() => [
    { value: 'all', level: 0, parentId: '', hasChildren: false, raw: null, ...all(entries.value) },
    ...entries.value,
  ])
  const nameOf = (value: string) => options.value.find((option) => option.value === value)?.label ?? ''
  return {
    options,
    nameOf,
    loading: computed(() => list.value.loading.value && !entries.value.length),
    failed: computed(() => list.value.failed.value && !entries.value.length),
    async read() {
      const asked = find()
      former.value = tenant === currentOwner().tenantId ? entries.value : []
      tenant = currentOwner().tenantId
      list.value = asked
      await asked.read()
      if (asked === list.value && !asked.failed.value && !nameOf(chosen())) await vanished()
    },
  }
}

const countOf = ({ raw }: TreeOption<{ equipment_count?: number }>) => Number(raw.equipment_count) || 0

export const usePlaceFilter = (filters: EquipmentFilters, vanished: () => unknown) =>
  useChoices({
    find() {
      const include_components = filters.includeComponents
      return known(`places of equipment ${include_components}`, async () =>
        flattenTree(await getLocationTree({ include_components }), {
          id: ['key', 'location_id', 'id'],
          name: ['title', 'name'],
          children: 'children',
        }).map((option) => ({ ...option, count: countOf(option) })),
      )
    },
    // Each place counts only its own equipment.
    all: (places) => ({
      label: translate('equipment.allLocations'),
      count: places.length ? places.reduce((sum, { count = 0 }) => sum + count, 0) : undefined,
    }),
    chosen: () => filters.locationId,
    vanished,
  })

export const useCustomerFilter = (filters: EquipmentFilters, vanished: () => unknown) =>
  useChoices({
    find: knownCustomers,
    all: () => ({ label: translate('queryDialog.allCustomers') }),
    chosen: () => filters.customerId,
    vanished,
  })
