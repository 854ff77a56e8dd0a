/** What the foot of the screen offers, by the state of the approval and by who looks at it. */
import { mayDecide, type Reader } from '@/records/approvals'
import type { ApprovalRecord } from '@/types'
import { approvalStatus } from '@/vocabulary/approval-status'

/** What the reader can do, or how it stands. '' says nothing. */
export type Foot =
  | 'decide'
  | 'withdraw'
  | 'waiting'
  | 'done'
  | 'resubmit'
  | 'revise'
  | 'rejected'
  | 'approved'
  | ''

/**
 * `isDone`: the reader has just acted, and gets no second chance by a reply that comes late. `isFollowed`: another approval
 * of the same business has taken its place.
 */
export function footOf(record: ApprovalRecord, reader: Reader, isDone = false, isFollowed = false): Foot {
  if (isDone) return 'done'
  const status = approvalStatus.read(record.status)
  const isSubmitter = reader.isOwn(record.created_by)
  if (status === 'pending' || status === 'returned_to_node') {
    if (mayDecide(record, reader)) return 'decide'
    return isSubmitter && status === 'pending' ? 'withdraw' : 'waiting'
  }
  if (status === 'cancelled') return isSubmitter && !isFollowed ? 'resubmit' : ''
  if (status === 'returned_to_submitter') return isSubmitter ? 'revise' : ''
  return status === 'rejected' || status === 'approved' ? status : ''
}
