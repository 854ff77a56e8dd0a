/** Reports of finished work as PDF files, in English, since their font has Latin letters only. */
import { Hono } from 'hono'
import type { LocalizedText, WorkOrder } from '@/types'
import { isDone } from '../data/orders'
import { need, notFound, Refusal, textOf, type Ask, type Env } from '../http'
import { createPdf } from '../pdf'
import { checklistView } from './checklists'
import { orderOf } from './work-orders'

/**
 * Names that are missing or have no English text become "-", so a line never ends in "undefined".
 */
const english = (names: unknown) => (names as LocalizedText | undefined)?.en ?? '-'

/**
 * "2025-03-01T08:30:00" is cut to 16 characters and becomes "2025-03-01 08:30". The text is only
 * shortened; no time zone is converted.
 */
const time = (value: unknown) => textOf(value).slice(0, 16).replace('T', ' ')
const money = (amount: number) => amount.toFixed(2)

/**
 * The empty last line separates one order from the next when the facts of a group are joined into
 * one list.
 */
const factsOf = (order: WorkOrder) => [
  order.work_order_id,
  `Equipment: ${english(order.equipment_name_i18n)}`,
  `Created: ${time(order.created_at)}`,
  `Completed: ${time(order.completed_at)}`,
  `Hours: ${textOf(order.actual_hours) || '-'}`,
  '',
]

/**
 * Items are numbered from 1, and one without a verdict is printed as "done".
 */
const checksOf = (ask: Ask, order: WorkOrder) => [
  `Checklist ${order.work_order_id}`,
  ...checklistView(ask, order).map(
    (item, index) => `${index + 1}. ${english(item.title_i18n)}: ${textOf(item.verdict) || 'done'}`,
  ),
]

/**
 * Materials come first, then other costs. An order with neither keeps its heading, and a material
 * without a unit cost is shown at 0.00.
 */
const costsOf = ({ var: { company } }: Ask, order: WorkOrder) => [
  `Costs ${order.work_order_id}`,
  ...(company.materials.get(order.work_order_id) ?? []).map(
    (one) => `${one.part_code}   ${one.quantity} x ${money(one.unit_cost ?? 0)}`,
  ),
  ...(company.costs.get(order.work_order_id) ?? []).map(
    (one) => `${one.cost_type}   ${one.quantity} x ${money(one.unit_price)} = ${money(one.amount)}`,
  ),
  '',
]

export function reports() {
  // Remembers which late reports were asked for. The set lives as long as this router and is
  // shared by all users, so one person's first request also counts for the next person.
  const askedBefore = new Set<string>()

  const write = (ask: Ask, id: string, orders: WorkOrder[]) => {
    need(ask, 'workorder:export')
    // Unfinished orders and those whose report is missing drop out of a group without notice. Only
    // if none is left is the request refused.
    const done = orders.filter((one) => isDone(one) && one.report !== 'missing')
    if (!done.length) throw notFound('报告')
    // The first request for a late report answers 503 and a repeated one gets the file. In a group
    // the first finished order alone decides whether it is late.
    if (done[0]!.report === 'late' && !askedBefore.has(id)) {
      askedBefore.add(id)
      throw new Refusal(503, 'report.not_ready', '报告正在生成')
    }
    // The facts of all orders come first, then a checklist section for each order, then one
    // section with the costs of all.
    const file = createPdf({
      title: `Report ${id}`,
      lines: done.flatMap(factsOf),
      sections: [...done.map((one) => checksOf(ask, one)), done.flatMap((one) => costsOf(ask, one))],
    })
    return ask.body(file, 200, { 'Content-Type': 'application/pdf' })
  }

  return new Hono<Env>()
    .get('/export/workorder/:id', (ask) => write(ask, ask.req.param('id'), [orderOf(ask)]))
    .get('/export/hierarchy-group/:id', (ask) => {
      const id = ask.req.param('id')
      // A group id without orders gives an empty list, which write answers as not found.
      return write(
        ask,
        id,
        ask.var.company.orders.filter((one) => one.hierarchy_group_id === id),
      )
    })
}
