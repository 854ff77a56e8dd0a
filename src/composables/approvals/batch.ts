/** Several approvals decided at once, with one comment for all. The server answers for each. */
import { useSureWrite } from '@/composables/writing/sure-write'
import { emit } from '@/platform/bus'
import type { ApprovalRecord } from '@/types'
import { apiRequest, getPendingApprovals } from '@/utils/api'
import { readList } from '@/utils/server/replies'
import { RequestError } from '@/utils/server/request-error'
import { noteAction, type Approval } from './actions'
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
}

export type Decision = 'approve' | 'reject'

const write = useSureWrite<Reply>()

/** All that still wait for the user, whatever page they are on. */
async function readWaiting(): Promise<Map<string, ApprovalRecord>> {
  const waiting = new Map<string, ApprovalRecord>()
  for (let page = 1; ; page++) {
    const known = waiting.size
    // Each page tells whether there is another one.
    // oxlint-disable-next-line no-await-in-loop
    const reply = await getPendingApprovals({ page, page_size: 100 })
    if (!reply) throw new RequestError('')
    const rows = readList<ApprovalRecord>(reply, ['items', 'list'])
    rows.forEach((row) => waiting.set(recordIdOf(row), row))
    // The server may send fewer than were asked for, but not fewer than the screen's own pages hold.
    if (rows.length < 20 || waiting.size === known) return waiting
  }
}

/** Without an answer the list of what waits tells: one that is gone from it was decided, and so the others were refused. */
async function arrived(ids: readonly string[]): Promise<Reply | undefined> {
  const waiting = await readWaiting()
  if (ids.every((id) => waiting.has(id))) return undefined
  return {
    results: ids.map((id) => ({
      record_id: id,
      success: !waiting.has(id),
      business_title: waiting.get(id)?.business_title,
    })),
  }
}

export async function decideAll(
  decision: Decision,
  approvals: readonly Approval[],
  comments: string,
): Promise<BatchOutcome> {
  const ids = approvals.map(({ recordId }) => recordId)
  approvals.forEach((approval) => noteAction(decision, approval))
  const reply = await write(
    `${decision} ${[...ids].sort().join()}`,
    async () => {
      const data = { action: decision, record_ids: ids, comments: comments.trim() || null }
      const answer = await apiRequest<Reply | null>('/api/v1/approvals/batch-action', {
        method: 'POST',
        data,
      })
      if (!answer) throw new RequestError('')
      return answer
    },
    () => arrived(ids),
  )
  const refused = (reply.results ?? []).filter((one) => one.success === false)
  const failed = Math.max(Number(reply.failed) || 0, refused.length)
  const kept = new Set(refused.map((one) => one.record_id))
  // When some failed and nobody says which, the list has to tell.
  const decided = failed > refused.length ? [] : ids.filter((id) => !kept.has(id))
  decided.forEach((id) => void forgetComment(id))
  emit('approvals-acted', decided)
  return { succeeded: Number(reply.succeeded ?? ids.length - failed) || 0, failed, refused }
}
