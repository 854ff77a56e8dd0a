/** The work that waits for the signed-in user: what the workbench names, else what the list of orders holds. */
import { computed } from 'vue'
import { usePagedList } from '@/composables/reading/paged-list'
import type { WorkOrder } from '@/types'
import { getWorkbenchOverview, getWorkOrders } from '@/utils/api'
import { getStoredUserId } from '@/utils/session/current-user'
import { foldGroups, type FoldedOrder } from '@/records/fold-groups'
import { localizedEquipmentName } from '@/records/localized-record'
import { equipmentTypeOf } from '@/records/orders'
import { writeLog } from '@/utils/log'
import { homeStatus } from '@/vocabulary/order-status'

const shownItems = 5

async function fromOverview(): Promise<WorkOrder[]> {
  try {
    const items = (await getWorkbenchOverview())?.pending_work_orders?.items
    return Array.isArray(items) ? items : []
  } catch (error) {
    writeLog('warn', 'pages/index', '[Home] 工作台概览加载失败，使用工单列表兜底:', error)
    return []
  }
}

/** The first two pages of orders, as far as they are open and the user's. */
async function fromList(): Promise<WorkOrder[]> {
  const ask = (page: number) => getWorkOrders({ page, page_size: 30, include_hierarchy_children: 'true' })
  const { rows, more } = await ask(1)
  if (more) rows.push(...(await ask(2)).rows)
  const user = (getStoredUserId() ?? '').trim()
  return [...new Map(rows.map((order) => [order.work_order_id, order])).values()].filter(
    (order) =>
      ['pending', 'in-progress'].includes(homeStatus.read(order.status)) &&
      (!user || String(order.assigned_to ?? '') === user),
  )
}

export async function loadPendingWork(): Promise<FoldedOrder[]> {
  const named = await fromOverview()
  return foldGroups(named.length ? named : await fromList(), { status: homeStatus.read })
}

export function usePendingWork() {
  const list = usePagedList<FoldedOrder>({
    load: async () => ({ rows: await loadPendingWork(), more: false }),
    kept: () => 'home',
    id: (item) => (item.isGroup ? item.hierarchy_group_id : item.work_order_id),
    failed: (error) => writeLog('error', 'pages/index', '[Home] 加载待办任务失败:', error),
  })
  return { ...list, shown: computed(() => list.rows.value.slice(0, shownItems)) }
}

/** A description without the note of the plan that made the order, on one line. */
export function cleanDescription(text: unknown): string {
  return String(text ?? '')
    .replace(/\r\n?/g, '\n')
    .replace(/由点检计划.*?自动生成/g, '')
    .replace(/\s+/g, ' ')
    .trim()
}

/** What a card says of an order beside its title: nothing twice. */
export function orderLines(order: WorkOrder): Record<'equipment' | 'type' | 'model' | 'description', string> {
  const name = localizedEquipmentName(order)
  const title = String(order.title ?? '').trim()
  const model = String(order.equipment_model_name ?? '')
  const type = order.equipment_type_name ? equipmentTypeOf(order) : ''
  const showsName = Boolean(name && title && title !== name)
  const said = [title, String(order.work_order_id ?? '').trim(), name, model.trim()]
  const description = cleanDescription(order.description)
  return {
    equipment: showsName ? name : '',
    // "Bridge crane 1" tells that it is a bridge crane.
    type: name.includes(type) ? '' : type,
    model: showsName && model === name ? '' : model,
    description: said.includes(description) ? '' : description,
  }
}
