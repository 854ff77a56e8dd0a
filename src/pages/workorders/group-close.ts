/** Starts and closes the orders of a group. */
import { computed, shallowRef } from 'vue'
import { useClosing } from '@/components/close-form/close'
import { runEach } from '@/composables/writing/batch'
import { useSureWrite } from '@/composables/writing/sure-write'
import { useBusyRows } from '@/composables/screen/busy'
import { useTicks } from '@/composables/screen/ticks'
import { confirm } from '@/composables/asking/confirm'
import { toast } from '@/platform/messages/toast'
import { childrenOf, findGroup, groupTitle } from '@/records/orders'
import type { HierarchyGroup, WorkOrder } from '@/types'
import { getWorkOrder, updateWorkOrderStatus } from '@/utils/api'
import { failureText, statusOf } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { currentOwner, isAtWork } from '@/utils/session/owner'
import { RequestError } from '@/utils/server/request-error'
import type { Replace } from './group-rating'
import { lifecycleStatus } from '@/vocabulary/order-status'

/**
 * Moves the orders of a group on: useGroupStart sets pending ones in progress one request at a
 * time, useGroupClose completes ticked ones with a single request for the group. Both take their
 * orders from childrenOf and, after success, give replace a copy made by withStatus, so the card
 * changes before the list is read again. Both also supply a second reading that tells from the
 * server's state whether a write took effect.
 */
const t = (key: string, params?: Record<string, unknown>) =>
  translate(`workorder.hierarchy.${key}`, params as never)

export const isClosed = (order: WorkOrder) => lifecycleStatus.is(order.status, 'completed', 'cancelled')
/**
 * An order without an id can't be named in a request, so it counts as neither open nor closed
 * here.
 */
const isOpen = (order: WorkOrder) => !isClosed(order) && Boolean(order.work_order_id)

/** The order of the root equipment, else the first that is open. */
export function preselected(group: HierarchyGroup): WorkOrder[] {
  const open = childrenOf(group).filter(isOpen)
  const root = open.find((order) => order.equipment_id === group.hierarchy_root_equipment_id)
  // With no open order both sides are undefined, and flatMap turns that into an empty list instead
  // of a list holding undefined.
  return [root ?? open[0]].flatMap((order) => order ?? [])
}

/** What the server has just confirmed: the card offers nothing that was done, whatever becomes of the next reading. */
function withStatus(
  group: HierarchyGroup,
  moved: readonly WorkOrder[],
  status: 'in-progress' | 'completed',
): HierarchyGroup {
  const counts: Record<string, unknown> = { ...group.status_summary }
  // A missing or unreadable count starts from 0, and none falls below 0. With pending at 3 and two
  // pending orders moved to in-progress, pending ends at 1 and in-progress goes from nothing to 2.
  const add = (word: string, one: number) => (counts[word] = Math.max(0, (Number(counts[word]) || 0) + one))
  for (const order of moved) {
    add(lifecycleStatus.read(order.status), -1)
    add(status, 1)
  }
  // The orders to change are found by object identity, so moved must hold the very objects that
  // childrenOf gives for this group; equal copies would change the counts but leave the orders as
  // they were.
  return {
    ...group,
    status_summary: counts,
    work_orders: childrenOf(group).map((order) => (moved.includes(order) ? { ...order, status } : order)),
  }
}

export function useGroupStart(replace: Replace) {
  const running = useBusyRows()
  const write = useSureWrite<unknown>()

  // Completed counts as started too, since the order may have gone further by the time of this
  // reading. The answer is true or undefined, never false: an order still pending doesn't prove
  // that the write failed for good.
  async function isStarted(id: string): Promise<true | undefined> {
    const now = await getWorkOrder(id)
    return lifecycleStatus.is(now?.status, 'in-progress', 'completed') || undefined
  }

  async function start(group: HierarchyGroup): Promise<void> {
    const owner = currentOwner()
    // Only pending orders are sent, so a group without any goes through with both lists empty and
    // changes nothing on the card.
    const waiting = childrenOf(group).filter((order) => lifecycleStatus.is(order.status, 'pending'))
    let problem: unknown
    const { done, failed } = await runEach(
      waiting,
      async ({ work_order_id }) => {
        // The rest would go out in another one's name.
        if (!isAtWork(owner)) throw new Error('somebody else is signed in')
        // After one without an answer each of the others would hold the screen for another minute.
        if (problem && statusOf(problem) === undefined) throw problem
        await write(
          work_order_id,
          () => updateWorkOrderStatus(work_order_id, 'in-progress'),
          () => isStarted(work_order_id),
        )
      },
      {
        // Keeps the latest failure, which steers the next order: one with a status, such as 409,
        // lets the next request go out, while one without a status is thrown again for each order
        // that follows. It also supplies the reason in the toast.
        onFailed({ work_order_id }, error) {
          problem = error
          writeLog('warn', 'pages/workorders', '[Hierarchy] 开始工单失败:', work_order_id, error)
        },
      },
    )
    // After a change of user neither the card nor a toast shows the result, which belongs to the
    // one who began.
    if (!isAtWork(owner)) return
    if (done.length) replace(withStatus(group, done, 'in-progress'))
    const failedText = failed.length ? t('batchStartFailedText', { count: failed.length }) : ''
    const result = t('batchStartResult', { success: done.length, failedText })
    const reason = failed.length ? failureText(problem, '') : ''
    toast(reason ? `${result} · ${reason}` : result, { duration: reason ? 4000 : 2000 })
  }

  return {
    isStarting: (group: HierarchyGroup) => running.isBusy(group.hierarchy_group_id),
    /** `latest`: what a colleague, or the user in the screen above, has finished by the answer isn't started again. */
    async start(latest: () => HierarchyGroup): Promise<void> {
      // The group is read twice: here for the question, and again after the answer for the orders
      // that are really sent.
      const group = latest()
      const message = t('batchStartConfirm', { count: childrenOf(group).length })
      if ((await confirm({ title: t('batchStart'), about: groupTitle(group), message })) === false) return
      await running.run(group.hierarchy_group_id, () => start(latest()))
    },
  }
}

export function useGroupClose(replace: Replace) {
  const group = shallowRef<HierarchyGroup | null>(null)
  const open = computed(() => (group.value ? childrenOf(group.value).filter(isOpen) : []))
  const ticks = useTicks(open, (order) => order.work_order_id)
  // Presents the ticks as a plain list of ids that can also be assigned. Assigning clears first,
  // because toggle would untick an order that was already ticked, and ids that are no longer open
  // are dropped.
  const chosen = computed({
    get: () => [...ticks.ids],
    set(ids) {
      ticks.none()
      open.value.filter((order) => ids.includes(order.work_order_id)).forEach(ticks.toggle)
    },
  })
  const closing = useClosing(undefined, chosen)

  function close(): void {
    group.value = null
    closing.cancel()
  }

  // The whole group must be closed, not just the ids sent, because found then reports every open
  // order as done. Until that holds, or when the group isn't found, the answer is undefined.
  async function readClosed(target: HierarchyGroup, ids: readonly string[]) {
    const now = await findGroup(target.hierarchy_group_id)
    if (!now || !childrenOf(now).every(isClosed)) return undefined
    return childrenOf(now).filter((order) => ids.includes(order.work_order_id))
  }

  function send(target: HierarchyGroup): Promise<boolean | undefined> {
    const { reason, remark } = closing.entry.value
    const failed = t('batchCloseFailed')
    const toClose = ticks.ids
    return closing.close({
      id: target.hierarchy_group_id,
      address: '/api/v1/work-orders/batch-update-hierarchy',
      body: {
        hierarchy_group_id: target.hierarchy_group_id,
        status: 'completed',
        close_reason: reason,
        close_remark: remark.trim(),
        work_order_ids: toClose,
      },
      // A reply without updated_count counts as all orders of the group. A count of 0 becomes a
      // failure with status 409, so that it doesn't pass for a success.
      read(reply) {
        const count = Number(reply?.updated_count ?? childrenOf(target).length)
        // Somebody else was faster.
        if (!count) throw new RequestError(failed, 409)
        return count
      },
      orders: toClose,
      closed: () => readClosed(target, toClose),
      found: () => open.value.length,
      isPartial: (count) => count < open.value.length,
      // With three open orders, a count of 3 marks all three completed on the card, while a count
      // of 2 leaves the card alone and only reports the number.
      done(count) {
        // Of fewer nobody knows which they are before the list is read again.
        if (count >= open.value.length) replace(withStatus(target, open.value, 'completed'))
        return t('batchCloseResult', { count })
      },
      failed,
    })
  }

  return {
    group,
    ticks,
    entry: closing.entry,
    open,
    busy: closing.busy,
    show: closing.whenFree((target: HierarchyGroup) => {
      // Old ticks must go before the preselection, since toggling an order still ticked from last
      // time would take it off.
      ticks.none()
      preselected(target).forEach(ticks.toggle)
      closing.open(target.hierarchy_group_id)
      group.value = target
    }),
    close,
    // The group is cleared only after a truthy result, so a failed closing keeps the panel and its
    // ticks. It also has to stay set during the request, because open is derived from it and the
    // partial check compares with its length.
    async submit(): Promise<void> {
      const target = group.value
      if (!ticks.count) toast(t('selectAtLeastOneWo'))
      else if (target && (await send(target))) group.value = null
    },
  }
}
export type GroupClose = ReturnType<typeof useGroupClose>
