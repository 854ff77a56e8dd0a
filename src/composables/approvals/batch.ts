/** Several approvals decided at once, with one comment for all. The server answers for each. */
import { useSureWrite } from '@/composables/writing/sure-write'
import type { ApprovalRecord } from '@/types'
import { apiRequest, getMyApprovedApprovals, getPendingApprovals } from '@/utils/api'
import { RequestError } from '@/utils/server/request-error'
import { approvalStatus } from '@/vocabulary/approval-status'
import { acting, type Approval } from './actions'
import { recordIdOf } from './approvals'
import { forgetComment } from './comments'

interface Reply {
  succeeded?: number
  failed?: number
  results?: Refused[]
}
export interface Refused {
  record_id?: string
  success?: boolean
  business_title?: string
  message?: string
}

export interface BatchOutcome {
  succeeded: number
  failed: number
  refused: Refused[]
  decided: readonly Approval[]
}

export type Decision = 'approve' | 'reject'
const statusAfter = { approve: 'approved', reject: 'rejected' } as const

const write = useSureWrite<Reply>()

/** The rows of a list of approvals, page by page, until there are enough of them. */
async function readAll(
  ask: typeof getPendingApprovals,
  isEnough: (read: ReadonlyMap<string, ApprovalRecord>) => boolean = () => false,
): Promise<Map<string, ApprovalRecord>> {
  const read = new Map<string, ApprovalRecord>()
  for (let page = 1; ; page++) {
    const before = read.size
    const { rows } = await ask({ page, page_size: 100 })
    rows.forEach((row) => read.set(recordIdOf(row), row))
    // The server may send fewer than were asked for, but not fewer than the screen's own pages hold.
    if (rows.length < 20 || read.size === before || isEnough(read)) return read
  }
}

/**
 * Without an answer the lists tell. What waits no longer may have been withdrawn, or decided by a colleague: only what
 * its user has decided shows that the batch has arrived, and so the others were refused. The next step of a request may
 * wait for the same user.
 */
async function arrived(decision: Decision, approvals: readonly Approval[]): Promise<Reply | undefined> {
  const waiting = await readAll(getPendingApprovals)
  const isGone = ({ recordId, step }: Approval) =>
    !waiting.has(recordId) || waiting.get(recordId)!.current_step !== step
  const gone = approvals.filter(isGone)
  if (!gone.length) return undefined
  const decided = await readAll(getMyApprovedApprovals, (read) =>
    gone.every(({ recordId }) => read.has(recordId)),
  )
  const isDone = (approval: Approval) => {
    const action = isGone(approval) && decided.get(approval.recordId)
    return action && (!action.my_action || approvalStatus.is(action.my_action, statusAfter[decision]))
  }
  if (!gone.some(isDone)) return undefined
  return {
    results: approvals.map((approval) => ({
      record_id: approval.recordId,
      success: Boolean(isDone(approval)),
      business_title: approval.business.title,
    })),
  }
}

function outcomeOf(reply: Reply, approvals: readonly Approval[]): BatchOutcome {
  const refused = (reply.results ?? []).filter((one) => one.success === false)
  const failed = Math.max(Number(reply.failed) || 0, refused.length)
  const refusedIds = new Set(refused.map((one) => one.record_id))
  return {
    succeeded: Number(reply.succeeded ?? approvals.length - failed) || 0,
    failed,
    refused,
    // When some failed and nobody says which, the list has to tell.
    decided: failed > refused.length ? [] : approvals.filter(({ recordId }) => !refusedIds.has(recordId)),
  }
}

async function sendAll(decision: Decision, approvals: readonly Approval[], comments: string): Promise<Reply> {
  const record_ids = approvals.map(({ recordId }) => recordId)
  const data = { action: decision, record_ids, comments: comments.trim() || null }
  const reply = await apiRequest<Reply | null>('/api/v1/approvals/batch-action', { method: 'POST', data })
  if (!reply) throw new RequestError('')
  return reply
}

export async function decideAll(
  decision: Decision,
  approvals: readonly Approval[],
  comments: string,
): Promise<BatchOutcome> {
  const ids = approvals.map(({ recordId }) => recordId).sort()
  const outcome = await acting(
    decision,
    approvals,
    async () => {
      const send = () => sendAll(decision, approvals, comments)
      const reply = await write(`${decision} ${ids.join()}`, send, () => arrived(decision, approvals))
      return outcomeOf(reply, approvals)
    },
    ({ decided }) => decided,
  )
  for (const { recordId } of outcome.decided) void forgetComment(recordId)
  return outcome
}
