/** Rates finished orders of a group, one or all of them. */
import { computed, ref, shallowRef } from 'vue'
import { addToOrders } from '@/components/close-form/close'
import { useBusy } from '@/composables/screen/busy'
import { useDraft } from '@/composables/writing/drafts'
import { sendOrQueue, type Sent } from '@/composables/writing/offline-queue'
import { toast } from '@/platform/messages/toast'
import { childrenOf } from '@/records/orders'
import type { HierarchyGroup, Owner, WorkOrder } from '@/types'
import { path } from '@/utils/server/address'
import { getWorkOrder, rateWorkOrder } from '@/utils/api'
import { failureText } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { can } from '@/utils/permissions'
import { currentOwner } from '@/utils/session/owner'
import { storedToken } from '@/utils/session/session-headers'
import { soon } from '@/utils/within'
import { refusalWords } from '@/vocabulary/refusals'
import { isRateable, isRateableInBatch } from '@/vocabulary/order-status'

/**
 * Rates the finished orders of a group from a panel with one row per order. rateAll and rateOne
 * fill the rows through open, which also brings back a kept draft, and submit refuses until each
 * row has stars. sendAll then goes through the rows one by one: each is sent, queued for the
 * network, found rated already or left with a problem. The group is marked along the way and
 * passed to replace once at the end. The panel closes only when no row is left.
 */
interface RatingRow {
  order: WorkOrder
  /** 0 is none yet. */
  stars: number
  /** Why its rating didn't go through; it can be sent again. */
  problem?: string
}

/**
 * A rating of 0 or none at all counts as unrated, and the user needs the right to rate as well.
 */
export const canRate = (order: WorkOrder): boolean =>
  !order.rating && isRateable(order.status) && can('workorder:rate')

/** The new default goes to the rows that nobody rated otherwise. */
export const withDefault = (rows: readonly RatingRow[], before: number, stars: number): RatingRow[] =>
  rows.map((row) => (row.stars === 0 || row.stars === before ? { ...row, stars } : row))

/** Shows the rating on the card at once, also while it waits for the network. */
function markRated(group: HierarchyGroup, id: string, rating: number, isWaiting: boolean): HierarchyGroup {
  // The pending count drops by one but not below 0, so 3 becomes 2 and 0 stays 0. A summary
  // without a numeric count is passed on untouched, since there is nothing to subtract from.
  const told = group.rating_summary
  const pending = told?.pending_count
  return {
    ...group,
    rating_summary: typeof pending === 'number' ? { ...told, pending_count: Math.max(0, pending - 1) } : told,
    work_orders: childrenOf(group).map((order) =>
      order.work_order_id === id
        ? {
            ...order,
            rating,
            _offlineRatingPending: isWaiting,
            status: isRateable(order.status) ? 'rated' : order.status,
          }
        : order,
    ),
  }
}

/** Shows a group as it stands on the phone now. */
export type Replace = (group: HierarchyGroup) => void

export function useGroupRating(replace: Replace) {
  const group = shallowRef<HierarchyGroup | null>(null)
  const isSingle = ref(false)
  const rows = shallowRef<RatingRow[]>([])
  const stars = ref(0)
  const feedback = ref('')
  const sending = useBusy()
  // Feedback of blanks alone doesn't count as a beginning, but a single star on any row does.
  const isStarted = computed(() => rows.value.some((row) => row.stars > 0) || feedback.value.trim() !== '')
  const draft = useDraft({
    type: 'group_rating',
    read: () => ({
      given: Object.fromEntries(rows.value.map((row) => [row.order.work_order_id, row.stars])),
      stars: stars.value,
      feedback: feedback.value,
    }),
    // The draft is laid over the rows already there: an order it doesn't know gets 0 stars, and
    // one that is no longer in the rows is ignored.
    show(kept) {
      rows.value = rows.value.map((row) => ({ ...row, stars: kept.given[row.order.work_order_id] ?? 0 }))
      stars.value = kept.stars
      feedback.value = kept.feedback
    },
    isStarted: () => group.value !== null && isStarted.value,
  })

  // The orders must not be empty, as the single case takes the first one's id. The rows have to be
  // filled before the draft opens, because restoring it maps over them.
  function open(target: HierarchyGroup, orders: readonly WorkOrder[]): void {
    rows.value = orders.map((order) => ({ order, stars: 0 }))
    stars.value = 0
    feedback.value = ''
    group.value = target
    // A single order keeps its draft under its own id and a batch under the group's, so isSingle
    // must be set before open is called.
    void draft.open(isSingle.value ? orders[0]!.work_order_id : target.hierarchy_group_id)
  }

  function send({ order, stars: rating }: RatingRow, text: string, isOffline: boolean, owner: Owner) {
    const id = order.work_order_id
    const body = { rating, feedback: text }
    // Passing null in place of the request leaves only the queue entry, which carries the same
    // address and body that the request stands for.
    return sendOrQueue(isOffline ? null : () => rateWorkOrder(id, body), {
      url: path`/api/v1/work-orders/${id}/rate`,
      body,
      type: 'rating',
      workOrderId: id,
      meta: { rating },
      owner,
    })
  }

  async function sendAll(): Promise<void> {
    // Text and owner are taken once before the loop, so every rating of this round carries the
    // same feedback and the same name, whatever changes during the waits.
    const text = feedback.value
    const owner = currentOwner()
    const left: RatingRow[] = []
    /** A colleague was faster, and their rating holds. */
    const taken: string[] = []
    let sent = 0
    let queued = 0
    let isSilent = false
    // The rows go one after another because each outcome can decide how the next is sent. A
    // refusal is turned into a value here, so it can't end the loop for the rest.
    for (const row of rows.value) {
      // Behind a silent server the others only wait for the network: each would hold the panel for a while.
      const outcome: Sent<unknown> = await send(row, text, isSilent || !storedToken(), owner).catch(
        (error: unknown) => ({ refused: error }),
      )
      if ('refused' in outcome) {
        writeLog(
          'error',
          'pages/workorders',
          '[BatchRating] 评价失败:',
          row.order.work_order_id,
          outcome.refused,
        )
        // A refusal may mean that the order has a rating by now, so it is read once more. With a
        // rating it goes to taken; without one, or without an answer, the row stays with its
        // problem and can be sent again.
        const now = await soon(getWorkOrder(row.order.work_order_id))
        if (now?.rating) {
          taken.push(row.order.work_order_id)
          continue
        }
        const problem = failureText(outcome.refused, t('tasks.ratingFailed'), { contains: refusalWords() })
        left.push({ ...row, problem })
        continue
      }
      const isWaiting = 'queued' in outcome
      if (isWaiting && outcome.ending) isSilent = true
      if (isWaiting) queued += 1
      else sent += 1
      // Each step builds on the group marked by the last one. Starting from the first group every
      // time would keep only the final rating.
      group.value = markRated(group.value!, row.order.work_order_id, row.stars, isWaiting)
    }
    replace(group.value!)
    rows.value = left
    // Of five rows with two sent, one queued, one refused and one rated by somebody else, the
    // toast says 2, 1 and 2. Only the refused row stays in the panel, and the draft isn't dropped.
    const fail = left.length + taken.length
    const partial = t('tasks.ratingPartial', { success: sent, offline: queued, fail })
    if (left.length) {
      toast(partial)
    } else {
      if (taken.length) {
        // If nothing was sent or queued, every order had a rating already and the title says so.
        // Otherwise it gives the mixed result, and the text is offered as an addition to the taken
        // orders.
        const title = sent + queued ? partial : t('workorderDetail.rating.alreadyRated')
        void addToOrders(
          taken,
          { text: text.trim() },
          { title, message: t('workorderDetail.rating.addFeedback') },
        )
      } else if (queued) toast(t('tasks.ratingMixed', { success: sent, offline: queued }))
      else toast(t('tasks.ratingSuccess', { count: sent }), { icon: 'success' })
      group.value = null
      void draft.drop()
    }
  }

  return {
    group,
    isSingle,
    rows,
    stars,
    feedback,
    busy: sending.busy,
    isStarted,

    rateAll: sending.whenFree((target: HierarchyGroup) => {
      const waiting = childrenOf(target).filter((order) => !order.rating && isRateableInBatch(order.status))
      isSingle.value = false
      if (waiting.length) open(target, waiting)
      else toast(t('tasks.noPendingRating'))
    }),
    rateOne: sending.whenFree((order: WorkOrder, target: HierarchyGroup) => {
      isSingle.value = true
      if (canRate(order)) open(target, [order])
      else toast(t('tasks.notRateable'))
    }),
    setDefault(next: number): void {
      // The rows are compared with the old default, so it must still be in place here. With stars
      // of 0, 4 and 5 and a default going from 4 to 3, they become 3, 3 and 5.
      rows.value = withDefault(rows.value, stars.value, next)
      stars.value = next
    },
    setRow(row: RatingRow, next: number): void {
      // The row is found by identity, so it must come from the current list. With a single order
      // the default follows the row, which keeps the two from showing different stars.
      rows.value = rows.value.map((each) => (each === row ? { ...row, stars: next } : each))
      if (isSingle.value) stars.value = next
    },
    close(): void {
      group.value = null
      void draft.drop()
    },
    async submit(): Promise<void> {
      // One row without stars holds back the whole round, so sendAll never sends a rating of 0.
      const unrated = rows.value.filter((row) => !row.stars).length
      if (unrated) toast(t('tasks.unratedCount', { count: unrated }))
      else await sending.run(sendAll)
    },
  }
}
export type GroupRating = ReturnType<typeof useGroupRating>
