/** The equipment from which a reported fault's is chosen: pages of all, or what a search finds. */
import { computed } from 'vue'
import { share } from '@/composables/reading/known'
import { usePagedList } from '@/composables/reading/paged-list'
import { useSearch } from '@/composables/reading/search'
import * as store from '@/platform/storage/store'
import { holdsText } from '@/records/equipment-words'
import { equipmentTitle } from '@/records/localized-record'
import type { Equipment } from '@/types'
import { getEquipments } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import type { Page } from '@/utils/server/replies'
import { anyHolds, spellings } from '@/utils/text/match'

const order = { sort_by: 'equipment_id', order: 'asc' }

/** Results of which the server has more. */
const cutOnes = new WeakSet<readonly Equipment[]>()

/** By name, and by the numbers that stand on its plate. */
export async function searchEquipment(text: string): Promise<Equipment[]> {
  const ask = (words: object) => getEquipments({ ...words, page: 1, page_size: 100, ...order })
  const searches = spellings(text).flatMap((word) => [ask({ name: word }), ask({ keyword: word })])
  const answers = await Promise.allSettled(searches)
  const found = new Map<string, Equipment>()
  for (const answer of answers) {
    for (const row of answer.status === 'fulfilled' ? answer.value.rows : []) {
      // Servers match more loosely than people expect.
      if (row.equipment_id && holdsText(row, text)) found.set(row.equipment_id, row)
    }
  }
  const failure = answers.find((answer) => answer.status === 'rejected')
  if (!found.size && failure) throw failure.reason
  // Whoever types a number mostly means the one on the plate, and not part of a serial number.
  const isPlain = (row: Equipment) => anyHolds([row.equipment_id, equipmentTitle(row)], text)
  const rows = [...found.values()].sort((one, other) => Number(isPlain(other)) - Number(isPlain(one)))
  if (answers.some((answer) => answer.status === 'fulfilled' && answer.value.more)) cutOnes.add(rows)
  return rows
}

const log = (text: string) => (error: unknown) =>
  writeLog('error', 'components/quick-repair-drawer', `[QuickRepairDrawer] ${text}`, error)

async function readPage(page: number): Promise<Page<Equipment>> {
  const { rows, more } = await getEquipments({ page, page_size: 50, include_children: true, ...order })
  return { rows: rows.filter(({ equipment_id }) => equipment_id), more }
}

const name = 'equipment to report'
const sharedList = () =>
  share(name, () =>
    usePagedList<Equipment>({
      load: readPage,
      kept: () => name,
      id: (row) => row.equipment_id,
      failed(error) {
        log('加载设备列表失败:')(error)
        return translate('common.loadFailed')
      },
    }),
  )

const tenMinutes = 600_000
const halfDay = 43_200_000

/** Puts the first equipment on the phone: a fault can then be reported in a cellar. */
export const fetchEquipmentAhead = (): Promise<void> => sharedList().read(halfDay)

export function useEquipmentChoice() {
  const all = sharedList()
  const search = useSearch<Equipment>({ find: searchEquipment, failed: log('搜索设备失败:') })
  const searches = computed(() => Boolean(search.text.value.trim()))
  const busy = computed(() => search.searching.value || all.loading.value || all.loadingMore.value)
  const failed = computed(() => (searches.value ? search.failed.value : all.failed.value))
  const rows = computed(() => {
    if (!searches.value) return all.rows.value
    if (!search.failed.value && !search.searching.value) return search.rows.value
    // Without a network, and until the server answers, what was listed before can be found.
    const listed = new Map([...search.rows.value, ...all.rows.value].map((row) => [row.equipment_id, row]))
    return [...listed.values()].filter((row) => holdsText(row, search.text.value))
  })

  return {
    text: search.text,
    clearSearch: search.clear,
    busy,
    failed,
    rows,
    hasMore: computed(() => !searches.value && all.hasMore.value && !busy.value),
    /** What stands under the entries. */
    foot: computed(() => {
      const count = rows.value.length
      if (busy.value) return translate(searches.value ? 'repair.searching' : 'common.loading')
      if (!count) return ''
      if (failed.value) return translate('repair.notAllFound')
      if (searches.value) {
        return translate('repair.found', { count: cutOnes.has(rows.value) ? `${count}+` : count })
      }
      return translate(all.hasMore.value ? 'repair.loadMore' : 'repair.allLoaded', { count })
    }),
    async open() {
      // Somebody may just have added the first one, or this phone another.
      const sinceChange = Date.now() - (store.get('kalvio_equipment_refresh_version') ?? 0)
      await all.read(all.empty.value ? 0 : Math.min(tenMinutes, sinceChange))
    },
    async more() {
      if (!searches.value) await all.more()
    },
    /** Asks again, as the search key of the keyboard does. */
    async again() {
      await (searches.value ? search.now() : all.load())
    },
  }
}
