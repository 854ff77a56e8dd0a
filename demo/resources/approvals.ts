import { Hono } from 'hono'
import type { ApprovalRecord } from '@/types'
import { now } from '../data/clock'
import { createApproval } from '../data/approvals'
import { find, need, notFound, paged, readBody, Refusal, sorted, textOf, type Ask, type Env } from '../http'
import type { World } from '../world'

const recordOf = (ask: Ask, id = ask.req.param('id')!) =>
  find(ask.var.company.approvals, 'record_id', id, '审批记录')

/** Orders were approved under two names of the same business. */
const sameBusiness = (type?: string) => (type === 'work_order' ? 'work_order_create' : type)

const recordsOf = (ask: Ask) =>
  ask.var.company.approvals.filter(
    (one) =>
      one.business_id === ask.req.param('business') &&
      one.business_type === sameBusiness(ask.req.param('type')),
  )

const isOpen = (record: ApprovalRecord) => record.status === 'pending' || record.status === 'returned_to_node'
const stepOf = (record: ApprovalRecord) => record.steps![record.current_step! - 1]!
const waitsFor = (record: ApprovalRecord, userId: string) =>
  isOpen(record) && stepOf(record).approver_id === userId

function requireOwn(ask: Ask, record: ApprovalRecord) {
  if (record.created_by !== ask.var.person.user_id) {
    throw new Refusal(403, 'approval.not_submitter', '只有提交人可以操作')
  }
}

export function approvals(world: World) {
  const tell = (ask: Ask, userId: unknown, type: string, record: ApprovalRecord) => {
    const { company, person } = ask.var
    const reader = company.people.find((one) => one.user_id === userId)
    if (reader) world.notify(company, reader, type, { record, actor: person.display_name })
  }

  /** Starts the steps again from the given one. */
  const reopen = (ask: Ask, record: ApprovalRecord, step: number, type: string) => {
    record
      .steps!.slice(step - 1)
      .forEach((one) => Object.assign(one, { status: 'pending', approved_at: undefined }))
    Object.assign(record, { status: 'pending', current_step: step, completed_at: null })
    tell(ask, stepOf(record).approver_id, type, record)
  }

  /** Decides the step that waits for the person. */
  const decide = (ask: Ask, record: ApprovalRecord, status: 'approved' | 'rejected', comments: string) => {
    if (!waitsFor(record, ask.var.person.user_id!)) {
      throw new Refusal(409, 'approval.not_your_turn', '当前步骤不由您审批')
    }
    Object.assign(stepOf(record), { status, comments, approved_at: now() })
    if (status === 'approved' && record.current_step! < record.total_steps!) {
      record.current_step! += 1
      record.status = 'pending'
      tell(ask, stepOf(record).approver_id, 'approval_submit', record)
      return record
    }
    Object.assign(record, { status, completed_at: now() })
    tell(ask, record.created_by, `approval_${status}`, record)
    return record
  }

  const resubmit = (ask: Ask, record: ApprovalRecord) => {
    requireOwn(ask, record)
    if (record.status !== 'cancelled' && record.status !== 'returned_to_submitter') {
      throw new Refusal(409, 'approval.invalid_status', '当前状态不能重新提交')
    }
    reopen(ask, record, 1, 'approval_resubmitted')
    return record
  }

  const mine = (ask: Ask) =>
    ask.var.company.approvals.flatMap((record) => {
      const step = record.steps!.find((one) => one.approver_id === ask.var.person.user_id && one.approved_at)
      return step ? [{ ...record, my_action: step.status, my_approval_time: step.approved_at }] : []
    })
  const waiting = (ask: Ask) =>
    ask.var.company.approvals.filter((one) => waitsFor(one, ask.var.person.user_id!))
  const newest = (ask: Ask, rows: ApprovalRecord[]) => ask.json(paged(ask, sorted(ask, rows, 'created_at')))

  return new Hono<Env>()
    .get('/pending', (ask) => newest(ask, waiting(ask)))
    .get('/my-approved', (ask) => newest(ask, mine(ask)))
    .get('/my-submissions', (ask) =>
      newest(
        ask,
        ask.var.company.approvals.filter((one) => one.created_by === ask.var.person.user_id),
      ),
    )
    .get('/stats', (ask) =>
      ask.json({ pending_count: waiting(ask).length, approved_count: mine(ask).length }),
    )
    .post('/submit', async (ask) => {
      const { company, person } = ask.var
      const { business_type, business_id, business_title } = await readBody(ask)
      if (!textOf(business_type) || !textOf(business_id)) {
        throw new Refusal(422, 'approval.business_required', '缺少审批对象')
      }
      if (company.approvals.some((one) => one.business_id === business_id && isOpen(one))) {
        throw new Refusal(409, 'approval.already_pending', '审批已提交，正在等待处理')
      }
      const managers = company.people.filter(
        (one) => one.permissions.includes('approval:approve') && one !== person,
      )
      const record = createApproval({
        record_id: `APR-${Date.now()}`,
        business_type: textOf(business_type),
        business_id: textOf(business_id),
        business_title: textOf(business_title) || `审批：${textOf(business_id)}`,
        submitter: person,
        approvers: managers.slice(0, 2),
      })
      company.approvals.push(record)
      tell(ask, stepOf(record).approver_id, 'approval_submit', record)
      return ask.json(record, 201)
    })
    .post('/batch-action', async (ask) => {
      need(ask, 'approval:approve')
      const { action, record_ids, comments } = await readBody(ask)
      const status = action === 'approve' ? 'approved' : 'rejected'
      const results = (Array.isArray(record_ids) ? record_ids : []).map((id) => {
        const record_id = textOf(id)
        try {
          const { business_title } = decide(ask, recordOf(ask, record_id), status, textOf(comments))
          return { record_id, business_title, success: true, message: '' }
        } catch (error) {
          if (error instanceof Refusal) return { record_id, success: false, message: error.message }
          throw error
        }
      })
      const succeeded = results.filter((one) => one.success).length
      return ask.json({ succeeded, failed: results.length - succeeded, results })
    })
    .get('/by-business/:type/:business', (ask) => {
      const record = recordsOf(ask).at(-1)
      if (!record) throw notFound('审批记录')
      return ask.json(record)
    })
    .get('/:type/:business/history', (ask) =>
      ask.json(recordsOf(ask).flatMap((one) => one.steps!.filter((step) => step.approved_at))),
    )
    .post('/group/:group/resubmit', (ask) => {
      const group = ask.req.param('group')
      const record = ask.var.company.approvals.findLast((one) => one.business_id === group)
      if (!record) throw notFound('审批记录')
      return ask.json(resubmit(ask, record))
    })
    .get('/:id', (ask) => ask.json(recordOf(ask)))
    .get('/:id/return-targets', (ask) => {
      const record = recordOf(ask)
      const earlier = record.steps!.slice(0, record.current_step! - 1)
      return ask.json({
        targets: [
          { value: 'submitter', label: `申请人 ${textOf(record.created_by_name)}`, node_level: 0 },
          ...earlier.map((one) => ({
            value: `node:${one.step_number}`,
            label: `${one.step_name} ${one.approver_name}`,
            node_level: one.step_number,
          })),
        ],
      })
    })
    .post('/:id/approve', async (ask) => {
      need(ask, 'approval:approve')
      return ask.json(decide(ask, recordOf(ask), 'approved', textOf((await readBody(ask)).comments)))
    })
    .post('/:id/reject', async (ask) => {
      need(ask, 'approval:approve')
      return ask.json(decide(ask, recordOf(ask), 'rejected', textOf((await readBody(ask)).comments)))
    })
    .post('/:id/return', async (ask) => {
      need(ask, 'approval:approve')
      const record = recordOf(ask)
      const { return_target, reason } = await readBody(ask)
      if (!waitsFor(record, ask.var.person.user_id)) {
        throw new Refusal(409, 'approval.not_your_turn', '当前步骤不由您审批')
      }
      const level = Number(/^node:(\d+)$/.exec(textOf(return_target))?.[1] ?? 0)
      if (level >= record.current_step!) throw new Refusal(422, 'approval.invalid_target', '不能退回到该步骤')
      const status = level ? 'returned_to_node' : 'returned_to_submitter'
      Object.assign(stepOf(record), { status, comments: textOf(reason), approved_at: now() })
      Object.assign(record, { return_reason: textOf(reason), returned_by_name: ask.var.person.display_name })
      if (level) reopen(ask, record, level, 'approval_returned')
      else tell(ask, record.created_by, 'approval_returned', record)
      record.status = status
      return ask.json(record)
    })
    .post('/:id/cancel', (ask) => {
      const record = recordOf(ask)
      requireOwn(ask, record)
      if (!isOpen(record)) throw new Refusal(409, 'approval.invalid_status', '当前状态不能撤回')
      record.status = 'cancelled'
      return ask.json(record)
    })
    .post('/:id/resubmit', (ask) => ask.json(resubmit(ask, recordOf(ask))))
}
