/** The equipment from which a reported fault's is chosen: pages of all, or what a search finds. */
import { computed } from 'vue'
import { usePagedList } from '@/composables/paged-list'
import { useSearch } from '@/composables/search'
import type { Equipment } from '@/types'
import { getEquipments } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { localizedEquipmentName, localizedEquipmentType } from '@/records/localized-record'
import { writeLog } from '@/utils/log'
import { firstText, readList } from '@/utils/replies'

const pageSize = 50
const order = { sort_by: 'equipment_id', order: 'asc' }

export const displayName = (equipment: Equipment): string =>
  localizedEquipmentName(equipment) || firstText(equipment, ['name', 'equipment_name', 'equipment_id'])

export const displayType = (equipment: Equipment): string =>
  localizedEquipmentType(equipment) || firstText(equipment, ['equipment_type_name', 'type', 'category_name'])

export function displayPlace({ location, location_name: name }: Equipment): string {
  const inner = typeof location === 'object' ? firstText(location, ['name']) : String(location ?? '')
  return name || inner
}

/** One entry an id: a later record takes the place of the earlier one, those without an id are left out. */
export function mergeById(old: readonly Equipment[], rows: readonly Equipment[]): Equipment[] {
  const merged = new Map<string, Equipment>()
  for (const row of [...old, ...rows]) if (row.equipment_id) merged.set(row.equipment_id, row)
  return [...merged.values()]
}

const holds = (wanted: string, ...texts: unknown[]) =>
  texts.some((text) =>
    String(text ?? '')
      .toLowerCase()
      .includes(wanted.toLowerCase()),
  )

/** By name; a text like "EQ-12" also among the first ids, which the search by name doesn't know. */
export async function searchEquipment(text: string): Promise<Equipment[]> {
  const ask = async (params: object) =>
    readList<Equipment>(await getEquipments({ ...params, page: 1, page_size: 100, ...order }))
  const named = (await ask({ name: text })).filter((row) =>
    holds(text, displayName(row), row.equipment_id, displayType(row)),
  )
  if (named.length >= 10 || !/^eq-?\d/i.test(text)) return named
  return mergeById(
    named,
    (await ask({ include_children: true })).filter((row) => holds(text, row.equipment_id)),
  )
}

const log = (text: string) => (error: unknown) =>
  writeLog('error', 'components/quick-repair-drawer', `[QuickRepairDrawer] ${text}`, error)

export function useEquipmentChoice() {
  const all = usePagedList<Equipment>({
    async load(page) {
      const reply = await getEquipments({ page, page_size: pageSize, include_children: true, ...order })
      const rows = readList<Equipment>(reply)
      return { rows, more: rows.length >= pageSize }
    },
    id: (row) => row.equipment_id,
    failed(error) {
      log('加载设备列表失败:')(error)
      return translate('common.loadFailed')
    },
  })
  const search = useSearch<Equipment>({
    find: searchEquipment,
    keep: (row, text) => holds(text, displayName(row), row.equipment_id, displayType(row), displayPlace(row)),
    failed: log('搜索设备失败:'),
  })
  const searches = computed(() => Boolean(search.text.value.trim()))

  return {
    text: search.text,
    searchNow: search.now,
    clearSearch: search.clear,
    busy: computed(() => search.searching.value || all.loading.value || all.loadingMore.value),
    failed: computed(() => !searches.value && all.failed.value),
    rows: computed(() => (searches.value ? search.rows.value : all.rows.value)),
    /** What stands under the entries; `more` when a tap on it loads the next page. */
    foot: computed(() => {
      const found = search.rows.value.length
      const loaded = all.rows.value.length
      if (searches.value) {
        if (search.searching.value) return { text: '搜索中...', more: false }
        return { text: found ? `搜索到 ${found} 个设备` : '', more: false }
      }
      if (all.loading.value || all.loadingMore.value)
        return { text: translate('common.loading'), more: false }
      if (all.hasMore.value) return { text: `📥 加载更多 (${loaded})`, more: true }
      return { text: loaded ? `已加载全部 ${loaded} 个设备` : '', more: false }
    }),
    async open() {
      if (!all.rows.value.length) await all.load()
    },
    async more() {
      if (!searches.value) await all.more()
    },
  }
}
