/** What the orders of a group cost: all lines together, or those of one order, which can be changed. */
import { computed, ref, shallowRef } from 'vue'
import {
  costBody,
  costEntryOf,
  costProblem,
  emptyCost,
  isSameCost,
  lineId,
  useCostOptions,
  type CostLine,
} from '@/components/cost-form/cost'
import { useBusy } from '@/composables/busy'
import { confirm } from '@/composables/confirm'
import { useLoad } from '@/composables/load'
import { useSureWrite } from '@/composables/sure-write'
import { toast } from '@/platform/toast'
import { childrenOf } from '@/records/orders'
import type { HierarchyGroup, WorkOrder } from '@/types'
import { path } from '@/utils/address'
import { addWorkOrderCostItem, apiRequest, getWorkOrderCostItems } from '@/utils/api'
import { failureText } from '@/utils/failure'
import { lineAmount } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { readList } from '@/utils/replies'

const t = (key: string) => translate(`workorderDetail.costSection.${key}`)

const readLines = async (id: string): Promise<CostLine[]> =>
  readList<CostLine>(await getWorkOrderCostItems(id))

const sourceName = (order: WorkOrder) => order.equipment_name || order.title || order.work_order_id

interface Shown {
  lines: CostLine[]
  /** Orders whose lines could not be read: the sum is without them. */
  missing: number
}

/** The newest first; lines without a date come last. */
const byDate = (one: CostLine, other: CostLine) => (other.cost_date || '').localeCompare(one.cost_date || '')

async function readAll(orders: readonly WorkOrder[]): Promise<Shown> {
  const answers = await Promise.allSettled(orders.map((order) => readLines(order.work_order_id)))
  const failures = answers.filter((answer) => answer.status === 'rejected')
  if (failures.length && failures.length === orders.length) throw failures[0]!.reason
  const lines = answers.flatMap((answer, index) =>
    answer.status === 'rejected'
      ? []
      : answer.value.map((line) => ({ ...line, _source_wo_name: sourceName(orders[index]!) })),
  )
  return { lines: lines.toSorted(byDate), missing: failures.length }
}

export function useGroupCosts() {
  const group = shallowRef<HierarchyGroup | null>(null)
  const target = shallowRef<WorkOrder | null>(null)
  const entry = ref(emptyCost())
  const editing = ref('')
  const working = useBusy()
  const write = useSureWrite<unknown>()
  const options = useCostOptions()
  const orders = computed(() => (group.value ? childrenOf(group.value) : []))

  const costs = useLoad<Shown>(
    async () => {
      const id = target.value?.work_order_id
      return id ? { lines: await readLines(id), missing: 0 } : readAll(orders.value)
    },
    {
      about: () => `${group.value?.hierarchy_group_id} ${target.value?.work_order_id}`,
      failed: (error) => writeLog('warn', 'pages/workorders', '[GroupCost] 加载费用明细失败', error),
    },
  )
  const lines = computed(() => costs.value.value?.lines ?? [])

  function reset(): void {
    entry.value = emptyCost()
    editing.value = ''
  }
  function pick(order: WorkOrder | null): void {
    if (working.busy.value) return
    target.value = order
    reset()
    void costs.load()
  }

  async function send(id: string): Promise<void> {
    const body = costBody(entry.value)
    const item = editing.value
    const known = new Set(lines.value.map(lineId))
    const isThere = (line: CostLine) =>
      isSameCost(line, body) && (item ? lineId(line) === item : !known.has(lineId(line)))
    await write(
      JSON.stringify([id, item, body]),
      () =>
        item
          ? apiRequest(path`/api/v1/cost/work-orders/${id}/items/${item}`, { method: 'PUT', data: body })
          : addWorkOrderCostItem(id, body),
      async () => (await readLines(id)).find(isThere),
    )
  }

  return {
    group,
    orders,
    target,
    entry,
    editing,
    options,
    lines,
    costs,
    busy: working.busy,
    total: computed(() => lines.value.reduce((sum, line) => sum + lineAmount(line), 0)),
    isComplete: computed(() => !costProblem(entry.value)),
    isStarted: computed(
      () => Boolean(target.value) && JSON.stringify(entry.value) !== JSON.stringify(emptyCost()),
    ),

    show(shown: HierarchyGroup): void {
      group.value = shown
      pick(null)
    },
    close(): void {
      if (!working.busy.value) group.value = null
    },
    pick,
    edit(line: CostLine): void {
      entry.value = costEntryOf(line)
      editing.value = lineId(line)
    },
    async submit(): Promise<void> {
      const id = target.value?.work_order_id
      const problem = id ? costProblem(entry.value) : 'workorderDetail.costSection.selectWO'
      if (problem) return toast(translate(problem))
      const isEdit = Boolean(editing.value)
      await working.run(async () => {
        try {
          await send(id!)
        } catch (error) {
          toast(failureText(error, { server: true, fallback: t(isEdit ? 'editFailed' : 'addFailed') })!)
          return
        }
        toast(t(isEdit ? 'editSuccess' : 'addSuccess'), { icon: 'success' })
        reset()
        await costs.renew()
      })
    },
    async remove(line: CostLine): Promise<void> {
      const id = target.value?.work_order_id
      if (!id || (await confirm({ title: t('deleteConfirm'), danger: true })) === false) return
      await working.run(async () => {
        const item = lineId(line)
        try {
          await write(
            `delete ${id} ${item}`,
            () => apiRequest(path`/api/v1/cost/work-orders/${id}/items/${item}`, { method: 'DELETE' }),
            async () => ((await readLines(id)).some((each) => lineId(each) === item) ? undefined : true),
          )
        } catch (error) {
          toast(failureText(error, { server: true, fallback: t('deleteFailed') })!)
          return
        }
        toast(t('deleteSuccess'), { icon: 'success' })
        if (editing.value === item) reset()
        await costs.renew()
      })
    },
  }
}
export type GroupCosts = ReturnType<typeof useGroupCosts>
