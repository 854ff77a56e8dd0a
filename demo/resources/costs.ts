/*
 * Keeps the cost lines of a work order and sums them up, next to the options for labour rates and
 * suppliers. The work order routes start with linesOf, which checks the right and returns the
 * stored array itself, so handlers change it in place. What people send passes through readLine,
 * and ownLine guards changes to existing lines. The summary is worked out on each request and adds
 * the materials, which are kept apart from the lines.
 */
import { Hono } from 'hono'
import { randomUUID } from 'node:crypto'
import type { MaterialRecord } from '@/types'
import { rounded } from '@/utils/decimals'
import { dateIn, now } from '../data/clock'
import { laborRates } from '../data/order-records'
import { suppliers } from '../data/suppliers'
import { totalOf } from '../data/values'
import { find, need, notFound, readBody, Refusal, textOf, type Ask, type Body, type Env } from '../http'
import { orderOf } from './work-orders'
import type { CostLine } from '../data/records'

/**
 * The types people may enter. Material is not among them, because its cost comes from the material
 * records.
 */
const types = ['labor', 'outsource', 'other'] as const

function summaryOf(lines: CostLine[], materials: MaterialRecord[] = []) {
  // Rounding removes the traces of binary fractions: 0.1 and 0.2 add up to 0.30000000000000004 and
  // become 0.3. The total is rounded again, since adding the parts can bring such traces back.
  const total = (type: string) =>
    rounded(
      lines.filter((one) => one.cost_type === type).reduce((sum, one) => sum + one.amount, 0),
      2,
    )
  // A material without quantity or unit cost counts as zero.
  const parts = {
    material_cost: totalOf(
      materials.map(({ quantity, unit_cost }) => ({ quantity: quantity ?? 0, unit_price: unit_cost ?? 0 })),
    ),
    labor_cost: total('labor'),
    outsource_cost: total('outsource'),
    other_cost: total('other'),
  }
  return {
    ...parts,
    total_cost: rounded(
      Object.values(parts).reduce((sum, one) => sum + one, 0),
      2,
    ),
  }
}

function readLine(body: Body) {
  const [quantity, unit_price] = [Number(body.quantity), Number(body.unit_price)]
  // Written as not greater than zero so that NaN is refused too: a missing quantity becomes NaN,
  // for which a test for zero or less would be false.
  if (!types.some((one) => one === body.cost_type) || !(quantity > 0) || !(unit_price > 0)) {
    throw new Refusal(422, 'cost.invalid_item', '请填写费用类型、数量和单价')
  }
  // An empty id is stored as null, while a given one is looked up in its list. The amount is
  // worked out from quantity and price, so one sent in the body has no effect.
  const [rate, supplier] = [textOf(body.labor_rate_id), textOf(body.supplier_id)]
  return {
    cost_type: textOf(body.cost_type),
    description: textOf(body.description),
    quantity,
    unit_price,
    amount: totalOf([{ quantity, unit_price }]),
    labor_rate_id: rate ? find(laborRates, 'id', rate, '工时费率').id : null,
    supplier_id: supplier ? find(suppliers, 'id', supplier, '供应商').id : null,
    receipt_no: textOf(body.receipt_no),
    cost_date: textOf(body.cost_date) || dateIn(0),
  }
}

function linesOf(ask: Ask): CostLine[] {
  need(ask, 'cost:item_edit')
  const { work_order_id } = orderOf(ask)
  const lines = ask.var.company.costs.get(work_order_id) ?? []
  // Puts the array back so that a newly made empty one is the stored one; without this the first
  // line added to an order would be lost.
  ask.var.company.costs.set(work_order_id, lines)
  return lines
}

/** Where a line stands that people wrote. What the server books itself stays as it is. */
function ownLine(ask: Ask, lines: CostLine[]): number {
  const item = ask.req.param('item')
  // Lines are known by id or, where that is missing, by cost_item_id.
  const index = lines.findIndex((one) => (one.id ?? one.cost_item_id) === item)
  if (index < 0) throw notFound('费用')
  if (lines[index]!.is_auto_generated) {
    throw new Refusal(409, 'cost.auto_generated', '自动生成的费用不能修改')
  }
  return index
}

export const costs = () =>
  new Hono<Env>()
    .get('/cost/labor-rates/options', (ask) => ask.json(laborRates))
    .get('/suppliers/options', (ask) => ask.json({ items: suppliers }))
    .get('/cost/work-orders/:id/summary', (ask) =>
      ask.json(summaryOf(linesOf(ask), ask.var.company.materials.get(ask.req.param('id')))),
    )
    .get('/cost/work-orders/:id/items', (ask) => ask.json({ items: linesOf(ask) }))
    .post('/cost/work-orders/:id/items', async (ask) => {
      const lines = linesOf(ask)
      const line: CostLine = {
        id: `COST-${randomUUID().slice(0, 8)}`,
        ...readLine(await readBody(ask)),
        is_auto_generated: false,
        created_at: now(),
      }
      // Newest first, in the array that linesOf has stored.
      lines.unshift(line)
      return ask.json(line, 201)
    })
    .put('/cost/work-orders/:id/items/:item', async (ask) => {
      const lines = linesOf(ask)
      // The line is found before the body is awaited, and the object is held rather than its
      // position. Its id and creation time stay, as readLine returns neither.
      return ask.json(Object.assign(lines[ownLine(ask, lines)]!, readLine(await readBody(ask))))
    })
    .delete('/cost/work-orders/:id/items/:item', (ask) => {
      const lines = linesOf(ask)
      lines.splice(ownLine(ask, lines), 1)
      return ask.json({ success: true })
    })
