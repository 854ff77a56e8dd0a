/** What the orders of a group cost: all lines together, or those of one order, which can be changed. */
import { computed, shallowRef } from 'vue'
import { costProblem, lineId, useCostOptions, withLine, type CostLine } from '@/components/cost-form/cost'
import { useCostEntry } from '@/components/cost-form/entry'
import { useBusy } from '@/composables/screen/busy'
import { confirm } from '@/composables/asking/confirm'
import { askToDiscard } from '@/composables/asking/unsaved'
import { useLoad } from '@/composables/reading/load'
import { failureWords } from '@/composables/writing/failure-words'
import { useSureWrite } from '@/composables/writing/sure-write'
import { toast } from '@/platform/messages/toast'
import { childrenOf } from '@/records/orders'
import type { HierarchyGroup, WorkOrder } from '@/types'
import { path } from '@/utils/server/address'
import { apiRequest, getWorkOrderCostItems } from '@/utils/api'
import { isRefusal, orGone, statusOf } from '@/utils/server/failure'
import { lineAmount } from '@/utils/text/format'
import { localizedEquipmentName } from '@/records/localized-record'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { costType } from '@/vocabulary/order-forms'

const t = (key: string) => translate(`workorderDetail.costSection.${key}`)

const sourceName = (order: WorkOrder) => localizedEquipmentName(order) || order.title || order.work_order_id

interface Shown {
  lines: CostLine[]
  /** Orders whose lines could not be read: the sum is without them. */
  missing: number
}

/** The newest first; lines without a date come last. */
const byDate = (one: CostLine, other: CostLine) => (other.cost_date || '').localeCompare(one.cost_date || '')

export function useGroupCosts() {
  const group = shallowRef<HierarchyGroup | null>(null)
  const target = shallowRef<WorkOrder | null>(null)
  const form = useCostEntry()
  const { entry, editing } = form
  const working = useBusy()
  const removal = useSureWrite<unknown>()
  const options = useCostOptions()
  const say = failureWords()
  const orders = computed(() => (group.value ? childrenOf(group.value) : []))

  /** What was read since the panel opened, by order: it shows at once when the order is chosen. */
  const known = new Map<string, CostLine[]>()
  async function readLines({ work_order_id: id }: WorkOrder): Promise<CostLine[]> {
    const found = await getWorkOrderCostItems(id)
    known.set(id, found)
    return found
  }
  async function readAll(): Promise<Shown> {
    const answers = await Promise.allSettled(orders.value.map(readLines))
    const failures = answers.filter((answer) => answer.status === 'rejected')
    const lines = orders.value.flatMap((order) =>
      (known.get(order.work_order_id) ?? []).map((line) => ({ ...line, _source_wo_name: sourceName(order) })),
    )
    if (failures.length && !lines.length) throw failures[0]!.reason
    return { lines: lines.toSorted(byDate), missing: failures.length }
  }

  const costs = useLoad<Shown>(
    async () => {
      const order = target.value
      if (!order) return readAll()
      return { lines: known.get(order.work_order_id) ?? (await readLines(order)), missing: 0 }
    },
    {
      about: () => `${group.value?.hierarchy_group_id} ${target.value?.work_order_id}`,
      failed: (error) => writeLog('warn', 'pages/workorders', '[GroupCost] 加载费用明细失败', error),
    },
  )
  const lines = computed(() => costs.value.value?.lines ?? [])

  function pick(order: WorkOrder | null): void {
    if (working.busy.value) return
    if (target.value) void form.drop()
    target.value = order
    if (order) form.open(order.work_order_id)
    else form.reset()
    void costs.load()
  }

  /** Something else is chosen: what is half filled in asks first. */
  async function instead(next: () => void): Promise<void> {
    if (!form.isStarted.value || (await askToDiscard())) next()
  }

  async function renew(id: string): Promise<void> {
    known.delete(id)
    // Nothing when another order has been chosen meanwhile.
    const read = await costs.renew()
    if (read) form.follow(read.lines)
  }
  function tellFailure(error: unknown, id: string, fallback: string): void {
    toast(say(error, t(fallback)), { duration: 3000 })
    // Somebody else may have changed the line.
    if (isRefusal(statusOf(error))) void renew(id)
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
    problem: form.problem,
    isStarted: form.isStarted,

    show: working.whenFree((shown: HierarchyGroup) => {
      group.value = shown
      known.clear()
      pick(null)
    }),
    close(): void {
      group.value = null
      void form.drop()
    },
    pick: (order: WorkOrder | null) => instead(() => pick(order)),
    edit: (line: CostLine) => instead(() => form.edit(line)),
    async submit(): Promise<void> {
      const id = target.value?.work_order_id
      const problem = id ? costProblem(entry.value) : 'workorderDetail.costSection.selectWO'
      if (problem) return toast(translate(problem))
      const isEdit = Boolean(editing.value)
      await working.run(async () => {
        try {
          const line = await form.send(id!, costs.value.value?.lines)
          if (!line) return
          if (costs.value.value) costs.set({ ...costs.value.value, lines: withLine(lines.value, line) })
        } catch (error) {
          return tellFailure(error, id!, isEdit ? 'editFailed' : 'addFailed')
        }
        toast(t(isEdit ? 'editSuccess' : 'addSuccess'), { icon: 'success' })
        form.reset()
        void form.drop()
        await renew(id!)
      })
    },
    async remove(line: CostLine): Promise<void> {
      const id = target.value?.work_order_id
      const about = [costType.tag(line.cost_type).text, line.description].filter(Boolean).join(' · ')
      if (!id || (await confirm({ title: t('deleteConfirm'), about, danger: true })) === false) return
      await working.run(async () => {
        const item = lineId(line)
        try {
          await removal(
            `delete ${id} ${item}`,
            () =>
              orGone(apiRequest(path`/api/v1/cost/work-orders/${id}/items/${item}`, { method: 'DELETE' })),
            async () =>
              (await getWorkOrderCostItems(id)).some((each) => lineId(each) === item) ? undefined : true,
          )
        } catch (error) {
          return tellFailure(error, id, 'deleteFailed')
        }
        toast(t('deleteSuccess'), { icon: 'success' })
        if (editing.value === item) form.reset()
        await renew(id)
      })
    },
  }
}
export type GroupCosts = ReturnType<typeof useGroupCosts>
