/** Problems found beside the checklist, and the repairs that they lead to. */
import { Hono } from 'hono'
import { now } from '../data/clock'
import { need, readBody, Refusal, textOf, type Body, type Env } from '../http'
import { addOrder } from '../new-order'
import { orderOf } from './work-orders'

/**
 * Turns the severity of a finding into the priority of the repair order. A severity missing here
 * gives undefined, which leaves the priority to addOrder.
 */
const priorities: Record<string, string> = {
  minor: 'low',
  moderate: 'medium',
  critical: 'high',
  urgent: 'urgent',
}

export function findings() {
  /** By order; it starts empty with each server. */
  const kept = new Map<string, Body[]>()
  return new Hono<Env>()
    .get('/:id/additional-findings', (ask) => ask.json(kept.get(orderOf(ask).work_order_id) ?? []))
    .post('/:id/additional-findings', async (ask) => {
      need(ask, 'mobile:inspection:execute')
      // The order is looked up before the body is read, so an unknown order is refused first.
      const order = orderOf(ask)
      const body = await readBody(ask)
      const description = textOf(body.description)
      if (!description) throw new Refusal(422, 'finding.description_required', '请填写问题描述')
      const target = ask.var.company.equipment.find((one) => one.equipment_id === order.equipment_id)
      // An order is made only if the flag is exactly true, not the text "true", and the equipment
      // still exists. Otherwise the finding is kept all the same, with null as its linked order.
      // The title takes at most 20 characters of the description, while the order holds all of it.
      const repair =
        body.create_work_order === true && target
          ? addOrder(ask, target, {
              title: `${target.name} ${description.slice(0, 20)}`,
              description,
              priority: priorities[textOf(body.severity)],
            })
          : undefined
      // The list is fetched after the body has been read, and nothing is awaited until it is set
      // again. Two findings sent at once therefore can't overwrite each other.
      const list = kept.get(order.work_order_id) ?? []
      // The number is the count so far plus one: after two findings the next ends in "-3". This
      // stays unique within an order because findings are only ever added. The first three
      // characters of the order's id are cut off.
      const finding = {
        finding_id: `FIND-${order.work_order_id.slice(3)}-${list.length + 1}`,
        description,
        severity: textOf(body.severity) || 'moderate',
        category: textOf(body.category),
        photo_urls: Array.isArray(body.photo_urls) ? body.photo_urls : [],
        linked_work_order_id: repair?.work_order_id ?? null,
        discovered_at: now(),
        created_at: now(),
      }
      kept.set(order.work_order_id, [...list, finding])
      return ask.json(finding, 201)
    })
}
