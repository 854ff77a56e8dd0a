/** The status words of approvals. Words and most colours are shared, the texts differ by screen. */
import { reading, vocabulary, type Word } from './vocabulary'
import { loose, lower } from './word'

const spellings = {
  pending: ['waiting', 'in_progress', 'in-progress', '待审批', '审批中'],
  approved: ['通过', '已通过'],
  rejected: ['拒绝', '已拒绝'],
  cancelled: ['canceled', '撤销', '已撤销'],
  returned_to_submitter: ['退回提交者', '退回申请人'],
  returned_to_node: ['退回节点'],
}
type Status = keyof typeof spellings

const tones = {
  pending: 'warning',
  approved: 'success',
  rejected: 'danger',
  cancelled: 'neutral',
  returned_to_submitter: 'high',
  returned_to_node: 'high',
} as const

/** The words with one screen's texts. Without `sent` they are compared as sent. */
function words<W extends Status>(
  keys: Readonly<Record<W, string>>,
  sent: Partial<Record<Status, readonly string[]>> = {},
): Record<W, Word> {
  const all = (Object.keys(keys) as W[]).map((word): [W, Word] => [
    word,
    { key: keys[word], tone: tones[word], sent: sent[word] },
  ])
  return Object.fromEntries(all) as Record<W, Word>
}

/** What the task center and the approval detail decide by. */
export const approvalStatus = reading(spellings, { form: loose, other: loose })

/** The badge of the work order drawer; other words have none. */
export const drawerApproval = vocabulary(
  words({
    pending: 'home.approvalPending',
    approved: 'home.approvalApproved',
    rejected: 'home.approvalRejected',
    cancelled: 'approval.cancelled',
    returned_to_submitter: 'workorderDetail.approvalReturned',
    returned_to_node: 'workorderDetail.approvalReturnedToNode',
  }),
  { others: 'hidden' },
)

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

const returned = {
  returned_to_submitter: 'approval.statusReturnedToSubmitter',
  returned_to_node: 'approval.statusReturnedToNode',
}

/** The work order detail doesn't take "waiting" and "in progress" for pending. */
export const detailApproval = vocabulary(
  words(
    {
      pending: 'approval.statusInProgress',
      approved: 'approval.statusApproved',
      rejected: 'approval.rejectedDisplay',
      cancelled: 'approval.statusCancelled',
      ...returned,
    },
    { ...spellings, pending: ['待审批', '审批中'] },
  ),
  { form: loose, other: loose },
)

/** The pill on the cards of the task center; other words have none. */
export const cardApproval = vocabulary(
  words(
    {
      pending: 'approval.statusInProgress',
      approved: 'approval.approved',
      rejected: 'approval.rejectedDisplay',
      cancelled: 'approval.cancelled',
      ...returned,
    },
    spellings,
  ),
  { form: loose, other: loose, others: 'hidden' },
)

/** Steps on the cards of the task center. */
export const cardStep = vocabulary(
  words(
    {
      pending: 'approval.stepPending',
      approved: 'approval.stepApproved',
      rejected: 'approval.stepRejected',
      cancelled: 'approval.cancelled',
      returned_to_submitter: 'tasks.statusReturned',
      returned_to_node: 'tasks.statusReturned',
    },
    spellings,
  ),
  { form: loose, other: loose },
)

const steps = {
  pending: 'approval.waitingApproval',
  approved: 'approval.stepApproved',
  rejected: 'approval.stepRejected',
  ...returned,
}
/** Steps on the work order detail. */
export const detailStep = vocabulary(words(steps), { form: lower, other: lower })
/** Steps on the approval detail. */
export const recordStep = vocabulary(words({ ...steps, cancelled: 'approval.stepCancelled' }, spellings), {
  form: loose,
  other: loose,
})

const decided = {
  pending: 'approval.statusPending',
  approved: 'approval.statusApproved',
  rejected: 'approval.statusRejected',
  cancelled: 'approval.statusCancelled',
}
/** The record on the approval detail. */
export const recordApproval = vocabulary(words({ ...decided, ...returned }, spellings), {
  form: loose,
  other: loose,
})
/** The approval list compares the words exactly as sent. */
export const listApproval = vocabulary(words({ ...decided, ...returned }))

/** Steps of a purchase request; without a status a step is pending. */
export const purchaseStep = vocabulary(
  words({
    pending: 'purchaseRequest.approvalPending',
    approved: 'purchaseRequest.approvalApproved',
    rejected: 'purchaseRequest.approvalRejected',
    cancelled: 'purchaseRequest.approvalCancelled',
    returned_to_submitter: 'purchaseRequest.statusReturned',
    returned_to_node: 'purchaseRequest.statusReturned',
  }),
  { empty: 'pending' },
)

/** Aggregate reports; `none` is "not submitted". */
export const reportApproval = vocabulary(
  {
    none: { key: 'aggregateReportMobile.apStatus_none' },
    pending: { key: 'aggregateReportMobile.apStatus_pending', tone: 'warning' },
    processing: { key: 'aggregateReportMobile.apStatus_processing' },
    approved: { key: 'aggregateReportMobile.apStatus_approved', tone: 'success' },
    rejected: { key: 'aggregateReportMobile.apStatus_rejected', tone: 'danger' },
    returned: {
      key: 'aggregateReportMobile.apStatus_returned',
      tone: 'indigo',
      sent: ['returned_to_submitter', 'returned_to_node'],
    },
    cancelled: { key: 'aggregateReportMobile.apStatus_cancelled' },
    skipped: { key: 'aggregateReportMobile.apStatus_skipped' },
  },
  { empty: 'none' },
)

export const quotationApproval = vocabulary(
  {
    none: { key: 'quotationView.apStatus_none' },
    pending: { key: 'quotationView.apStatus_pending', tone: 'warning' },
    approved: { key: 'quotationView.apStatus_approved', tone: 'success' },
    rejected: { key: 'quotationView.apStatus_rejected', tone: 'danger' },
    returned: { key: 'quotationView.apStatus_returned', tone: 'indigo', sent: ['returned_to_node'] },
    returned_to_submitter: { key: 'quotationView.apStatus_returned_to_submitter' },
    cancelled: { key: 'quotationView.apStatus_cancelled' },
  },
  { empty: 'none' },
)
