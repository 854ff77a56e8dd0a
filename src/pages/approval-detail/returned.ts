/** Why an approval was sent back, and by whom. */
import { stepsOf } from '@/records/approvals'
import type { ApprovalRecord, ApprovalStep } from '@/types'
import { readTime } from '@/utils/text/format'
import { firstText } from '@/utils/server/replies'
import { approvalStatus } from '@/vocabulary/approval-status'

const isReturn = ({ status }: ApprovalRecord | ApprovalStep) =>
  approvalStatus.is(status, 'returned_to_submitter', 'returned_to_node')

/** 0 without a time, null when it can't be read. */
function timeOf(step: ApprovalStep): number | null {
  const written = firstText(step, ['approved_at', 'created_at', 'updated_at'])
  return written ? (readTime(written)?.getTime() ?? null) : 0
}

/** The latest return; of two at the same time the later in the lists. */
function latestReturn(record: ApprovalRecord, history: readonly ApprovalStep[]): ApprovalStep | undefined {
  let latest: { step: ApprovalStep; time: number } | undefined
  for (const step of [...stepsOf(record), ...history].filter(isReturn)) {
    const time = timeOf(step)
    if (time !== null && time >= (latest?.time ?? 0)) latest = { step, time }
  }
  return latest?.step
}

/** Null when it isn't sent back now, or nobody said why. */
export function returnOf(
  record: ApprovalRecord,
  history: readonly ApprovalStep[],
): { reason: string; by: string } | null {
  if (!isReturn(record)) return null
  const step = latestReturn(record, history)
  const told = [record.return_reason, record.reason, record.return_comment, step?.comments]
  const reason = told.map((text) => String(text ?? '').trim()).find(Boolean)
  const by =
    firstText(record, ['returned_by_name', 'returned_by']) ||
    firstText(step, ['approver_name', 'approver_id'])
  return reason ? { reason, by } : null
}
