/** What the form offers to choose from. */
import { computed } from 'vue'
import { useCustomers } from '@/composables/reading/customers'
import { useOptions, type Options } from '@/composables/reading/options'
import { pickLocalizedText } from '@/records/localized-record'
import {
  getDepartmentOptions,
  getEquipmentCategoryOptions,
  getEquipmentModelOptions,
  getEquipmentTypes,
  getLocationOptions,
  getManufacturerOptions,
} from '@/utils/api'
import { buildOptions, categoryFields, flattenTree, type TreeOption } from '@/utils/text/options'
import { firstText, type Row } from '@/utils/server/replies'

/** A list by its names in the user's language, where it has any, with places and departments below their parents. */
const useChoices = (
  shared: string,
  ask: () => Promise<Row[]>,
  id: readonly string[],
  name: readonly string[],
) => {
  const list = useOptions(
    async () => flattenTree(await ask(), { id, name, parentId: ['parent_id', 'parentId'] }),
    { shared },
  )
  return inOwnWords(list)
}

const inOwnLanguage = <T extends { label: string; raw: unknown }>(option: T): T => ({
  ...option,
  label: pickLocalizedText((option.raw as { name_i18n?: unknown } | null)?.name_i18n, option.label),
})

const inOwnWords = (list: Options<TreeOption>) => ({
  ...list,
  options: computed(() => list.options.value.map(inOwnLanguage)),
})

export function useLists() {
  const tree = useOptions(async () => flattenTree(await getEquipmentCategoryOptions(), categoryFields), {
    shared: 'equipment categories',
  })
  const lists = {
    categories: inOwnWords(tree),
    customers: inOwnWords(useCustomers()),
    locations: useChoices(
      'places to choose',
      getLocationOptions,
      ['value', 'location_id', 'id'],
      ['label', 'name', 'location_name'],
    ),
    departments: useChoices(
      'departments to choose',
      getDepartmentOptions,
      ['value', 'department_id', 'id'],
      ['label', 'name', 'department_name'],
    ),
    // The name itself is stored: in one language for everybody.
    manufacturers: useOptions(
      async () =>
        buildOptions(await getManufacturerOptions(), ['value', 'id', 'name'], ['label', 'name', 'value']),
      { shared: 'manufacturers' },
    ),
  }
  return {
    ...lists,
    /** Whether all of them are known, but for those that the user may not see. */
    async ensure(): Promise<boolean> {
      const all: Pick<Options<unknown>, 'ensure' | 'failed' | 'refused'>[] = Object.values(lists)
      await Promise.all(all.map((list) => list.ensure()))
      return !all.some((list) => list.failed.value && !list.refused.value)
    },
  }
}

/** Of equipment that has a type already: nobody chooses one here. */
export function useTypeLists(type: () => string) {
  const types = useChoices(
    'equipment types',
    () => getEquipmentTypes<Row>({ is_active: true, exclude_category: 'tool' }),
    ['type_id', 'value', 'id'],
    ['name', 'label'],
  )
  const models = useOptions(async () =>
    buildOptions(
      await getEquipmentModelOptions(type()),
      ['value', 'model_id', 'id', 'name'],
      ['label', 'name'],
    ).map(inOwnLanguage),
  )
  return { types, models }
}

/** What the structure template of a category is called, '' when neither it nor one above it has a template. */
export function templateName(id: string, categories: readonly TreeOption[]): string {
  const binding = categories.find(({ raw }) => firstText(raw, ['structure_template_id']) === id)
  return id && binding ? firstText(binding.raw, ['structure_template_name', 'template_name']) || id : ''
}
