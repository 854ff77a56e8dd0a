/** The spare parts that a form offers: of the equipment's model or all, of a category, or found by the server. */
import { computed, proxyRefs, ref, shallowReactive } from 'vue'
import { useLatest } from '@/composables/latest'
import { useOptions } from '@/composables/options'
import { useSearch, type Search } from '@/composables/search'
import type { SparePartOption } from '@/types'
import { getSparePartCategoryOptions, getSpareParts } from '@/utils/api'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { buildOptions, flattenTree, withDescendants } from '@/utils/options'
import { readList } from '@/utils/replies'
import { filterParts, partCode, readParts, type PartFields } from './parts'

/** 'bom': what the model of the equipment is built of. */
export type PartScope = 'bom' | 'all'

export interface PartChoice {
  value: string
  label: string
  hint: string
  part: SparePartOption
}

export interface PartListOptions {
  /** '' when the order has no equipment: then there is no model to look into. */
  equipmentId(): string
  category(): string
  fields?: PartFields
  failed?(): void
}

export interface PartList {
  readonly scope: PartScope
  readonly hasBom: boolean
  /** The model lists no parts. */
  readonly bomIsEmpty: boolean
  readonly categories: readonly { value: string; label: string }[]
  /** The chosen category with all below it; null for every category. */
  readonly wantedCategories: ReadonlySet<string> | null
  /** What the scope offers, whatever the category. */
  readonly offered: readonly SparePartOption[]
  readonly known: readonly SparePartOption[]
  readonly choices: readonly PartChoice[]
  readonly search: Search<PartChoice>
  readonly loading: boolean
  /** Categories and the first parts, which also name the records. */
  loadBasics(): Promise<void>
  /** For another order or equipment: its model's parts when it has some. */
  follow(): Promise<void>
  setScope(scope: PartScope): Promise<void>
  /** The name of a part by its id, '' when it isn't known. */
  nameOf(id: string): string
}

const categoryId = ['category_id', 'id']
const categoryName = ['name', 'category_name', 'label', 'category_code']

const toChoice = (part: SparePartOption): PartChoice => ({
  value: part.spare_part_id,
  label: part.name,
  hint: partCode(part),
  part,
})

export function usePartList({ equipmentId, category, fields, failed }: PartListOptions): PartList {
  const fetchParts = async (query: object) =>
    readParts(await MobileAuth.get('/api/v1/spare-parts/options', query), fields)

  const first = useOptions(async () => {
    try {
      return readParts(await getSpareParts({ page: 1, page_size: 200 }), fields)
    } catch (error) {
      failed?.()
      throw error
    }
  })
  const all = useOptions(() => fetchParts({ limit: 2000 }))
  const categoryRows = useOptions(async () =>
    readList<Record<string, unknown>>(await getSparePartCategoryOptions()),
  )

  const scope = ref<PartScope>('all')
  /** By equipment: without a network, those that were read before are still there. */
  const boms = shallowReactive(new Map<string, SparePartOption[]>())
  const bomLoading = ref(false)
  const latestBom = useLatest()
  const bom = computed(() => boms.get(equipmentId()))

  async function loadBom() {
    const id = equipmentId()
    const isCurrent = latestBom.start()
    bomLoading.value = id !== ''
    if (!id) return
    try {
      const found = await fetchParts({ limit: 500, bom_equipment_id: id })
      if (isCurrent()) boms.set(id, found)
    } catch (error) {
      writeLog('warn', 'components/material-form', '[Materials] parts of the model not loaded:', error)
    } finally {
      if (latestBom.isLast(isCurrent)) bomLoading.value = false
    }
  }

  const known = computed(() => (all.options.value.length > 0 ? all.options.value : first.options.value))
  const offered = computed(() => (scope.value === 'bom' ? (bom.value ?? []) : known.value))
  const tree = computed(() =>
    flattenTree(categoryRows.options.value, { id: categoryId, name: categoryName, parentId: ['parent_id'] }),
  )
  const wantedCategories = computed(() => (category() ? withDescendants(tree.value, category()) : null))
  const choose = (parts: readonly SparePartOption[], text?: string) =>
    filterParts(parts, { text, categories: wantedCategories.value }).map(toChoice)

  const found = useSearch<SparePartOption>({
    clearAtStart: true,
    find: (keyword) =>
      fetchParts({
        keyword,
        limit: 50,
        ...(scope.value === 'bom' && equipmentId() && { bom_equipment_id: equipmentId() }),
      }),
    failed: (error) => writeLog('warn', 'components/material-form', '[Materials] search failed:', error),
  })

  const list = {
    scope,
    hasBom: computed(() => equipmentId() !== ''),
    bomIsEmpty: computed(() => scope.value === 'bom' && !bomLoading.value && bom.value?.length === 0),
    categories: computed(() => buildOptions(categoryRows.options.value, categoryId, categoryName)),
    wantedCategories,
    offered,
    known,
    choices: computed(() => choose(offered.value)),
    // The server matches more loosely than people expect, and knows nothing of the category.
    search: { ...found, rows: computed(() => choose(found.rows.value, found.text.value)) },
    loading: computed(() =>
      scope.value === 'bom' ? bomLoading.value : all.loading.value || first.loading.value,
    ),
    async loadBasics() {
      await Promise.all([first.ensure(), categoryRows.ensure()])
    },
    async follow() {
      found.clear()
      scope.value = equipmentId() ? 'bom' : 'all'
      await Promise.all([loadBom(), all.ensure()])
    },
    async setScope(next: PartScope) {
      if (next === 'bom' && !equipmentId()) return
      found.clear()
      scope.value = next
      await (next === 'bom' ? loadBom() : all.ensure())
    },
    nameOf: (id: string) =>
      [...all.options.value, ...first.options.value, ...(bom.value ?? [])].find(
        (part) => part.spare_part_id === id || part.part_id === id,
      )?.name ?? '',
  }
  return proxyRefs(list)
}
