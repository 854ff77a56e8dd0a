/** The spare parts that a form offers: of the equipment's model or all, of a category, or found by the server. */
import { computed, proxyRefs, ref, shallowRef } from 'vue'
import { useSearch, type Search } from '@/composables/reading/search'
import {
  findParts,
  joined,
  partsOfModel,
  sinceBooking,
  useAllParts,
  useStockList,
} from '@/composables/materials/spare-parts'
import type { SparePartOption } from '@/types'
import { writeLog } from '@/utils/log'
import { spellings } from '@/utils/text/match'
import { buildOptions, flattenTree, withDescendants } from '@/utils/text/options'
import { within } from '@/utils/within'
import { filterParts, partCode, readParts, type PartFields } from './parts'

/** 'bom': what the model of the equipment is built of. */
export type PartScope = 'bom' | 'all'

interface PartChoice {
  value: string
  label: string
  hint: string
  part: SparePartOption
}

interface PartListOptions {
  /** '' when the order has no equipment: then there is no model to look into. */
  equipmentId(): string
  category(): string
  fields?: PartFields
  /** Not even the first parts could be read. */
  failed?(): void
}

export interface PartList {
  readonly scope: PartScope
  readonly hasBom: boolean
  /** The model lists no parts. */
  readonly bomIsEmpty: boolean
  /** Nobody could ask for the model's parts: all are offered in their place. */
  readonly bomIsUnknown: boolean
  readonly categories: readonly { value: string; label: string }[]
  /** The chosen category with all below it; null for every category. */
  readonly wantedCategories: ReadonlySet<string> | null
  /** What the scope offers, whatever the category. */
  readonly offered: readonly SparePartOption[]
  readonly known: readonly SparePartOption[]
  readonly choices: readonly PartChoice[]
  readonly search: Search<PartChoice>
  /** The server couldn't search: what was found is among the parts that this phone knows. */
  readonly searchedHere: boolean
  readonly loading: boolean
  /** No part is known, for nobody could ask. */
  readonly failed: boolean
  /** Categories and the first parts, which also name the records. */
  loadBasics(): Promise<void>
  /** For another order or equipment: its model's parts when it has some. */
  follow(): Promise<void>
  setScope(scope: PartScope): Promise<void>
  /** Asks again for what is missing. */
  complete(): void
  /** Resolves when the offered parts are there, or nobody could tell them in time. */
  settled(): Promise<void>
  /** The name of a part by its id, '' when it isn't known. */
  nameOf(id: string): string
}

const categoryId = ['category_id', 'id']
const categoryName = ['name', 'category_name', 'label', 'category_code']
/** Without an answer by then, the parts on this phone are searched. */
const searchPatience = 3000

const toChoice = (part: SparePartOption): PartChoice => ({
  value: part.spare_part_id,
  label: part.name,
  hint: partCode(part),
  part,
})

export function usePartList({ equipmentId, category, fields, failed }: PartListOptions): PartList {
  const first = useStockList('spare parts')
  const all = useAllParts()
  const categoryRows = useStockList('spare part categories')

  const scope = ref<PartScope>('all')
  const bom = computed(() => (equipmentId() ? partsOfModel(equipmentId()) : undefined))
  const bomRows = computed(() => bom.value?.value.value)
  /** Nobody waits for a silent server: until it answers, all parts are offered. */
  const late = shallowRef<unknown>()
  const bomIsUnknown = computed(
    () =>
      scope.value === 'bom' &&
      !bomRows.value &&
      (bom.value?.failed.value === true || late.value === bom.value),
  )
  async function readBom(maxAge?: number): Promise<void> {
    const asked = bom.value
    if (!asked) return
    await within(searchPatience, asked.read(maxAge)).catch(() => (late.value = asked))
  }

  const allParts = computed(() => readParts(all.options.value, fields))
  const firstParts = computed(() => readParts(first.options.value, fields))
  const bomParts = computed(() => readParts(bomRows.value ?? [], fields))
  const known = computed(() => (allParts.value.length > 0 ? allParts.value : firstParts.value))
  const isOfModel = computed(() => scope.value === 'bom' && !bomIsUnknown.value)
  const offered = computed(() => (isOfModel.value ? bomParts.value : known.value))

  const tree = computed(() =>
    flattenTree(categoryRows.options.value, { id: categoryId, name: categoryName, parentId: ['parent_id'] }),
  )
  const wantedCategories = computed(() => (category() ? withDescendants(tree.value, category()) : null))
  const choose = (parts: readonly SparePartOption[], text?: string) =>
    filterParts(parts, { text, categories: wantedCategories.value }).map(toChoice)
  const choices = computed(() => choose(offered.value))

  const searchedHere = ref(false)
  const found = useSearch<SparePartOption>({
    async find(keyword) {
      const model = scope.value === 'bom' && equipmentId()
      const search = (word: string) =>
        findParts({ keyword: word, limit: 50, ...(model && { bom_equipment_id: model }) })
      try {
        const pages = await within(searchPatience, Promise.all(spellings(keyword).map(search)))
        const rows = pages.reduce((one, other) => joined(one, other))
        searchedHere.value = false
        return readParts(rows, fields)
      } catch (error) {
        writeLog('warn', 'components/material-form', '[Materials] search failed:', error)
        searchedHere.value = true
        return []
      }
    },
  })

  const list = {
    scope,
    hasBom: computed(() => equipmentId() !== ''),
    bomIsEmpty: computed(() => scope.value === 'bom' && bomRows.value?.length === 0),
    bomIsUnknown,
    categories: computed(() => buildOptions(categoryRows.options.value, categoryId, categoryName)),
    wantedCategories,
    offered,
    known,
    choices,
    search: {
      ...found,
      // The server names the first ones only, matches more loosely than people expect, and knows nothing of the category.
      rows: computed(() =>
        found.searching.value ? [] : choose(joined(found.rows.value, offered.value), found.text.value),
      ),
    },
    searchedHere,
    loading: computed(() =>
      isOfModel.value
        ? !bomRows.value && bom.value?.loading.value === true
        : choices.value.length === 0 && (all.loading.value || first.loading.value),
    ),
    failed: computed(
      () =>
        !isOfModel.value &&
        choices.value.length === 0 &&
        (all.failed.value || (known.value.length === 0 && first.failed.value)),
    ),
    async loadBasics() {
      await Promise.all([first.ensure(), categoryRows.ensure()])
      if (first.failed.value && (await all.ensure()).length === 0) failed?.()
    },
    async follow() {
      found.clear()
      scope.value = equipmentId() ? 'bom' : 'all'
      await Promise.all([readBom(), all.ensure()])
    },
    async setScope(next: PartScope) {
      if (next === 'bom' && !equipmentId()) return
      found.clear()
      scope.value = next
      await (next === 'bom' ? readBom() : all.ensure())
    },
    complete() {
      void categoryRows.ensure()
      void all.ensure()
      if (scope.value === 'bom') void readBom(sinceBooking())
    },
    async settled() {
      const isMissing = scope.value === 'bom' ? !bomRows.value : known.value.length === 0
      const asking = isMissing && (scope.value === 'bom' ? bom.value?.read() : all.ensure())
      await within(searchPatience, Promise.resolve(asking)).catch(() => {})
    },
    nameOf: (id: string) =>
      [...allParts.value, ...firstParts.value, ...bomParts.value].find(
        (part) => part.spare_part_id === id || part.part_id === id,
      )?.name ?? '',
  }
  return proxyRefs(list)
}
