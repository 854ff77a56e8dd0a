/**
 * The way of an approval, whatever it is about: from its submission through its steps, back and forth, and who hears of
 * it. What then happens to the thing itself stands in `approval-outcomes.ts`.
 */
import type { ApprovalRecord, ApprovalStep } from '@/types'
import { follow } from './approval-outcomes'
import {
  approversOf,
  createApproval,
  isOpen,
  keepEarlier,
  nextRecordId,
  stepFor,
  stepsNow,
  type Approver,
} from './data/approvals'
import { now } from './data/clock'
import { Refusal, textOf, type Ask } from './http'
import type { World } from './world'

/**
 * Gives the step that waits for this person, or refuses with 409. The callers write their decision
 * into the step they get, so they call this before they change anything.
 */
function requireTurn({ var: { person } }: Ask, record: ApprovalRecord): ApprovalStep {
  const step = stepFor(record, person.user_id)
  if (!step) throw new Refusal(409, 'approval.not_your_turn', '当前步骤不由您审批')
  // Whoever approved step 1 can't approve step 2 of the same record as well. Steps that were
  // reopened are pending again and don't count.
  const isSecondTime = record.steps!.some(
    (one) =>
      one.approver_id === person.user_id && one.step_number! < step.step_number! && one.status === 'approved',
  )
  if (isSecondTime) {
    throw new Refusal(409, 'approval.decided_before', '您已审批过前面的步骤，请由另一位审批人处理')
  }
  return step
}

function requireOwn({ var: { person } }: Ask, record: ApprovalRecord) {
  if (record.created_by !== person.user_id) {
    throw new Refusal(403, 'approval.not_submitter', '只有提交人可以操作')
  }
}

export interface Submission {
  business_type: string
  business_id: string
  business_title?: string
  /** One of those who may approve, unless told. */
  approvers?: Approver[]
}

/**
 * Records are changed in place, and the world serves only to notify. A new state goes through
 * change, so that the thing under approval follows it.
 */
export function approvalFlow(world: World) {
  /** The server tells everybody, also the one who acted. */
  const tell = (ask: Ask, userIds: unknown[], type: string, record: ApprovalRecord, note?: string) => {
    const { company, person } = ask.var
    // The set lets a person who is both reader and actor hear of it once. Ids that belong to
    // nobody in the company are skipped.
    for (const id of new Set([...userIds, person.user_id])) {
      const reader = company.people.find((one) => one.user_id === id)
      if (reader) world.notify(company, reader, type, { record, actor: person.display_name, note })
    }
  }
  /** The next step hears of it as if it had just been handed in. */
  const passOn = ({ var: { company } }: Ask, record: ApprovalRecord) => {
    // Names the submitter as actor, not the one who has just approved. Unlike tell, it expects
    // each approver to be among the company's people.
    for (const id of approversNow(record)) {
      const reader = company.people.find((one) => one.user_id === id)!
      world.notify(company, reader, 'approval_submit', { record, actor: textOf(record.created_by_name) })
    }
  }
  const approversNow = (record: ApprovalRecord) => stepsNow(record).map((one) => one.approver_id)

  // The fields are set first, because follow hands the record's new status on to the thing itself.
  const change = ({ var: { company } }: Ask, record: ApprovalRecord, fields: Partial<ApprovalRecord>) => {
    Object.assign(record, fields)
    follow(company, record)
    return record
  }

  /** Starts the steps again from the given one. What was said so far stays in the history. */
  const reopen = (ask: Ask, record: ApprovalRecord, step: number, status: string) => {
    // Sent back from step 3 to step 2, steps 2 and 3 wait again while step 1 keeps its approval.
    const again = record.steps!.filter((one) => one.step_number! >= step)
    // Has to come before the reset, which clears the approved_at that tells decided steps from
    // those nobody got to.
    keepEarlier(
      record,
      again.filter((one) => one.approved_at),
    )
    again.forEach((one) => Object.assign(one, { status: 'pending', approved_at: undefined, comments: '' }))
    return change(ask, record, { status, current_step: step, completed_at: null })
  }

  return {
    submit(ask: Ask, { approvers, ...about }: Submission): ApprovalRecord {
      const { company, person } = ask.var
      // One open approval for each business_id; the business type is not compared.
      if (company.approvals.some((one) => one.business_id === about.business_id && isOpen(one))) {
        throw new Refusal(409, 'approval.already_pending', '审批已提交，正在等待处理')
      }
      // By default the first possible approver other than the submitter. A list that is passed in
      // is taken as it is, even an empty one.
      const others = approversOf(company.people).filter((one) => one !== person)
      const record = createApproval({
        ...about,
        business_title: about.business_title || `审批：${about.business_id}`,
        record_id: nextRecordId(company),
        submitter: person,
        approvers: approvers ?? others.slice(0, 1),
      })
      company.approvals.push(record)
      tell(ask, approversNow(record), 'approval_submit', record)
      // No field changes here, but the thing under approval still has to learn the status of its
      // new record.
      return change(ask, record, {})
    },

    /** Decides the step that waits for the person. */
    decide(ask: Ask, record: ApprovalRecord, status: 'approved' | 'rejected', comments: string) {
      Object.assign(requireTurn(ask, record), { status, comments, approved_at: now() })
      // Looked up after the person's own decision is written, so what is left are the others who
      // still wait in this step.
      const open = stepsNow(record).filter((one) => one.status === 'pending')
      // Where all must approve, the first of two approvals ends here: the record stays as it is
      // and nobody is told. A rejection never waits for the others.
      if (status === 'approved' && open.length && open[0]!.approve_mode === 'all') return record
      open.forEach((one) => (one.status = 'cancelled'))
      // At step 1 of 2 the record stays pending and moves to step 2; at step 2 of 2 it falls
      // through and is closed. The step moves before passOn, which looks up the approvers in the
      // record.
      if (status === 'approved' && record.current_step! < record.total_steps!) {
        change(ask, record, { status: 'pending', current_step: record.current_step! + 1 })
        passOn(ask, record)
        // With no ids given, only the person who approved hears of this. The submitter is told
        // when the last step is approved or when one is rejected.
        tell(ask, [], 'approval_approved', record, comments)
        return record
      }
      tell(ask, [record.created_by], `approval_${status}`, record, comments)
      return change(ask, record, { status, completed_at: now() })
    },

    /** To an earlier step, or with level 0 to the one who asked. */
    sendBack(ask: Ask, record: ApprovalRecord, level: number, reason: string) {
      const step = requireTurn(ask, record)
      // From step 3 the way leads to 2, 1 or 0; from step 1 only to the submitter.
      if (level >= record.current_step!) throw new Refusal(422, 'approval.invalid_target', '不能退回到该步骤')
      const status = level ? 'returned_to_node' : 'returned_to_submitter'
      // Written before reopen, which passes on to the history only steps that have an approved_at.
      // The reason also goes into the record, since reopen empties the comments of the steps it
      // resets.
      Object.assign(step, { status, comments: reason, approved_at: now() })
      Object.assign(record, { return_reason: reason, returned_by_name: ask.var.person.display_name })
      if (level) reopen(ask, record, level, status)
      else change(ask, record, { status })
      // Read after reopen, when current_step is already the earlier one. With level 0 the steps
      // stay untouched until the submitter hands the record in again.
      const readers = level ? approversNow(record) : [record.created_by]
      tell(ask, readers, level ? 'approval_return_to_node' : 'approval_returned', record, reason)
      return record
    },

    withdraw(ask: Ask, record: ApprovalRecord) {
      requireOwn(ask, record)
      if (!isOpen(record)) throw new Refusal(409, 'approval.invalid_status', '当前状态不能撤回')
      // The approvers are looked up and told while the record still has its open status.
      tell(ask, approversNow(record), 'approval_cancelled', record)
      return change(ask, record, { status: 'cancelled' })
    },

    resubmit(ask: Ask, record: ApprovalRecord, note: string) {
      requireOwn(ask, record)
      // Only what was withdrawn or sent back to the submitter can go round again; a rejected
      // record is refused.
      if (record.status !== 'cancelled' && record.status !== 'returned_to_submitter') {
        throw new Refusal(409, 'approval.invalid_status', '当前状态不能重新提交')
      }
      // Starting from step 1 resets the whole way, also steps approved in the last round. Their
      // decisions go to the history before the entry for this new submission does.
      reopen(ask, record, 1, 'pending')
      keepEarlier(record, [
        {
          step_id: `${record.record_id}-N${Date.now()}`,
          step_name: '重新提交',
          approver_id: textOf(record.created_by),
          approver_name: textOf(record.created_by_name),
          status: 'pending',
          created_at: now(),
          comments: note,
        },
      ])
      tell(ask, approversNow(record), 'approval_resubmitted', record)
      return record
    },
  }
}
