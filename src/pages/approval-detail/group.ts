/** The work orders of a group under approval, and whether their inspection can start. */
import type { ApprovalRecord, WorkOrder } from '@/types'
import { getApprovalGroup, getGroupWorkOrders, getWorkOrder } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { readJson } from '@/utils/read-json'
import { isGone } from '@/utils/server/failure'
import { firstOf, isRecord, readList } from '@/utils/server/replies'
import { approvalStatus } from '@/vocabulary/approval-status'
import { approvalOrderStatus } from '@/vocabulary/order-status'
import { lower } from '@/vocabulary/word'

export type GroupOrder = WorkOrder & {
  /** Its request failed: only the id is known. */
  isMissing?: true
}

const warn = (text: string, error: unknown) => writeLog('warn', 'pages/approval-detail', text, error)

const idsIn = (value: unknown): string[] =>
  readList<unknown>(isRecord(value) ? value.work_order_ids : null)
    .map(String)
    .filter(Boolean)

/** What can't be read names no orders. */
export const namedOrders = ({ extra_data }: ApprovalRecord): string[] => idsIn(readJson(extra_data))

async function readOrder(id: string, shown: readonly GroupOrder[]): Promise<GroupOrder> {
  try {
    const order = await getWorkOrder(id)
    if (order) return order
  } catch (error) {
    const isKnown = shown.some((order) => order.work_order_id === id && !order.isMissing)
    if (isKnown && !isGone(error)) throw error
    warn('[Group] order not read:', error)
  }
  return { work_order_id: id, title: translate('approval.cannotLoad'), status: 'unknown', isMissing: true }
}

/** The orders that the record names, else those of the group. Fails where it would know less than what is `shown`. */
export async function readGroupOrders(
  record: ApprovalRecord,
  shown: readonly GroupOrder[] = [],
): Promise<GroupOrder[]> {
  let ids = namedOrders(record)
  const group = record.business_id
  if (!ids.length && group) {
    const told = await getApprovalGroup(group).catch((error: unknown) => warn('[Group] not found:', error))
    ids = idsIn(told)
  }
  if (ids.length) return Promise.all(ids.map((id) => readOrder(id, shown)))
  return group ? getGroupWorkOrders(group) : []
}

const isCancelled = ({ status }: WorkOrder) => ['cancelled', '已取消'].includes(lower(status ?? ''))

interface GroupState {
  /** Cancelled ones are left out of the inspection. */
  inspected: GroupOrder[]
  isCompleted: boolean
  /** The text key that tells why the inspection can't start, '' when it can. */
  blocked: string
}

export function groupState(record: ApprovalRecord, orders: readonly GroupOrder[]): GroupState {
  const inspected = orders.filter((order) => !isCancelled(order))
  const isReturned = approvalStatus.is(record.status, 'returned_to_submitter', 'returned_to_node')
  const reason = () => {
    if (isReturned) return 'Returned'
    if (!approvalStatus.is(record.status, 'approved')) return 'PendingApproval'
    return inspected.length ? '' : 'AllCancelled'
  }
  const blocked = orders.length ? reason() : ''
  return {
    inspected,
    isCompleted:
      orders.length > 0 && orders.every(({ status }) => approvalOrderStatus.is(status, 'completed', 'rated')),
    blocked: blocked && `approval.groupInspectionBlocked${blocked}`,
  }
}

/** The first of many names that is filled. */
export const priorityOf = (order: WorkOrder): string =>
  String(
    firstOf(
      order,
      [
        'priority',
        'priority_name',
        'priorityName',
        'priority_level',
        'priorityLevel',
        'urgency',
        'urgency_level',
        'level',
      ],
      'filled',
    ) ?? '',
  ).trim()
