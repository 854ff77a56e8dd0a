/** The equipment as a list, page by page. */
import { computed, shallowRef, watch } from 'vue'
import { usePagedList } from '@/composables/reading/paged-list'
import { useBus } from '@/platform/bus'
import type { Equipment } from '@/types'
import { getEquipments } from '@/utils/api'
import { writeLog } from '@/utils/log'
import { spellings } from '@/utils/text/match'
import { filterParams, type EquipmentFilters } from './filters'
import { united } from './view'

const pageSize = 50

const idOf = (row: Equipment) => String(row.equipment_id || row.id)

export function useEquipmentList(filters: EquipmentFilters) {
  const about = () => `${filters.locationId} ${filters.includeComponents}`
  const list = usePagedList<Equipment>({
    id: idOf,
    // The device can't tell which rows lie at a place; by the other filters it can sort them out itself.
    about,
    narrowed: () => JSON.stringify([filters.keyword.trim(), filters.status, filters.customerId]),
    // Not for each word that somebody types: without a network, the rows that are there are searched.
    kept: () => (filters.keyword.trim() ? '' : `equipment ${JSON.stringify(filterParams(filters))}`),
    async load(page) {
      const word = filters.keyword.trim()
      const query = {
        page,
        page_size: pageSize,
        include_children: true,
        ...filterParams(filters),
        sort_by: 'equipment_id',
        order: 'asc',
      }
      // The server's `name` knows only names, and people search for the number on the plate as well.
      const searches = word ? spellings(word).flatMap((one) => [{ name: one }, { keyword: one }]) : [{}]
      const pages = await Promise.all(searches.map((words) => getEquipments({ ...query, ...words })))
      return {
        rows: [...new Map(pages.flatMap(({ rows }) => rows).map((row) => [idOf(row), row])).values()],
        more: pages.some(({ more }) => more),
      }
    },
    failed: (error) => writeLog('error', 'pages/equipment', '[Equipment] 加载失败:', error),
  })

  /** The rows from before a search. */
  const listed = shallowRef<Equipment[]>([])
  watch(
    [list.rows, about],
    ([rows, place], [, before]) => {
      if (place !== before) listed.value = []
      if (!filters.keyword.trim() && !list.outdated.value) listed.value = rows
    },
    { flush: 'sync' },
  )
  useBus('tenant-changed', () => (listed.value = []))

  return {
    ...list,
    /** All that may fit: until the server has answered a search, also what was there before. */
    known: computed(() => (list.outdated.value ? united(listed.value, list.rows.value) : list.rows.value)),
    update(change: (rows: Equipment[]) => Equipment[]) {
      list.update(change)
      listed.value = change(listed.value)
    },
  }
}
