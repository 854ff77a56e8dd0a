/**
 * All that people do about an approval. One that nobody answered is looked for before it is sent again. Failures reach
 * the caller.
 */
import { shallowReactive } from 'vue'
import { useSureWrite } from '@/composables/writing/sure-write'
import { isGroup, titleOf, type OrderRecord } from '@/records/orders'
import { emit } from '@/platform/bus'
import type { ApprovalRecord } from '@/types'
import {
  cancelApproval,
  decideApproval,
  getApproval,
  getApprovalByBusiness,
  resubmitApproval,
  resubmitGroupApproval,
  returnApproval,
  submitApproval,
} from '@/utils/api'
import { touch } from '@/utils/navigation/markers'
import { firstText } from '@/utils/server/replies'
import { RequestError } from '@/utils/server/request-error'
import { isStoredUser } from '@/utils/session/current-user'
import { approvalStatus } from '@/vocabulary/approval-status'
import { recordIdOf, resolveRecordId } from './approvals'
import { storeApprovalNoticeSuppression } from './own-actions'

/** What is approved. */
export interface Business {
  type: string
  id: string
  title: string
}
export interface Approval {
  recordId: string
  number?: string
  /** The one that waits. */
  step?: number
  business: Business
  submitter?: string
}

export const approvalOf = (recordId: string, record: ApprovalRecord): Approval => ({
  recordId,
  number: firstText(record, ['approval_no', 'business_no']) || recordId,
  step: record.current_step,
  business: {
    type: record.business_type ?? '',
    id: record.business_id ?? '',
    title: record.business_title ?? '',
  },
  submitter: firstText(record, ['created_by_name', 'created_by']),
})

/** As notices name it. */
export const namesOf = ({ recordId, number, business }: Approval) => ({
  recordId,
  approvalNo: number,
  businessId: business.id,
  businessTitle: business.title,
})

export type Action = 'approve' | 'reject' | 'return' | 'cancel' | 'resubmit'

const underWay = shallowReactive(new Map<string, Action>())
/** What the user has begun about an approval, on whatever screen, as long as nobody has answered. */
export const actionUnderWay = (recordId: string): Action | undefined => underWay.get(recordId)

/**
 * What goes with every action, on one approval or on many: the notices about it don't pop up where it was done, and the
 * screens that show them hear of it. `taken` tells which ones the server has accepted.
 */
export async function acting<R>(
  action: Action,
  approvals: readonly Approval[],
  work: () => Promise<R>,
  taken: (done: R) => readonly Approval[] = () => approvals,
): Promise<R> {
  const idsOf = (those: readonly Approval[]) => those.flatMap(({ recordId }) => recordId || [])
  for (const one of approvals) storeApprovalNoticeSuppression({ ...namesOf(one), action })
  for (const id of idsOf(approvals)) underWay.set(id, action)
  try {
    const done = await work()
    touch('kalvio_workorders_refresh_version')
    emit('approvals-acted', idsOf(taken(done)))
    return done
  } finally {
    for (const id of idsOf(approvals)) underWay.delete(id)
  }
}

/** Outlives the screens: whoever comes back and tries again doesn't do it twice. */
const write = useSureWrite<unknown>()

const act = <R>(
  action: Action,
  approval: Approval,
  send: () => Promise<R>,
  arrived: () => Promise<R | undefined>,
): Promise<R> =>
  acting(
    action,
    [approval],
    () => write(`${action} ${approval.recordId || approval.business.id}`, send, arrived) as Promise<R>,
  )

/** An empty reply is no answer. */
async function answered(reply: Promise<unknown>): Promise<true> {
  if (!(await reply)) throw new RequestError('')
  return true
}

const isSettled = (record: ApprovalRecord) =>
  ['cancelled', 'rejected', 'returned_to_submitter'].includes(approvalStatus.read(record.status))

const once =
  (recordId: string, isDone: (record: ApprovalRecord) => boolean) => async (): Promise<true | undefined> => {
    const record = await getApproval(recordId)
    return record && isDone(record) ? true : undefined
  }

const decide =
  (decision: 'approve' | 'reject', status: string) =>
  (approval: Approval, comments: string): Promise<true> =>
    act(
      decision,
      approval,
      () => answered(decideApproval(approval.recordId, decision, comments)),
      once(approval.recordId, ({ steps }) =>
        (Array.isArray(steps) ? steps : []).some(
          (one) =>
            one.step_number === approval.step &&
            isStoredUser(one.approver_id) &&
            approvalStatus.read(one.status) === status,
        ),
      ),
    )
export const approve = decide('approve', 'approved')
export const reject = decide('reject', 'rejected')

/** Level 0 is the submitter, others are earlier steps. */
export const sendBack = (approval: Approval, target: { value: string; level: number }, reason: string) =>
  act(
    'return',
    approval,
    () => answered(returnApproval(approval.recordId, target.value, reason)),
    once(approval.recordId, ({ status, current_step }) =>
      target.level > 0
        ? approvalStatus.read(status) === 'returned_to_node' && current_step === target.level
        : approvalStatus.read(status) === 'returned_to_submitter',
    ),
  )

export const withdraw = (approval: Approval) =>
  act(
    'cancel',
    approval,
    () => answered(cancelApproval(approval.recordId)),
    once(approval.recordId, ({ status }) => approvalStatus.read(status) === 'cancelled'),
  )

/** The approval under way for a business, undefined when there is none. */
async function approvalUnderWay({ type, id }: Business): Promise<ApprovalRecord | undefined> {
  const reply = await getApprovalByBusiness(type, id)
  const record = Array.isArray(reply) ? reply[0] : reply
  return recordIdOf(record) && !isSettled(record!) ? record : undefined
}

/** Hands something in at an address of its own, such as that of a report. */
export const submit = <R>(
  business: Business,
  send: () => Promise<R>,
  arrived: () => Promise<R | undefined>,
): Promise<R> => act('resubmit', { recordId: '', business }, send, arrived)

/** Hands in again what came back or was withdrawn, by its record. */
export const resubmit = (approval: Approval, note = '') =>
  act(
    'resubmit',
    approval,
    () => answered(resubmitApproval(approval.recordId, note.trim())),
    once(approval.recordId, (record) => !isSettled(record)),
  )

/** Hands in anew what was withdrawn; `earlier` is its record, which the server may use again. */
export const submitAnew = (business: Business, earlier?: Approval) =>
  act(
    'resubmit',
    { recordId: '', ...earlier, business },
    () =>
      answered(
        business.type === 'work_order_group'
          ? resubmitGroupApproval(business.id)
          : submitApproval({
              business_type: business.type,
              business_id: business.id,
              business_title: business.title,
            }),
      ),
    async () => ((await approvalUnderWay(business)) ? true : undefined),
  )

/** The approval behind an order or a group; null when there is none. */
export async function approvalBehind(record: OrderRecord): Promise<Approval | null> {
  const recordId = await resolveRecordId(record)
  return recordId ? { recordId, business: businessOf(record) } : null
}

export const businessOf = (record: OrderRecord): Business => ({
  ...(isGroup(record)
    ? { type: 'work_order_group', id: record.hierarchy_group_id }
    : { type: 'work_order_create', id: String(record.work_order_id ?? '') }),
  title: titleOf(record),
})
