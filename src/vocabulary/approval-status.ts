/** The status words of approvals. The words and most colours are shared, the texts differ by screen. */
import type { Labels } from './label'
import { word, type Spellings } from './word'

const returned = {
  returned_to_submitter: ['returned_to_submitter', '退回提交者', '退回申请人'],
  returned_to_node: ['returned_to_node', '退回节点'],
}
const decided = {
  approved: ['approved', '通过', '已通过'],
  rejected: ['rejected', '拒绝', '已拒绝'],
  cancelled: ['cancelled', 'canceled', '撤销', '已撤销'],
  ...returned,
}
const read = (raw: unknown, table: Spellings) =>
  word(raw, table, { trim: true, anyCase: true, other: 'lower' })

/** The task center and the approval detail. */
export const approvalStatus = (raw: unknown) =>
  read(raw, { pending: ['pending', 'waiting', 'in_progress', 'in-progress', '待审批', '审批中'], ...decided })

/** The work order detail doesn't take "waiting" and "in progress" for pending. */
export const detailApprovalStatus = (raw: unknown) =>
  read(raw, { pending: ['pending', '待审批', '审批中'], ...decided })

const tones = {
  pending: 'warning',
  approved: 'success',
  rejected: 'danger',
  cancelled: 'neutral',
  returned_to_submitter: 'high',
  returned_to_node: 'high',
} as const

/** The badge of the work order drawer; words are compared as sent, others have no badge. */
export const drawerApprovalLabels: Labels = {
  pending: { key: 'home.approvalPending', tone: tones.pending },
  approved: { key: 'home.approvalApproved', tone: tones.approved },
  rejected: { key: 'home.approvalRejected', tone: tones.rejected },
  cancelled: { key: 'approval.cancelled', tone: tones.cancelled },
  returned_to_submitter: { key: 'workorderDetail.approvalReturned', tone: tones.returned_to_submitter },
  returned_to_node: { key: 'workorderDetail.approvalReturnedToNode', tone: tones.returned_to_node },
}

/** The line under the drawer's badge, for a single order and for a group. */
export const drawerApprovalHints: Readonly<Record<string, { single: string; group: string }>> = {
  pending: { single: 'home.approvalWarning', group: 'home.groupApprovalWarning' },
  cancelled: {
    single: 'workorderDetail.approvalCancelled',
    group: 'workorderDetail.approvalGroupCancelledHint',
  },
  returned_to_submitter: {
    single: 'workorderDetail.approvalReturnedHint',
    group: 'workorderDetail.approvalGroupReturnedHint',
  },
}

/** The work order detail, by `detailApprovalStatus`. */
export const detailApprovalLabels: Labels = {
  pending: { key: 'approval.statusInProgress', tone: tones.pending },
  approved: { key: 'approval.statusApproved', tone: tones.approved },
  rejected: { key: 'approval.rejectedDisplay', tone: tones.rejected },
  cancelled: { key: 'approval.statusCancelled', tone: tones.cancelled },
  returned_to_submitter: { key: 'approval.statusReturnedToSubmitter', tone: tones.returned_to_submitter },
  returned_to_node: { key: 'approval.statusReturnedToNode', tone: tones.returned_to_node },
}

/** The pill on the cards of the task center, by `approvalStatus`; other words draw no text. */
export const cardApprovalLabels: Labels = {
  ...detailApprovalLabels,
  approved: { key: 'approval.approved', tone: tones.approved },
  cancelled: { key: 'approval.cancelled', tone: tones.cancelled },
}

/** Steps on the cards of the task center. */
export const cardStepLabels: Labels = {
  pending: { key: 'approval.stepPending', tone: tones.pending },
  approved: { key: 'approval.stepApproved', tone: tones.approved },
  rejected: { key: 'approval.stepRejected', tone: tones.rejected },
  cancelled: { tone: tones.cancelled },
  returned_to_submitter: { text: '已退回', tone: tones.returned_to_submitter },
  returned_to_node: { text: '已退回', tone: tones.returned_to_node },
}

/** Steps on the work order detail (lower-cased words) and the approval detail (`approvalStatus`). */
export const stepLabels: Labels = {
  pending: { key: 'approval.waitingApproval', tone: tones.pending },
  approved: { key: 'approval.stepApproved', tone: tones.approved },
  rejected: { key: 'approval.stepRejected', tone: tones.rejected },
  returned_to_submitter: { key: 'approval.statusReturnedToSubmitter', tone: tones.returned_to_submitter },
  returned_to_node: { key: 'approval.statusReturnedToNode', tone: tones.returned_to_node },
}

/** The record on the approval detail, by `approvalStatus`. */
export const recordLabels: Labels = {
  pending: { key: 'approval.statusPending', tone: tones.pending },
  approved: { key: 'approval.statusApproved', tone: tones.approved },
  rejected: { key: 'approval.statusRejected', tone: tones.rejected },
  cancelled: { key: 'approval.statusCancelled', tone: tones.cancelled },
  returned_to_submitter: { key: 'approval.statusReturnedToSubmitter', tone: tones.returned_to_submitter },
  returned_to_node: { key: 'approval.statusReturnedToNode', tone: tones.returned_to_node },
}

/** The approval list knows four words, exactly as sent. */
export const listLabels: Labels = {
  pending: recordLabels.pending!,
  approved: recordLabels.approved!,
  rejected: recordLabels.rejected!,
  cancelled: recordLabels.cancelled!,
}

/** Steps of a purchase request; without a status a step is pending by colour. */
export const purchaseStepLabels: Labels = {
  pending: { key: 'purchaseRequest.approvalPending', tone: tones.pending },
  approved: { key: 'purchaseRequest.approvalApproved', tone: tones.approved },
  rejected: { key: 'purchaseRequest.approvalRejected', tone: tones.rejected },
  cancelled: { key: 'purchaseRequest.approvalCancelled', tone: tones.cancelled },
}

/** Reports and quotations have `none` for "not submitted" and `returned`; texts by `<namespace>.apStatus_<word>`. */
export const reportApprovalTones: Labels = {
  none: { tone: 'neutral' },
  pending: { tone: 'warning' },
  approved: { tone: 'success' },
  rejected: { tone: 'danger' },
  returned: { tone: 'indigo' },
}
