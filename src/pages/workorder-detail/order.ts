/** The order that the screen shows, and what follows from its state. */
import { computed, shallowRef } from 'vue'
import { useLoad } from '@/composables/reading/load'
import { isImage, mergeFiles } from '@/records/files'
import type { WorkOrder } from '@/types'
import { getWorkOrder, getWorkOrderAttachments } from '@/utils/api'
import { isStoredUser } from '@/utils/session/current-user'
import { isGone, isRefusal, statusOf } from '@/utils/server/failure'
import { writeLog } from '@/utils/log'
import { keptReply } from '@/utils/offline/copies'
import { OfflineStorage } from '@/utils/offline-storage'
import { firstOf, firstText } from '@/utils/server/replies'
import { detailApproval } from '@/vocabulary/approval-status'
import { isDetailInspection } from '@/vocabulary/inspection-types'
import { detailStatus } from '@/vocabulary/order-status'

type Close = [reply: unknown, given: { reason: string; remark: string }]

/**
 * What is known right after the close, whatever the next reply says: its status comes from the close unless the order is
 * rated by now, the rest from whoever knew it first.
 */
export function closedOrder(order: WorkOrder, ...[reply, { reason, remark }]: Close): WorkOrder {
  const body = (firstOf(reply, ['data'], 'filled') ?? reply ?? {}) as Record<string, unknown>
  const told = (firstOf(body, ['work_order', 'workOrder'], 'filled') ?? body) as Record<string, unknown>
  const status = firstText(told, ['status']) || firstText(body, ['status'])
  const times = ['completed_at', 'completedAt', 'closed_at', 'closedAt', 'updated_at', 'updatedAt']
  return {
    ...order,
    status: detailStatus.read(order.status) === 'rated' ? order.status : status || 'completed',
    completed_at:
      firstText(order, ['completed_at', 'completion.time']) ||
      firstText(told, times) ||
      new Date().toISOString(),
    close_reason:
      firstText(order, ['close_reason']) || firstText(told, ['close_reason', 'closeReason']) || reason,
    close_remark: order.close_remark ?? told.close_remark ?? told.closeRemark ?? remark,
    actual_hours: order.actual_hours ?? told.actual_hours ?? told.actualHours ?? null,
  }
}

/** Who may not see a part of an order, such as its costs, has none of it: asking again would change nothing. */
export function noneWhenForbidden(error: unknown): null {
  if (statusOf(error) === 403) return null
  throw error
}

export function useOrder(id: string) {
  const kept = `order ${id}`
  /** The order as its inspection has read it, if that was later than here. */
  async function seenByInspection(): Promise<WorkOrder | null> {
    const [copy, own] = await Promise.all([
      OfflineStorage.getCachedWorkOrder(id).catch(() => null),
      keptReply(kept),
    ])
    return copy && (copy.timestamp ?? 0) > (own?.readAt ?? 0) ? copy : null
  }
  /** Null: there is no such order. */
  const load = useLoad<WorkOrder | null>(
    async () => {
      if (!id) return null
      try {
        return (await getWorkOrder(id)) || null
      } catch (error) {
        if (isGone(error)) void OfflineStorage.dropCachedWorkOrder(id).catch(() => {})
        if (statusOf(error) === 404) return null
        writeLog('error', 'pages/workorder-detail', '加载工单详情失败:', error)
        // In a cellar an inspection that was begun is reached from here.
        const seen = isRefusal(statusOf(error)) || load.value.value ? null : await seenByInspection()
        if (seen) load.set(seen)
        throw error
      }
    },
    { kept: () => id && kept },
  )
  const files = useLoad(async () => (id ? getWorkOrderAttachments(id).catch(noneWhenForbidden) : []), {
    kept: () => id && `files of ${id}`,
    failed: (error) => writeLog('warn', 'pages/workorder-detail', '[WorkOrderDetail] 加载附件失败:', error),
  })
  const close = shallowRef<Close>()
  const order = computed(() => {
    const known = load.value.value ?? null
    return known && close.value ? closedOrder(known, ...close.value) : known
  })
  const status = computed(() => detailStatus.read(order.value?.status))
  const approval = computed(() => detailApproval.read(order.value?.approval_status))
  const isSubmitter = computed(() => isStoredUser(order.value?.created_by))
  /** Such an approval is handled where that of the whole group stands. */
  const isGroupApproval = computed(
    () => Boolean(order.value?.hierarchy_group_id) && !['', 'approved'].includes(approval.value),
  )
  const images = computed(() =>
    mergeFiles(order.value?.attachments, files.value.value).filter((file) => file.url && isImage(file)),
  )

  return {
    id,
    load,
    files,
    order,
    status,
    approval,
    isSubmitter,
    isGroupApproval,
    canResubmit: computed(
      () =>
        isSubmitter.value &&
        !isGroupApproval.value &&
        ['returned_to_submitter', 'cancelled'].includes(approval.value),
    ),
    isInspection: computed(() => {
      const shown = order.value
      return (
        isDetailInspection(shown?.type) || shown?.has_checklist === true || Boolean(shown?.hierarchy_group_id)
      )
    }),
    images,
    /**
     * Whether a part of the order has to say that it wasn't read. What was read before doesn't, below a strip that says
     * so of all.
     */
    lacks: (known: boolean, failed: boolean): boolean => failed && !(known && load.older.value),
    /** The server has just confirmed it; the next reply may be older. */
    confirm(change: Partial<WorkOrder>): void {
      if (order.value) load.set({ ...order.value, ...change })
    },
    /** It was closed from here. */
    close: (...told: Close) => void (close.value = told),
    async read(): Promise<void> {
      await Promise.all([load.load(), files.load()])
    },
    async renew(): Promise<void> {
      await Promise.all([load.renew(), files.renew()])
    },
  }
}
export type ShownOrder = ReturnType<typeof useOrder>
