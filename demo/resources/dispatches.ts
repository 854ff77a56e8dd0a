/*
 * Shows the work that other companies have sent and takes the answers to it: pending orders can be
 * accepted or rejected, accepted ones returned. The answering routes all end in answer, which
 * checks the right, finds the dispatch and picks the handler by the name of the action. A handler
 * takes the orders in question from expected, changes them and then tells the sender. The response
 * is the view of the dispatch after the change.
 */
import { Hono } from 'hono'
import { accept, decline } from '../data/dispatches'
import { isDone } from '../data/orders'
import { find, need, readBody, Refusal, textOf, type Ask, type Body, type Env } from '../http'
import type { World } from '../world'
import { personOf } from './people'
import type { Dispatch } from '../data/records'

function dispatchView({ id, from, plan, note, created_at, orders }: Dispatch) {
  // The first order with a response time, and the first rejected one, speak for the whole
  // dispatch. Both fields are undefined while there is none.
  const common = {
    source_tenant_id: from.tenant.tenant_id,
    source_tenant_name: from.tenant.tenant_name,
    dispatch_note: note,
    created_at,
    responded_at: orders.find((one) => one.responded_at)?.responded_at,
    reject_reason: orders.find((one) => one.status === 'rejected')?.reason,
  }
  const views = orders.map(({ source, status }) => {
    const { work_order_id, title, priority, equipment_name } = source
    return {
      source_work_order_id: work_order_id,
      source_work_order_title: title,
      title,
      dispatch_status: status,
      work_order_summary: { work_order_id, title, priority, equipment_name },
    }
  })
  // Without a plan the dispatch is shown flat, as its first order. With one it has a batch id, a
  // list of orders and counts: three pending and one accepted give 3, 1, 0 and a total of 4.
  if (!plan) return { ...common, ...views[0], dispatch_id: id, is_hierarchy: false }
  const count = (status: string) => orders.filter((one) => one.status === status).length
  return {
    ...common,
    batch_dispatch_id: id,
    is_hierarchy: true,
    status_summary: { pending: count('pending'), accepted: count('accepted'), rejected: count('rejected') },
    total_work_orders: orders.length,
    work_orders: views,
  }
}

export const dispatches = (world: World) => {
  /** The orders of the dispatch that the answer is about. */
  const expected = (dispatch: Dispatch, status: string) => {
    // Only orders in the wanted status are touched, so a dispatch with mixed answers can still be
    // answered for the rest. The list is never empty, which the handlers rely on when they take a
    // first order.
    const orders = dispatch.orders.filter((one) => one.status === status)
    if (!orders.length) throw new Refusal(409, 'dispatch.already_answered', '该派单已被处理')
    return orders
  }

  /** Tells whoever sent the work, unless they answered it themselves. */
  const tell = (ask: Ask, { from, orders }: Dispatch, type: string) => {
    const order = orders[0]!.source
    // Whoever created the first order counts as the sender, looked up in the company the work came
    // from. If nobody there has that id, no notice goes out.
    const sender = from.people.find((one) => one.user_id === order.created_by)
    if (sender && sender !== ask.var.person) world.notify(from, sender, type, { order })
  }

  // The keys must match the action names in the routes, because answer calls the entry without
  // checking that it exists.
  const answers: Record<string, (ask: Ask, dispatch: Dispatch, body: Body) => void> = {
    accept(ask, dispatch, body) {
      const { company, person } = ask.var
      // The assignee is optional; without one, accept gets undefined and nobody is notified of an
      // assignment.
      const assignee = textOf(body.assigned_to) ? personOf(company, body.assigned_to) : undefined
      const [first] = accept(company, dispatch, expected(dispatch, 'pending'), assignee)
      if (assignee && assignee !== person) {
        const type = dispatch.plan ? 'work_order_batch_assigned' : 'work_order_assigned'
        world.notify(company, assignee, type, { order: first!, child: first! })
      }
      tell(ask, dispatch, 'dispatch_accepted')
    },
    reject(ask, dispatch, body) {
      // Both arguments are worked out before decline runs, so an answered dispatch or a missing
      // reason is refused with nothing changed.
      decline(expected(dispatch, 'pending'), 'rejected', reasonOf(body.reject_reason))
      tell(ask, dispatch, 'dispatch_rejected')
    },
    return(ask, dispatch, body) {
      const orders = expected(dispatch, 'accepted')
      // One completed order keeps the whole dispatch from being returned, including the orders
      // still open.
      if (orders.some(({ order }) => order && isDone(order))) {
        throw new Refusal(409, 'dispatch.completed', '工单已完成，不能退回')
      }
      decline(orders, 'returned', reasonOf(body.return_reason))
      tell(ask, dispatch, 'dispatch_returned')
    },
  }

  const answer = async (ask: Ask, action: string, id?: string) => {
    need(ask, 'workorder:update')
    const body = await readBody(ask)
    // The group routes pass no id, so theirs comes from the body.
    const dispatch = find(ask.var.company.dispatches, 'id', id ?? textOf(body.batch_dispatch_id), '派单')
    // The handlers run without awaiting anything, so no other request can come between the status
    // check and the change.
    answers[action]!(ask, dispatch, body)
    return ask.json(dispatchView(dispatch))
  }

  return new Hono<Env>()
    .get('/dispatches/pending', (ask) => {
      need(ask, 'workorder:update')
      return ask.json({ items: ask.var.company.dispatches.map(dispatchView) })
    })
    .post('/dispatches/hierarchy-group/:action{accept|reject}', (ask) => answer(ask, ask.req.param('action')))
    .post('/hierarchy-group/return', (ask) => answer(ask, 'return'))
    .post('/dispatches/:id/:action{accept|reject|return}', (ask) =>
      answer(ask, ask.req.param('action'), ask.req.param('id')),
    )
}

function reasonOf(reason: unknown) {
  const text = textOf(reason)
  if (!text) throw new Refusal(422, 'dispatch.reason_required', '请填写原因')
  return text
}
