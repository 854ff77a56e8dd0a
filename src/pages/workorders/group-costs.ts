/** What the orders of a group cost: all lines together, or those of one order, which can be changed. */
import { computed, ref, shallowRef } from 'vue'
import {
  costEntryOf,
  costProblem,
  emptyCost,
  lineId,
  readCostLines,
  useCostOptions,
  useCostWrite,
  withLine,
  type TriedCost,
  type CostLine,
} from '@/components/cost-form/cost'
import { useBusy } from '@/composables/screen/busy'
import { confirm } from '@/composables/asking/confirm'
import { useLoad } from '@/composables/reading/load'
import { useSureWrite } from '@/composables/writing/sure-write'
import { useDraft } from '@/composables/writing/drafts'
import { toast } from '@/platform/toast'
import { childrenOf } from '@/records/orders'
import type { HierarchyGroup, WorkOrder } from '@/types'
import { path } from '@/utils/server/address'
import { apiRequest } from '@/utils/api'
import { failureText, isRefusal, orGone, statusOf } from '@/utils/server/failure'
import { lineAmount } from '@/utils/text/format'
import { localizedEquipmentName } from '@/records/localized-record'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'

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
  const entry = ref(emptyCost())
  const editing = ref('')
  /** What the form held when it was opened. */
  const begun = ref(emptyCost())
  const working = useBusy()
  const tried: TriedCost = { unsure: {} }
  const write = useCostWrite(tried)
  const removal = useSureWrite<unknown>()
  const options = useCostOptions()
  const orders = computed(() => (group.value ? childrenOf(group.value) : []))

  /** What was read since the panel opened, by order: it shows at once when the order is chosen. */
  const known = new Map<string, CostLine[]>()
  async function readLines({ work_order_id: id }: WorkOrder): Promise<CostLine[]> {
    const found = await readCostLines(id)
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

  const isStarted = computed(
    () => Boolean(target.value) && JSON.stringify(entry.value) !== JSON.stringify(begun.value),
  )
  const draft = useDraft({
    type: 'cost',
    read: () => ({ entry: entry.value, editing: editing.value, begun: begun.value, tried }),
    show(kept) {
      entry.value = kept.entry
      editing.value = kept.editing ?? ''
      begun.value = kept.begun ?? emptyCost()
      Object.assign(tried, kept.tried)
    },
    isStarted: () => isStarted.value,
  })

  function reset(): void {
    entry.value = emptyCost()
    begun.value = emptyCost()
    editing.value = ''
  }
  function pick(order: WorkOrder | null): void {
    if (working.busy.value) return
    if (target.value) void draft.drop()
    target.value = order
    reset()
    if (order) void draft.open(order.work_order_id)
    void costs.load()
  }

  async function renew(id: string): Promise<void> {
    known.delete(id)
    await costs.renew()
    // A colleague has deleted the line: what was entered can still be added as a new one.
    if (!costs.failed.value && !lines.value.some((line) => lineId(line) === editing.value)) {
      editing.value = ''
      begun.value = emptyCost()
    }
  }
  function tellFailure(error: unknown, id: string, fallback: string): void {
    toast(failureText(error, { server: true, fallback: t(fallback) })!, { duration: 3000 })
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
    isComplete: computed(() => !costProblem(entry.value)),
    isStarted,

    show(shown: HierarchyGroup): void {
      group.value = shown
      known.clear()
      pick(null)
    },
    close(): void {
      if (working.busy.value) return
      group.value = null
      void draft.drop()
    },
    pick,
    edit(line: CostLine): void {
      entry.value = costEntryOf(line)
      begun.value = costEntryOf(line)
      editing.value = lineId(line)
    },
    async submit(): Promise<void> {
      const id = target.value?.work_order_id
      const problem = id ? costProblem(entry.value) : 'workorderDetail.costSection.selectWO'
      if (problem) return toast(translate(problem))
      const isEdit = Boolean(editing.value)
      await working.run(async () => {
        try {
          const change = isEdit ? { item: editing.value, begun: begun.value } : undefined
          const writing = write(id!, entry.value, costs.value.value?.lines, change)
          void draft.keep()
          const line = await writing
          if (costs.value.value) costs.set({ ...costs.value.value, lines: withLine(lines.value, line) })
        } catch (error) {
          return tellFailure(error, id!, isEdit ? 'editFailed' : 'addFailed')
        }
        toast(t(isEdit ? 'editSuccess' : 'addSuccess'), { icon: 'success' })
        reset()
        void draft.drop()
        await renew(id!)
      })
    },
    async remove(line: CostLine): Promise<void> {
      const id = target.value?.work_order_id
      if (!id || (await confirm({ title: t('deleteConfirm'), danger: true })) === false) return
      await working.run(async () => {
        const item = lineId(line)
        try {
          await removal(
            `delete ${id} ${item}`,
            () =>
              orGone(apiRequest(path`/api/v1/cost/work-orders/${id}/items/${item}`, { method: 'DELETE' })),
            async () => ((await readCostLines(id)).some((each) => lineId(each) === item) ? undefined : true),
          )
        } catch (error) {
          return tellFailure(error, id, 'deleteFailed')
        }
        toast(t('deleteSuccess'), { icon: 'success' })
        if (editing.value === item) reset()
        await renew(id)
      })
    },
  }
}
export type GroupCosts = ReturnType<typeof useGroupCosts>
