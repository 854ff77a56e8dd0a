/** The form of an equipment, new or known, with what it offers to choose from. */
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import type { Page } from '@/platform/screens/pages'
import { system } from '@/platform/device/system'
import { requirePermission } from '@/utils/permissions'
import { firstText } from '@/utils/server/replies'
import { findStructureTemplateId } from '@/utils/text/options'
import { useLists, useTypeLists } from './lists'
import { isComponent } from './record'
import { useWriting } from './writing'

interface FormOptions {
  /** Without one it is a new equipment. */
  id?: string
  returnTo?: string
}

export function useEquipmentForm(page: Page, { id = '', returnTo }: FormOptions) {
  const writing = useWriting(page, id, returnTo)
  const { form, isNew, record, definitions } = writing
  const lists = useLists()
  const { types, models } = useTypeLists(() => firstText(record.value.value, ['type']))
  const state = ref<'loading' | 'failed' | 'ready'>('loading')
  const failure = shallowRef<unknown>()

  async function load(): Promise<void> {
    state.value = 'loading'
    // Always read afresh: an update empties what a field holds that nobody here has heard of.
    const definitionsRead = definitions.read()
    const [hasLists, found] = await Promise.all([
      lists.ensure(),
      isNew ? undefined : record.load(),
      isNew && definitions.value.value !== undefined ? null : definitionsRead,
    ])
    failure.value = record.error.value
    const hasCategory = isComponent(found) || found?.category_id || !lists.categories.refused.value
    state.value = hasLists && hasCategory && (isNew || found) ? 'ready' : 'failed'
    if (state.value === 'failed') return
    if (found?.type) void Promise.all([types.ensure(), models.ensure()])
    await writing.open(found)
  }

  onScopeDispose(
    system.onNetwork((online) => {
      if (online && state.value === 'failed') void load()
    }),
  )

  return {
    ...writing,
    record: computed(() => record.value.value),
    lists,
    types,
    models,
    state,
    failure,
    load,
    chooseCategory(category: string) {
      form.value.category_id = category
      form.value.structure_template_id = findStructureTemplateId(category, lists.categories.options.value)
    },
    /** The button stays busy until the screen has left: nobody creates it twice. */
    async submit(): Promise<unknown> {
      const [right, text] = writing.id.value
        ? ['equipment:update', 'equipment.noUpdatePermission']
        : ['equipment:create', 'equipment.noCreatePermission']
      return requirePermission(right!, text!) && writing.save()
    },
  }
}

export type EquipmentFormState = ReturnType<typeof useEquipmentForm>
