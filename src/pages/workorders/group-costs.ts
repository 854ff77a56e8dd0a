/** What the orders of a group cost: all lines together, or those of one order, which can be changed. */
import { computed, shallowRef, watch } from 'vue'
import { lineId, useCostForm, useCostOptions, withLine, type CostLine } from '@/components/cost-form/cost'
import { useBusy } from '@/composables/screen/busy'
import { confirm } from '@/composables/asking/confirm'
import { askToDiscard } from '@/composables/asking/unsaved'
import { useLoad } from '@/composables/reading/load'
import { failureWords } from '@/composables/writing/failure-words'
import { useSureWrite } from '@/composables/writing/sure-write'
import { toast } from '@/platform/messages/toast'
import { childrenOf, nameInGroup } from '@/records/orders'
import type { HierarchyGroup, WorkOrder } from '@/types'
import { path } from '@/utils/server/address'
import { apiRequest, getWorkOrderCostItems } from '@/utils/api'
import { orGone } from '@/utils/server/failure'
import { lineAmount } from '@/utils/text/format'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { costType } from '@/vocabulary/order-forms'

/**
 * Reads, sums and changes the cost lines of a group, with target as the switch: null means all
 * orders together, an order means its own lines and an open form. Choosing goes through pick,
 * which resets the form, sets the target and starts the load. What is read lands in a map by order
 * id, which serves an order chosen later. Saving and deleting drop that order's entry and read
 * again, so the list ends with what the server holds.
 */
const t = (key: string) => translate(`workorderDetail.costSection.${key}`)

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
  const removing = useBusy()
  const removal = useSureWrite<unknown>()
  const options = useCostOptions()
  const say = failureWords()
  const orders = computed(() => (group.value ? childrenOf(group.value) : []))

  /** What was read since the panel opened, by order: it shows at once when the order is chosen. */
  const known = new Map<string, CostLine[]>()
  // The map is written only after a successful reading, so a failed one leaves an earlier entry in
  // place.
  async function readLines({ work_order_id: id }: WorkOrder): Promise<CostLine[]> {
    const found = await getWorkOrderCostItems(id)
    known.set(id, found)
    return found
  }
  async function readAll(): Promise<Shown> {
    // All orders are read at once, and allSettled waits for each, so one failure doesn't discard
    // the answers of the others.
    const answers = await Promise.allSettled(orders.value.map(readLines))
    const failures = answers.filter((answer) => answer.status === 'rejected')
    // Lines are taken from the map, not from the answers, and each copy gets the name of its
    // order, since the merged list no longer shows where a line belongs.
    const lines = orders.value.flatMap((order) =>
      (known.get(order.work_order_id) ?? []).map((line) => ({
        ...line,
        _source_wo_name: nameInGroup(orders.value, order),
      })),
    )
    // An error is thrown only when there is nothing to show. Of three orders with one failure, any
    // line from the others gives a list with missing at 1; if the others have no lines, the first
    // failure is thrown.
    if (failures.length && !lines.length) throw failures[0]!.reason
    return { lines: lines.toSorted(byDate), missing: failures.length }
  }

  const costs = useLoad<Shown>(
    async () => {
      // The target is noted before any waiting, so the lines read and the entry they are stored
      // under belong to the same order.
      const order = target.value
      if (!order) return readAll()
      return { lines: known.get(order.work_order_id) ?? (await readLines(order)), missing: 0 }
    },
    {
      // Names the group and order that a result belongs to; without a chosen order the second part
      // reads "undefined", which still sets the merged list apart.
      about: () => `${group.value?.hierarchy_group_id} ${target.value?.work_order_id}`,
      failed: (error) => writeLog('warn', 'pages/workorders', '[GroupCost] 加载费用明细失败', error),
    },
  )
  const lines = computed(() => costs.value.value?.lines ?? [])

  // The form asks for the id only when it needs one, and a target must be set by then. The saved
  // line is merged into the loaded list at once, before renew brings the server's version.
  const form = useCostForm(
    () => target.value!.work_order_id,
    (line) => {
      if (costs.value.value) costs.set({ ...costs.value.value, lines: withLine(lines.value, line) })
    },
  )
  const busy = computed(() => form.busy.value || removing.busy.value)
  // What comes after a line is the next one of the same order.
  watch(
    () => form.isOpen.value || form.busy.value,
    (isUsed) => !isUsed && group.value && target.value && void form.open(),
  )

  function pick(order: WorkOrder | null): void {
    void form.discard()
    target.value = order
    if (order) void form.open()
    void costs.load()
  }
  /** Something else is chosen: what is half filled in asks first. */
  async function instead(next: () => void): Promise<void> {
    // While a save or removal runs the choice is dropped without a word. Otherwise an unchanged
    // form gives way at once, and a changed one only after a yes.
    if (!busy.value && (!form.isChanged.value || (await askToDiscard()))) next()
  }

  async function renew(id: string): Promise<void> {
    // Without this the loader would find the old lines in the map and never ask the server for a
    // chosen order.
    known.delete(id)
    await costs.renew()
  }

  return {
    group,
    orders,
    target,
    form,
    options,
    lines,
    costs,
    busy,
    total: computed(() => lines.value.reduce((sum, line) => sum + lineAmount(line), 0)),

    show: form.whenFree(
      removing.whenFree((shown: HierarchyGroup) => {
        // The group and the empty map come before pick, which starts the load: it reads the orders
        // of this group and must not meet lines from the last opening.
        group.value = shown
        known.clear()
        pick(null)
      }),
    ),
    close(): void {
      group.value = null
      void form.discard()
    },
    pick: (order: WorkOrder | null) => instead(() => pick(order)),
    edit: (line: CostLine) =>
      instead(() => {
        void form.discard()
        void form.open(line)
      }),
    async submit(): Promise<void> {
      if (!target.value) return toast(t('selectWO'))
      // The id is kept from before the save, because another order may be chosen by the time it
      // ends.
      const id = target.value.work_order_id
      await form.save()
      // Also when it failed: a line whose answer got lost is there.
      void renew(id)
    },
    async remove(line: CostLine): Promise<void> {
      const id = target.value?.work_order_id
      const about = [costType.tag(line.cost_type).text, line.description].filter(Boolean).join(' · ')
      if (!id || (await confirm({ title: t('deleteConfirm'), about, danger: true })) === false) return
      await removing.run(async () => {
        const item = lineId(line)
        try {
          // The key joins order and line, so each deletion is told apart. The last function checks
          // a doubtful one: true once no line has this id, undefined while it is still there.
          await removal(
            `delete ${id} ${item}`,
            () =>
              orGone(apiRequest(path`/api/v1/cost/work-orders/${id}/items/${item}`, { method: 'DELETE' })),
            async () =>
              (await getWorkOrderCostItems(id)).some((each) => lineId(each) === item) ? undefined : true,
          )
          toast(t('deleteSuccess'), { icon: 'success' })
          // A form that was editing the deleted line has nothing left to change, so picking the
          // same order again discards it and opens a new one.
          if (form.id.value === item) pick(target.value)
        } catch (error) {
          toast(say(error, t('deleteFailed')), { duration: 3000 })
        }
        // Also when it was refused: somebody else may have changed it.
        await renew(id)
      })
    },
  }
}
export type GroupCosts = ReturnType<typeof useGroupCosts>
