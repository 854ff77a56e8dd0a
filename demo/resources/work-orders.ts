/*
 * Takes work orders through their life: creating, listing, starting, closing, rating and attaching
 * files, for single orders and for groups. Orders live in company.orders and are changed in place,
 * while the answers are mostly views built from them. A status moves along nextSteps or through
 * close, which also books the labour, and both need the order's approval first. Handlers look
 * orders up with orderOf, which other resources import as well.
 */
import { Hono } from 'hono'
import type { Attachment, WorkOrder } from '@/types'
import { now } from '../data/clock'
import { laborLine } from '../data/order-records'
import { isDone } from '../data/orders'
import { childrenOf, detailView, groupIds, groupView, mayBegin, orderView } from '../data/order-view'
import { contains, find, need, notFound, paged, readBody, Refusal, sorted, textOf } from '../http'
import type { Ask, Body, Env } from '../http'
import { addOrder, storedType } from '../new-order'
import type { World } from '../world'
import { receiveFile } from './files'
import type { Company } from '../data/records'

/** The steps of an order's life. What isn't listed is refused. */
const nextSteps: Record<string, string[]> = {
  pending: ['in-progress', 'cancelled'],
  'in-progress': ['in-progress', 'completed', 'cancelled'],
}

/**
 * Reads the id from the path by default, so routes that use it this way must name their parameter
 * id.
 */
export const orderOf = (ask: Ask, id = ask.req.param('id')!) =>
  find(ask.var.company.orders, 'work_order_id', id, '工单')

function listed(ask: Ask) {
  const { company } = ask.var
  const { search, status, type, equipment_id, assigned_to, unassigned, include_hierarchy_children } =
    ask.req.query()
  // Members of a group are hidden only when include_hierarchy_children is the text "false", and a
  // search for unassigned orders shows them even then. The other filters run on the finished
  // views, so they compare what the client gets to see.
  return company.orders
    .filter(
      (one) => include_hierarchy_children !== 'false' || unassigned === 'true' || !one.hierarchy_group_id,
    )
    .map((one) => orderView(company, one))
    .filter(
      (one) =>
        (!status ||
          (status === 'pending_approval' ? one.approval_status === 'pending' : one.status === status)) &&
        (!type || one.type === storedType(type)) &&
        (!equipment_id || one.equipment_id === equipment_id) &&
        (!assigned_to || one.assigned_to === assigned_to) &&
        (unassigned !== 'true' || !one.assigned_to) &&
        contains(
          search,
          one.title,
          one.work_order_id,
          one.equipment_name,
          one.equipment_id,
          one.customer_name,
        ),
    )
}

function requireApproval(company: Company, order: WorkOrder) {
  if (!mayBegin(company, order)) {
    throw new Refusal(409, 'workorder.approval_required', '工单尚未通过审批')
  }
}

function setStatus(ask: Ask, order: WorkOrder, status: string) {
  requireApproval(ask.var.company, order)
  // A status missing from the table, such as completed, has no next steps, so every change from it
  // is refused. A pending order can't jump to completed either.
  if (!nextSteps[order.status!]?.includes(status)) {
    throw new Refusal(409, 'workorder.invalid_status', `当前状态不能改为 ${status}`)
  }
  order.status = status
  // Going from in-progress to in-progress is allowed, and ??= then keeps the first start, from
  // which close reckons the hours.
  if (status === 'in-progress') order.started_at ??= now()
  if (status === 'completed') order.completed_at = now()
}

const closeReasons = [
  'completed',
  'no_personnel',
  'no_spare_parts',
  'plan_changed',
  'equipment_unavailable',
  'duplicate',
  'other',
]

function closeReason(body: Body) {
  const [close_reason, close_remark] = [textOf(body.close_reason), textOf(body.close_remark)]
  if (!closeReasons.includes(close_reason)) {
    throw new Refusal(422, 'workorder.close_reason_required', '请选择关闭原因')
  }
  if (close_reason === 'other' && !close_remark) {
    throw new Refusal(422, 'workorder.close_remark_required', '请填写补充说明')
  }
  // Only these two fields are handed on, so nothing else in the body reaches the order when close
  // assigns the reason.
  return { close_reason, close_remark }
}

const alreadyClosed = () => new Refusal(409, 'workorder.already_closed', '工单已关闭')

/** Closes the order and books the hours since it began. */
function close(company: Company, order: WorkOrder, reason: Body) {
  // A missing or unreadable start gives NaN and falls back to the present, which ends in the
  // minimum of half an hour below.
  const begun = Date.parse(textOf(order.started_at)) || Date.now()
  // 1,800,000 milliseconds are half an hour, so the time is rounded to half hours: 100 minutes are
  // 3.33 of them, rounded to 3, which makes 1.5 hours. The result stays between 0.5 and 8.
  const actual_hours = Math.min(8, Math.max(0.5, Math.round((Date.now() - begun) / 1_800_000) / 2))
  const closed = { status: 'completed', draft_completed: false, completed_at: now(), actual_hours }
  // Has to come before laborLine, which is given the order and should find the hours on it. An
  // empty reason adds nothing.
  Object.assign(order, closed, reason)
  const lines = company.costs.get(order.work_order_id) ?? []
  company.costs.set(order.work_order_id, [laborLine(order), ...lines])
}

export const workOrders = (world: World) =>
  new Hono<Env>()
    .get('/', (ask) => ask.json(paged(ask, sorted(ask, listed(ask), 'created_at'))))
    .post('/', async (ask) => {
      need(ask, 'mobile:report:issue', 'workorder:create')
      const body = await readBody(ask)
      if (!textOf(body.title)) throw new Refusal(422, 'workorder.title_required', '请填写标题')
      // Title and equipment are settled before addOrder, so a refused request creates no order.
      const equipment = find(ask.var.company.equipment, 'equipment_id', textOf(body.equipment_id), '设备')
      const order = addOrder(ask, equipment, body)
      return ask.json({ ...order, approval_required: false, message: '工单已创建' }, 201)
    })
    .get('/hierarchy-groups', (ask) => {
      const { company } = ask.var
      const { search, status, type } = ask.req.query()
      const ids = groupIds(company.orders)
      // Groups are filtered by their views. Approval and type belong to the group, but any other
      // status matches as soon as one child has it, so a group may turn up under several statuses.
      const groups = ids
        .map((id) => groupView(company, id))
        .filter(
          (one) =>
            (!status ||
              (status === 'pending_approval'
                ? one.approval_status === 'pending'
                : one.work_orders!.some((child) => child.status === status))) &&
            (!type || one.type === storedType(type)) &&
            contains(search, one.hierarchy_group_id, one.hierarchy_plan_name, one.work_orders![0]!.title),
        )
      const { items, total, total_pages, page } = paged(ask, sorted(ask, groups, 'created_at'))
      return ask.json({ groups: items, total_groups: total, total_pages, page })
    })
    .post('/batch-update-hierarchy', async (ask) => {
      need(ask, 'workorder:update')
      const { company } = ask.var
      const { hierarchy_group_id, work_order_ids, ...body } = await readBody(ask)
      const orders = company.orders.filter((one) => one.hierarchy_group_id === hierarchy_group_id)
      if (!orders.length) throw notFound('组合工单')
      // Only pending and in-progress members are closed; finished ones keep their times and
      // reasons. A group with none left open is answered as already closed.
      const open = orders.filter((one) => ['pending', 'in-progress'].includes(one.status!))
      if (!open.length) throw alreadyClosed()
      // The reason and the approval are both checked before the first order is closed, so a
      // refusal leaves the whole group unchanged.
      const reason = closeReason(body)
      const chosen = Array.isArray(work_order_ids) ? work_order_ids : []
      requireApproval(company, open[0]!)
      // Every open order is closed, but only the chosen ones carry the reason. With three open and
      // one chosen, updated_count is 3 and a single order gets close_reason.
      open.forEach((one) => close(company, one, chosen.includes(one.work_order_id) ? reason : {}))
      return ask.json({ updated_count: open.length })
    })
    .get('/:id', (ask) => ask.json(detailView(ask.var.company, orderOf(ask))))
    .put('/:id/status', async (ask) => {
      need(ask, 'mobile:workorder:execute', 'workorder:update')
      const order = orderOf(ask)
      // The query goes first, and the body is read only when the query names no status.
      const status = ask.req.query('status') || textOf((await readBody(ask)).status)
      setStatus(ask, order, status)
      return ask.json(orderView(ask.var.company, order))
    })
    .post('/:id/close', async (ask) => {
      need(ask, 'workorder:update')
      const { company } = ask.var
      const order = orderOf(ask)
      const reason = closeReason(await readBody(ask))
      requireApproval(company, order)
      // Tells an order that hasn't begun from one that is over; whatever is neither pending nor
      // in-progress is answered as closed.
      if (order.status === 'pending') throw new Refusal(409, 'workorder.not_started', '工单尚未开始')
      if (order.status !== 'in-progress') throw alreadyClosed()
      close(company, order, reason)
      return ask.json(orderView(company, order))
    })
    .post('/:id/rate', async (ask) => {
      need(ask, 'workorder:rate')
      const order = orderOf(ask)
      const { rating, feedback } = await readBody(ask)
      const stars = Number(rating)
      // The text "4" passes, since it was converted to a number, while 4.5, 0 and a missing rating
      // are refused.
      if (!Number.isInteger(stars) || stars < 1 || stars > 5) {
        throw new Refusal(422, 'workorder.invalid_rating', '请选择 1 到 5 星')
      }
      // The app looks for these words in the message.
      if (order.rating) throw new Refusal(400, 'already_rated', 'already_rated: 工单已评价')
      if (!isDone(order)) throw new Refusal(400, 'not_completed', 'not_completed: 工单未完成，不能评价')
      // The status moves on to rated, and the stored rating is what refuses a second one above.
      Object.assign(order, { status: 'rated', rating: stars, feedback: textOf(feedback), rated_at: now() })
      return ask.json(orderView(ask.var.company, order))
    })
    .get('/:id/attachments', (ask) =>
      ask.json(ask.var.company.attachments.get(orderOf(ask).work_order_id) ?? []),
    )
    .post('/:id/attachments', async (ask) => {
      const { work_order_id } = orderOf(ask)
      const { file, fields } = await receiveFile(ask)
      const { attachments } = ask.var.company
      // Read after the upload has been awaited. Nothing is awaited between here and the set below,
      // so two uploads at once can't overwrite each other's entry.
      const kept = attachments.get(work_order_id) ?? []
      // The id counts on from the files already kept: the third file of WO-17 becomes ATT-17-3.
      const attachment: Attachment = {
        id: `ATT-${work_order_id.slice(3)}-${kept.length + 1}`,
        filename: file.name,
        file_type: textOf(fields.type) || 'inspection',
        content_type: file.type,
        url: world.keep(file),
        created_at: now(),
      }
      attachments.set(work_order_id, [...kept, attachment])
      return ask.json(attachment, 201)
    })

export const workOrderGroups = () =>
  new Hono<Env>().get('/:id/work-orders', (ask) => {
    // A group exists only through its orders, so an id without children is answered as not found.
    const children = childrenOf(ask.var.company, ask.req.param('id'))
    if (!children.length) throw notFound('组合工单')
    return ask.json(children)
  })
