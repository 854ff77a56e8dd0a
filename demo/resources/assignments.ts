/** Who may be given which work, and giving it to them. */
import { Hono } from 'hono'
import type { WorkOrder } from '@/types'
import { checkQualification } from '../data/certificates'
import { assignment } from '../data/orders'
import { isOnDuty, plant, type Person } from '../data/people'
import { need, notFound, readBody, Refusal, textOf, type Ask, type Env } from '../http'
import { orderView } from '../data/order-view'
import type { World } from '../world'
import { personOf, userOption } from './people'
import { orderOf } from './work-orders'
import type { Company } from '../data/records'

/**
 * Gives one entry per order, in the same order, with undefined where the equipment is not found.
 * Orders on equipment of the same type repeat that type.
 */
const typesOf = ({ equipment }: Company, orders: WorkOrder[]) =>
  orders.map((order) => equipment.find((one) => one.equipment_id === order.equipment_id)?.equipment_type_id)

/**
 * Takes the group id from a query or a body alike, hence unknown. It never returns an empty list,
 * so callers may rely on a first order.
 */
function ordersOf(ask: Ask, group: unknown) {
  const orders = ask.var.company.orders.filter((one) => one.hierarchy_group_id === textOf(group))
  if (!orders.length) throw notFound('组合工单')
  return orders
}

/** Gives out work that nobody has yet. To do it again for the same person changes nothing. */
function assign(company: Company, orders: WorkOrder[], person: Person) {
  // All orders are checked before one is written. If two of three are free and the third belongs
  // to someone else, the whole group is refused and none changes.
  const taken = orders.find((one) => one.assigned_to && one.assigned_to !== person.user_id)
  if (taken) {
    throw new Refusal(409, 'workorder.already_assigned', `工单已分配给${taken.assigned_to_name}`)
  }
  // A missing qualification stops the work only where enforcement is block; otherwise the
  // assignment goes ahead.
  const { enforcement, qualified, message } = checkQualification(person, typesOf(company, orders))
  if (!qualified && enforcement === 'block') throw new Refusal(409, 'qualification.missing', message)
  // Writes into the stored orders themselves, so nothing has to be saved afterwards. The
  // assignment is made anew for each order, so they do not share one object.
  orders.forEach((one) => Object.assign(one, assignment(person)))
}

export const qualifications = () =>
  new Hono<Env>().get('/check', (ask) => {
    need(ask, 'workorder:assign', 'workorder:update')
    const { user_id, work_order_id, hierarchy_group_id } = ask.req.query()
    const { company } = ask.var
    // The group wins when both ids are given.
    const orders = hierarchy_group_id ? ordersOf(ask, hierarchy_group_id) : [orderOf(ask, work_order_id)]
    return ask.json(checkQualification(personOf(company, user_id), typesOf(company, orders)))
  })

export function assignments(world: World) {
  // Nobody is notified of work they gave themselves. The test compares the person objects, not
  // their ids. The same order is passed as order and child, for single and batch notices alike.
  const tell = (ask: Ask, person: Person, order: WorkOrder, type: string) => {
    if (person !== ask.var.person) world.notify(ask.var.company, person, type, { order, child: order })
  }
  return new Hono<Env>()
    .get('/assignee-options', (ask) => {
      need(ask, 'workorder:assign', 'workorder:update', 'workorder:create')
      const { company } = ask.var
      const { department_id, include_all, at_datetime } = ask.req.query()
      // Only the plant plans its shifts here.
      const planned = company.tenant === plant
      // The query holds text, so only the exact word true counts. It lifts both filters below: the
      // plant normally lists the people on duty in the chosen department, but with include_all
      // everybody. Companies without planned shifts are filtered by department alone.
      const all = include_all === 'true'
      return ask.json({
        items: company.people
          .filter((one) => all || !department_id || one.department_id === department_id)
          .filter((one) => all || !planned || isOnDuty(one))
          .map((one) => userOption(company, one)),
        dispatch_on_duty_enabled: planned,
        filtered_by_on_duty: planned && !all,
        at_datetime: at_datetime ?? null,
        department_id: department_id ?? null,
        department_source: department_id ? 'request' : null,
      })
    })
    .post('/batch-assign-hierarchy', async (ask) => {
      need(ask, 'workorder:assign', 'workorder:update')
      const { hierarchy_group_id, assigned_to } = await readBody(ask)
      const person = personOf(ask.var.company, assigned_to)
      const orders = ordersOf(ask, hierarchy_group_id)
      assign(ask.var.company, orders, person)
      // One notice, carrying the first order, stands for the whole group. It follows assign, so a
      // refused assignment notifies nobody.
      tell(ask, person, orders[0]!, 'work_order_batch_assigned')
      return ask.json({ updated_count: orders.length })
    })
    .put('/:id', async (ask) => {
      need(ask, 'workorder:assign', 'workorder:update')
      const person = personOf(ask.var.company, (await readBody(ask)).assigned_to)
      const order = orderOf(ask)
      // Must precede the view below, which is built from the same order and is to show the new
      // assignee.
      assign(ask.var.company, [order], person)
      tell(ask, person, order, 'work_order_assigned')
      return ask.json(orderView(ask.var.company, order))
    })
}
