/** The two lists of the task center: single orders, and groups of orders. */
import { computed } from 'vue'
import { usePagedList } from '@/composables/reading/paged-list'
import type { HierarchyGroup, WorkOrder } from '@/types'
import { getHierarchyGroups, getWorkOrders } from '@/utils/api'
import { readTime } from '@/utils/text/format'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import type { Page } from '@/utils/server/replies'
import { searchPage } from '@/utils/server/search-page'
import { filterParams, type TaskFilters } from './filters'
import { markQueuedRatings } from './queued-ratings'

const groupPageSize = 10

/**
 * Makes the error handler of a list: it logs the raw error under `tag` and returns the text to
 * show. The text is translated when the failure happens, so it follows the language of that
 * moment.
 */
const failed = (tag: string, key: string) => (error: unknown) => {
  writeLog('error', 'pages/workorders', tag, error)
  return translate(key)
}

const idOf = (order: WorkOrder) => order.work_order_id

const orderPageSize = 60
const isInGroup = (order: WorkOrder) => Boolean(order.hierarchy_group_id)

export function useOrderList(filters: TaskFilters) {
  // `search` and `include_hierarchy_children` stand after the spread, so the spelling being asked
  // for and the caller's choice win over what `filterParams` may bring along.
  const ask = (page: number, include_hierarchy_children: TaskFilters['children']) =>
    searchPage(filters.search, idOf, (search) =>
      getWorkOrders({
        page,
        page_size: orderPageSize,
        ...filterParams(filters),
        search,
        include_hierarchy_children,
      }),
    )
  /** A search that finds nothing else looks through the orders of groups, too: the first page decides. */
  const findsGrouped = (rows: readonly WorkOrder[]) =>
    filters.children === 'false' &&
    filters.search.trim() !== '' &&
    rows.slice(0, orderPageSize).every(isInGroup)

  const list = usePagedList<WorkOrder>({
    id: idOf,
    about: () => JSON.stringify(filters),
    // The leading word keeps these entries apart from those of the group list, which start with
    // `groups`.
    kept: () => `orders ${JSON.stringify(filters)}`,
    async load(page): Promise<Page<WorkOrder>> {
      // Later pages must ask with the setting that page 1 ended up with, or their numbers would
      // count through a different result. The decision isn't stored: it is read again from the
      // first 60 loaded rows.
      if (page > 1) return ask(page, findsGrouped(list.rows.value) ? 'true' : filters.children)
      const found = await ask(page, filters.children)
      // `every` holds for an empty array, so a first page without rows leads to the second
      // request, just as one with nothing but grouped orders does. If that finds nothing either,
      // its empty page is the answer.
      return findsGrouped(found.rows) ? ask(page, 'true') : found
    },
    failed: failed('[Workorders]', 'common.loadFailed'),
  })
  // An order whose time can't be read counts as 0 and sinks below the dated ones. The sort is
  // stable, so orders with equal times stay as the server sent them.
  const madeAt = (order: WorkOrder) => readTime(order.created_at)?.getTime() ?? 0
  return {
    list,
    /** Newest first. Orders of a group are hidden unless they are asked for, also when the server sent them. */
    shown: computed(() => {
      // Needs the same test as `load`: otherwise the grouped orders that the second request
      // brought would be filtered out again.
      const showsAll = filters.children === 'true' || findsGrouped(list.rows.value)
      return list.rows.value
        .filter((order) => showsAll || !isInGroup(order))
        .toSorted((one, other) => madeAt(other) - madeAt(one))
    }),
  }
}

const groupId = (group: HierarchyGroup) => group.hierarchy_group_id

export function useGroupList(filters: TaskFilters) {
  const list = usePagedList<HierarchyGroup>({
    id: groupId,
    about: () => JSON.stringify(filterParams(filters)),
    kept: () => `groups ${JSON.stringify(filterParams(filters))}`,
    load: (page) =>
      searchPage(filters.search, groupId, async (search) => {
        const asked = { page, page_size: groupPageSize, ...filterParams(filters), search }
        const reply = await getHierarchyGroups(asked)
        // A missing reply becomes an empty last page: no rows, a total of 0, and one page in all.
        // With `total_pages` of 3, page 2 still has more and page 3 has not.
        return {
          rows: (reply?.groups ?? []).map((group) => ({ ...group, isGroup: true })),
          total: Number(reply?.total_groups) || 0,
          more: page < (Number(reply?.total_pages) || 1),
        }
      }),
    prepare: markQueuedRatings,
    failed: failed('[Hierarchy]', 'tasks.loadHierarchyFailed'),
  })
  return { list }
}
