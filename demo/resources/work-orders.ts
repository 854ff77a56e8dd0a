import { Hono } from 'hono'
import type { Attachment, WorkOrder } from '@/types'
import { now } from '../data/clock'
import { childrenOf, groupIds, groupView, mayBegin, orderView } from '../order-view'
import { contains, find, need, notFound, paged, readBody, Refusal, sorted, textOf } from '../http'
import type { Ask, Env } from '../http'
import type { World } from '../world'
import { receiveFile } from './files'

/** Words that older screens send, with the ones that are stored. */
const typeWords: Record<string, string> = { corrective: '故障维修', inspection: '定期检查' }
const storedType = (type: unknown) => typeWords[textOf(type)] ?? textOf(type)

/** The steps of an order's life. What isn't listed is refused. */
const nextSteps: Record<string, string[]> = {
  pending: ['in-progress', 'cancelled'],
  'in-progress': ['in-progress', 'completed', 'cancelled'],
  completed: ['rated'],
}

const priorityWords: Record<string, string> = { low: '低', medium: '中', high: '高', urgent: '紧急' }
/** Screens send a code in any case; orders carry the company's word for it. */
const storedPriority = (sent: unknown) => priorityWords[textOf(sent).toLowerCase()] ?? '中'

export const orderOf = (ask: Ask, id = ask.req.param('id')!) =>
  find(ask.var.company.orders, 'work_order_id', id, '工单')

function listed(ask: Ask) {
  const { company } = ask.var
  const { search, status, type, equipment_id, assigned_to, unassigned, include_hierarchy_children } =
    ask.req.query()
  return company.orders
    .filter(
      (one) => include_hierarchy_children === 'true' || unassigned === 'true' || !one.hierarchy_group_id,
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

function setStatus(ask: Ask, order: WorkOrder, status: string) {
  if (!mayBegin(ask.var.company, order)) {
    throw new Refusal(409, 'workorder.approval_required', '工单尚未通过审批')
  }
  if (!nextSteps[order.status!]?.includes(status)) {
    throw new Refusal(409, 'workorder.invalid_status', `当前状态不能改为 ${status}`)
  }
  order.status = status
  if (status === 'in-progress') order.started_at ??= now()
  if (status === 'completed') order.completed_at = now()
}

export const workOrders = (world: World) =>
  new Hono<Env>()
    .get('/', (ask) => ask.json(paged(ask, sorted(ask, listed(ask), 'created_at'))))
    .post('/', async (ask) => {
      need(ask, 'mobile:report:issue', 'workorder:create')
      const { company, person } = ask.var
      const body = await readBody(ask)
      const title = textOf(body.title)
      if (!title) throw new Refusal(422, 'workorder.title_required', '请填写标题')
      const equipment = find(company.equipment, 'equipment_id', textOf(body.equipment_id), '设备')
      const assignee = company.people.find((one) => one.user_id === body.assigned_to)
      const last = company.orders
        .map((one) => one.work_order_id)
        .sort()
        .at(-1)!
      const order: WorkOrder = {
        work_order_id: `${last.slice(0, -4)}${String(Number(last.slice(-4)) + 1).padStart(4, '0')}`,
        title,
        type: storedType(body.type) || '故障维修',
        description: textOf(body.description),
        priority: storedPriority(body.priority),
        status: 'pending',
        created_at: now(),
        created_by: person.user_id,
        assigned_to: assignee?.user_id,
        assigned_to_name: assignee?.display_name,
        assignee_name: assignee?.display_name,
        equipment_id: equipment.equipment_id,
        equipment_name: equipment.name,
        equipment_name_i18n: equipment.name_i18n,
        equipment_type_name: equipment.equipment_type_name,
        equipment_type_name_i18n: equipment.equipment_type_name_i18n,
        equipment_model_name: equipment.model,
        location: equipment.location_name,
        customer_name: equipment.customer_name,
      }
      company.orders.unshift(order)
      return ask.json({ ...order, approval_required: false, message: '工单已创建' }, 201)
    })
    .get('/hierarchy-groups', (ask) => {
      const { company } = ask.var
      const { search, status, type } = ask.req.query()
      const ids = groupIds(company.orders)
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
    .get('/assignee-options', (ask) => {
      need(ask, 'workorder:assign', 'workorder:update', 'workorder:create')
      const { department_id, include_all, at_datetime } = ask.req.query()
      const all = include_all === 'true' || !department_id
      return ask.json({
        items: ask.var.company.people
          .filter((one) => all || one.department_id === department_id)
          .map(({ user_id, username, display_name, department_id: department }) => {
            return { user_id, username, display_name, department_id: department }
          }),
        dispatch_on_duty_enabled: false,
        filtered_by_on_duty: false,
        at_datetime: at_datetime ?? null,
        department_id: department_id ?? null,
        department_source: department_id ? 'request' : null,
      })
    })
    .get('/:id', (ask) => ask.json(orderView(ask.var.company, orderOf(ask))))
    .put('/:id/status', async (ask) => {
      need(ask, 'mobile:workorder:execute', 'workorder:update')
      const order = orderOf(ask)
      const status = ask.req.query('status') || textOf((await readBody(ask)).status)
      setStatus(ask, order, status)
      return ask.json(orderView(ask.var.company, order))
    })
    .post('/:id/rate', async (ask) => {
      need(ask, 'workorder:rate')
      const order = orderOf(ask)
      const { rating, feedback } = await readBody(ask)
      const stars = Number(rating)
      if (!Number.isInteger(stars) || stars < 1 || stars > 5) {
        throw new Refusal(422, 'workorder.invalid_rating', '请选择 1 到 5 星')
      }
      setStatus(ask, order, 'rated')
      Object.assign(order, { rating: stars, feedback: textOf(feedback) })
      return ask.json(orderView(ask.var.company, order))
    })
    .get('/:id/attachments', (ask) =>
      ask.json(ask.var.company.attachments.get(orderOf(ask).work_order_id) ?? []),
    )
    .post('/:id/attachments', async (ask) => {
      const { work_order_id } = orderOf(ask)
      const { file, fields } = await receiveFile(ask)
      const { attachments } = ask.var.company
      const kept = attachments.get(work_order_id) ?? []
      const attachment: Attachment = {
        id: `ATT-${work_order_id.slice(3)}-${kept.length + 1}`,
        filename: file.name,
        file_type: textOf(fields.type) || 'inspection',
        url: world.keep(file),
        created_at: now(),
      }
      attachments.set(work_order_id, [...kept, attachment])
      return ask.json(attachment, 201)
    })

export const workOrderGroups = () =>
  new Hono<Env>().get('/:id/work-orders', (ask) => {
    const children = childrenOf(ask.var.company, ask.req.param('id'))
    if (!children.length) throw notFound('组合工单')
    return ask.json(children)
  })
