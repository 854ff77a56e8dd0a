/** The approval of a report or a quotation: how it stands, and what was said. */
import { computed } from 'vue'
import { useLoad } from '@/composables/reading/load'
import type { ApprovalRecord, ApprovalStep } from '@/types'
import { apiRequest, getApprovalHistory } from '@/utils/api'
import { path } from '@/utils/server/address'
import { readRecord } from '@/utils/server/replies'
import { approvalStatus } from '@/vocabulary/approval-status'

export interface ApprovalState {
  approval_status?: string | null
  approval_configured?: boolean
  record?: Pick<ApprovalRecord, 'current_step' | 'total_steps'> | null
}

/** Handed in, and not decided: nobody can change it, or hand it in once more. */
export const isUnderWay = ({ approval_status }: ApprovalState) =>
  approvalStatus.is(approval_status, 'pending', 'returned_to_node')

export interface Paper {
  /** What the server calls the kind of paper, in approvals and in addresses. */
  type: 'quotation' | 'aggregate_report'
  resource: 'quotations' | 'aggregate-reports'
  id: string
}

export const readApproval = async ({ resource, id }: Paper): Promise<ApprovalState> =>
  readRecord((await apiRequest(path`/api/v1/${resource}/${id}/approval-status`)) ?? {})

/** By step; of equal ones, and of those without a number, in the server's order. */
async function readHistory({ type, id }: Paper): Promise<ApprovalStep[]> {
  const entries = await getApprovalHistory(type, id)
  return entries.toSorted((one, other) => (one.step_number ?? 0) - (other.step_number ?? 0))
}

export function usePaperApproval(paper: Paper) {
  const state = useLoad(() => readApproval(paper))
  const history = useLoad(() => readHistory(paper))
  const both = (how: 'load' | 'renew') => async () => {
    await Promise.all([state[how](), history[how]()])
  }
  return {
    state,
    history,
    /** '' while nobody knows it, and for what was never handed in. */
    status: computed(() => state.value.value?.approval_status ?? ''),
    isUnderWay: computed(() => isUnderWay(state.value.value ?? {})),
    /** Somebody has told how it stands, or couldn't. */
    isSettled: computed(() => state.value.value !== undefined || state.failed.value),
    failed: computed(() => state.failed.value || history.failed.value),
    load: both('load'),
    renew: both('renew'),
  }
}
export type PaperApproval = ReturnType<typeof usePaperApproval>
