/*
 * Serves the approval routes: lists and counts for the caller, submitting, deciding, sending back,
 * cancelling and lookups by business or group. Reads work directly on the approvals and orders of
 * the caller's company. Changes are handed to the flow built from the world, so the handlers here
 * only check rights, find the record and unpack the body. Routes match in the order of
 * registration, which is why fixed paths such as /stats stand before /:id, which would match them
 * too.
 */
import { Hono } from 'hono'
import type { ApprovalRecord } from '@/types'
import { approvalFlow } from '../approval-flow'
import { earlierSteps, stepFor } from '../data/approvals'
import { find, need, notFound, paged, readBody, Refusal, sorted, textOf, type Ask, type Env } from '../http'
import type { World } from '../world'

/**
 * The id comes from the route unless the caller gives one, as the batch does with ids from its
 * body. On a route without :id the default would be undefined.
 */
const recordOf = (ask: Ask, id = ask.req.param('id')!) =>
  find(ask.var.company.approvals, 'record_id', id, '审批记录')

/** Orders were approved under two names of the same business. */
const sameBusiness = (type?: string) => (type === 'work_order' ? 'work_order_create' : type)

/**
 * Both sides pass through sameBusiness, so asking for work_order also finds records kept as
 * work_order_create, and the other way round. The stored order is kept, and no match gives an
 * empty list rather than a refusal.
 */
const recordsOf = (ask: Ask) =>
  ask.var.company.approvals.filter(
    (one) =>
      one.business_id === ask.req.param('business') &&
      sameBusiness(one.business_type) === sameBusiness(ask.req.param('type')),
  )

/** What was said, round by round. Purchase requests show the steps ahead too. */
const historyOf = (record: ApprovalRecord) => [
  ...earlierSteps(record),
  ...record.steps!.filter((one) => one.approved_at || record.business_type === 'purchase_request'),
]

/** Those who approve see everything, others what they asked for. */
function requireInsight({ var: { person } }: Ask, record: ApprovalRecord) {
  // Being named as approver in a step is not enough here: only the submitter or a holder of the
  // right gets past.
  if (record.created_by !== person.user_id && !person.permissions.includes('approval:approve')) {
    throw new Refusal(403, 'approval.not_yours', '您没有查看此审批的权限')
  }
}

export function approvals(world: World) {
  const flow = approvalFlow(world)

  // One row for each record in which the caller has acted, however many steps they took in it.
  const mine = (ask: Ask) =>
    ask.var.company.approvals.flatMap((record) => {
      // Earlier steps come first, so searching from the end finds the caller's latest action.
      // Someone who approved in an earlier round and rejected in the current one is listed once,
      // as rejected. Steps without a time are still open and do not count.
      const step = [...earlierSteps(record), ...record.steps!].findLast(
        (one) => one.approver_id === ask.var.person.user_id && one.approved_at,
      )
      // The empty array makes flatMap drop the record. The spread makes a copy, so the two
      // personal fields never reach the stored record.
      return step ? [{ ...record, my_action: step.status, my_approval_time: step.approved_at }] : []
    })
  const waiting = (ask: Ask) =>
    ask.var.company.approvals.filter((one) => stepFor(one, ask.var.person.user_id))
  // Sorting comes before paging, otherwise rows would be in order only within their page. The
  // field must exist on the rows: my_approval_time does so only on those from mine.
  const newest = (ask: Ask, rows: ApprovalRecord[], field = 'created_at') =>
    ask.json(paged(ask, sorted(ask, rows, field)))

  // The right is checked first, then the record is looked up, and only then is the body read for
  // its comments.
  const decide = async (ask: Ask, status: 'approved' | 'rejected') => {
    need(ask, 'approval:approve')
    return ask.json(flow.decide(ask, recordOf(ask), status, textOf((await readBody(ask)).comments)))
  }

  return new Hono<Env>()
    .get('/pending', (ask) => newest(ask, waiting(ask)))
    .get('/my-approved', (ask) => newest(ask, mine(ask), 'my_approval_time'))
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
      const body = await readBody(ask)
      const [business_type, business_id] = [textOf(body.business_type), textOf(body.business_id)]
      // The title is optional and goes to the flow as it is; type and id are needed to say what is
      // to be approved.
      if (!business_type || !business_id) {
        throw new Refusal(422, 'approval.business_required', '缺少审批对象')
      }
      const business_title = textOf(body.business_title)
      return ask.json(flow.submit(ask, { business_type, business_id, business_title }), 201)
    })
    .post('/batch-action', async (ask) => {
      // Checked once for the whole batch, before a record is touched, so a caller without the
      // right gets one refusal instead of a list of failures.
      need(ask, 'approval:approve')
      const { action, record_ids, comments } = await readBody(ask)
      const status = action === 'approve' ? 'approved' : 'rejected'
      // Anything but an array counts as an empty batch and answers with zeros. Ids are handled one
      // after the other, so an id given twice meets, the second time, the state that the first
      // decision left.
      const results = (Array.isArray(record_ids) ? record_ids : []).map((id) => {
        const record_id = textOf(id)
        // This plain search yields undefined for an unknown id, so the result can name the record
        // without throwing. The lookup that may refuse happens inside the try.
        const record = ask.var.company.approvals.find((one) => one.record_id === record_id)
        const about = { record_id, business_title: record?.business_title }
        try {
          flow.decide(ask, recordOf(ask, record_id), status, textOf(comments))
          return { ...about, success: true, message: '' }
        } catch (error) {
          // A refusal becomes a failed entry and the batch goes on. Other errors end the request,
          // and decisions already made are not undone here.
          if (error instanceof Refusal) return { ...about, success: false, message: error.message }
          throw error
        }
      })
      // Three ids with one refused give succeeded 2 and failed 1.
      const succeeded = results.filter((one) => one.success).length
      return ask.json({ succeeded, failed: results.length - succeeded, results })
    })
    .get('/by-business/:type/:business', (ask) => {
      // The last match in stored order stands for the business; an empty list gives undefined and
      // so a 404.
      const record = recordsOf(ask).at(-1)
      if (!record) throw notFound('审批记录')
      return ask.json(record)
    })
    .get('/:type/:business/history', (ask) => ask.json(recordsOf(ask).flatMap(historyOf)))
    .get('/group/:group', (ask) => {
      const group = ask.req.param('group')
      const orders = ask.var.company.orders.filter((one) => one.hierarchy_group_id === group)
      if (!orders.length) throw notFound('组合工单')
      return ask.json({ work_order_ids: orders.map((one) => one.work_order_id) })
    })
    .post('/group/:group/resubmit', async (ask) => {
      const group = ask.req.param('group')
      // For a group the record carries the group id as its business_id. The last one is taken,
      // since a group may have several.
      const record = ask.var.company.approvals.findLast((one) => one.business_id === group)
      if (!record) throw notFound('审批记录')
      return ask.json(flow.resubmit(ask, record, textOf((await readBody(ask)).comment)))
    })
    .get('/:id', (ask) => {
      const record = recordOf(ask)
      // This has to follow the lookup, as the check compares the record's submitter with the
      // caller.
      requireInsight(ask, record)
      return ask.json(record)
    })
    .get('/:id/return-targets', (ask) => {
      const record = recordOf(ask)
      // Work can only go back to a step before the current one. With current_step 3, steps 1 and 2
      // are offered as node:1 and node:2, after the submitter at level 0.
      const earlier = record.steps!.filter((one) => one.step_number! < record.current_step!)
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
    .post('/:id/approve', (ask) => decide(ask, 'approved'))
    .post('/:id/reject', (ask) => decide(ask, 'rejected'))
    .post('/:id/return', async (ask) => {
      need(ask, 'approval:approve')
      const { return_target, reason } = await readBody(ask)
      // Reads back the values offered by return-targets: node:2 gives 2, while submitter does not
      // match the pattern and gives 0, the level of the submitter.
      const level = Number(/^node:(\d+)$/.exec(textOf(return_target))?.[1] ?? 0)
      return ask.json(flow.sendBack(ask, recordOf(ask), level, textOf(reason)))
    })
    .post('/:id/cancel', (ask) => ask.json(flow.withdraw(ask, recordOf(ask))))
    .post('/:id/resubmit', async (ask) =>
      ask.json(flow.resubmit(ask, recordOf(ask), textOf((await readBody(ask)).comment))),
    )
}
