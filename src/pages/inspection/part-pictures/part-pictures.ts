/** Pictures of the equipment's model: they show which part an item means. */
import { computed, ref } from 'vue'
import { useLoad } from '@/composables/reading/load'
import { path } from '@/utils/server/address'
import { MobileAuth } from '@/utils/mobile-auth'
import { firstText, readList } from '@/utils/server/replies'
import { resolveFileUrl } from '@/utils/session/server-address'
import { textIn } from '../checklist/localized'
import type { InspectionCore } from '../screen'

interface PartPicture {
  id?: string
  file_type?: string
  category?: { id?: string; name?: string; name_i18n?: Record<string, string> } | null
}

export const everyCategory = '__all__'

export function usePartPictures({ order, addPart }: InspectionCore) {
  const modelId = () => String(order.value?.equipment_model_id ?? '')
  const pictures = useLoad(
    async () => {
      if (!modelId()) return []
      const reply = await MobileAuth.get(path`/api/v1/mobile/equipment-models/${modelId()}/category-pictures`)
      return readList<PartPicture>(reply, ['items']).filter(
        ({ file_type: type }) => !type || type === 'image',
      )
    },
    // Those of a model are on the phone from its first inspection on: the next checklist shows with them.
    { about: modelId, kept: () => modelId() && `part pictures ${modelId()}` },
  )
  addPart('partPictures', {
    read: () => pictures.value.value,
    show(kept) {
      if (kept) pictures.set(kept as PartPicture[])
      // The next crane of a group may be of another model.
      else pictures.clear()
    },
    // Those of a model don't change during an inspection.
    load: () => (pictures.value.value && !pictures.failed.value ? undefined : pictures.renew()),
  })

  const category = ref(everyCategory)
  const all = computed(() =>
    (pictures.value.value ?? []).map((picture) => ({
      url: resolveFileUrl(firstText(picture, ['file_url', 'url', 'filePath'])),
      category: picture.category?.id ?? '',
      name: textIn(picture.category?.name_i18n, picture.category?.name),
    })),
  )
  const categories = computed(() => [
    ...new Map(all.value.filter((one) => one.category).map((one) => [one.category, one.name])),
  ])
  /** That of another model may lack the chosen category. */
  const chosen = computed(() =>
    categories.value.some(([id]) => id === category.value) ? category.value : everyCategory,
  )
  return {
    all,
    /** There may be some: nobody has told yet. */
    awaited: computed(() => modelId() !== '' && pictures.value.value === undefined),
    categories,
    category,
    chosen,
    shown: computed(() =>
      all.value.filter((one) => chosen.value === everyCategory || one.category === chosen.value),
    ),
  }
}
export type PartPictures = ReturnType<typeof usePartPictures>
