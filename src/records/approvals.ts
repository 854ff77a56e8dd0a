/** Who may decide about an approval, whatever screen shows it. */
import type { ApprovalRecord, ApprovalStep } from '@/types'
import { can } from '@/utils/permissions'
import { isStoredUser } from '@/utils/session/current-user'
import { approvalStatus } from '@/vocabulary/approval-status'

export interface Reader {
  /** Whether an id in the record is the reader's own. */
  isOwn(id: unknown): boolean
  /** Holds the right to decide at all. */
  isApprover: boolean
}

/** The signed-in user. */
export const currentReader = (): Reader => ({ isOwn: isStoredUser, isApprover: can('approval:approve') })

export const stepsOf = (record: ApprovalRecord): ApprovalStep[] =>
  Array.isArray(record.steps) ? record.steps : []

const weights: Partial<Record<string, number>> = { pending: 2, cancelled: 0 }

/** One entry a step: of several people who share it, one who has yet to decide counts, then one who did. */
export function stepsInShort(record: ApprovalRecord): ApprovalStep[] {
  const weight = ({ status = '' }: ApprovalStep) => weights[status] ?? 1
  const found = new Map<unknown, ApprovalStep>()
  for (const step of stepsOf(record)) {
    const other = found.get(step.step_number)
    if (!other || weight(step) > weight(other)) found.set(step.step_number, step)
  }
  return [...found.values()]
}

const isOpen = ({ status }: ApprovalRecord) => approvalStatus.is(status, 'pending', 'returned_to_node')

/** The step that is to be decided now. */
export const isTurnOf = (record: ApprovalRecord, { step_number }: ApprovalStep) =>
  isOpen(record) && step_number === (record.current_step ?? 1)

const decided = ['approved', 'rejected', 'returned_to_node', 'returned_to_submitter']

/** The step that waits is the reader's, who has decided none before it. */
export function mayDecide(record: ApprovalRecord, { isOwn, isApprover }: Reader): boolean {
  const { current_step, created_by } = record
  const own = stepsOf(record).filter(({ approver_id }) => isOwn(approver_id))
  return (
    isApprover &&
    isOpen(record) &&
    !isOwn(created_by) &&
    own.some((step) => step.step_number === current_step && step.status === 'pending') &&
    !own.some((step) => step.step_number! < current_step! && decided.includes(step.status ?? ''))
  )
}
