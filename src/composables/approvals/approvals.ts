/** The approval that stands behind a work order or a group. */
import type { ApprovalRecord } from '@/types'
import {
  cancelApproval,
  getApprovalByBusiness,
  resubmitApproval,
  resubmitGroupApproval,
  submitApproval,
} from '@/utils/api'
import { approvalOf, isGroup, type OrderRecord } from '@/records/orders'
import { firstOf } from '@/utils/server/replies'

export interface ResolveOptions {
  /** Ids that the record itself carries count. */
  own?: boolean
  /** A failed lookup is tried once more as a plain work order. */
  retry?: boolean
}

/** The id of the approval record of an order or a group, '' when there is none. */
export async function resolveRecordId(
  record: OrderRecord | null,
  { own = true, retry = true }: ResolveOptions = {},
): Promise<string> {
  if (!record) return ''
  const carried = own && firstOf(record, ['record_id', 'approval_record_id', 'approval_id'], 'filled')
  if (carried) return String(carried)
  const group = isGroup(record)
  const id = String((group ? record.hierarchy_group_id : record.work_order_id) || '')
  if (!id) return ''
  const lookup = getApprovalByBusiness(group ? 'work_order_group' : 'work_order_create', id)
  const reply = await lookup.catch((error: unknown) => {
    if (!retry) throw error
    return getApprovalByBusiness('work_order', String(record.work_order_id || id))
  })
  const found: ApprovalRecord | undefined = Array.isArray(reply) ? reply[0] : reply
  return found ? String(firstOf(found, ['record_id', 'id', 'approval_id'], 'filled') ?? '') : ''
}

/** Takes back the approval of the record shown in a drawer; false when there is none. */
export async function withdraw(record: OrderRecord): Promise<boolean> {
  const id = await resolveRecordId(record)
  if (id) await cancelApproval(id)
  return id !== ''
}

/** Submits the record shown in a drawer again, a withdrawn group as a group; false when there is no approval. */
export async function resubmit(record: OrderRecord): Promise<boolean> {
  if (isGroup(record) && approvalOf(record).status === 'cancelled') {
    await resubmitGroupApproval(record.hierarchy_group_id)
    return true
  }
  const id = await resolveRecordId(record)
  if (id) await resubmitApproval(id)
  return id !== ''
}

export interface Resubmission {
  recordId: string
  /** Sent back to the submitter; else it was withdrawn. */
  returned: boolean
  business: { type: string; id: string; title: string }
  note?: string
}

/**
 * How the detail screens submit again: a returned approval goes on by its record, a withdrawn one starts anew.
 * Answers the server's reply.
 */
export function submitAgain({ recordId, returned, business, note = '' }: Resubmission): Promise<unknown> {
  if (returned) return resubmitApproval(recordId, note.trim())
  if (business.type === 'work_order_group') return resubmitGroupApproval(business.id, note.trim())
  return submitApproval({
    business_type: business.type,
    business_id: business.id,
    business_title: business.title,
  })
}
