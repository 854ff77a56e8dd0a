import { Hono } from 'hono'
import type { Company } from '../data/company'
import { dateIn, now } from '../data/clock'
import { find, need, readBody, Refusal, textOf, type Env } from '../http'
import { orderOf } from './work-orders'

const laborRates = [
  { id: 'LR-1', name: '维修工', rate_per_hour: 80 },
  { id: 'LR-2', name: '高级技师', rate_per_hour: 150 },
]

const suppliers = [
  { id: 'SUP-1', name: '华工起重机械', code: 'HG' },
  { id: 'SUP-2', name: '申安电梯服务', code: 'SA' },
]

const types = ['labor', 'outsource', 'other'] as const

function summaryOf(company: Company, id: string) {
  const lines = company.costs.get(id) ?? []
  const total = (type: string) =>
    lines.filter((one) => one.cost_type === type).reduce((sum, one) => sum + Number(one.amount), 0)
  const parts = {
    material_cost: (company.materials.get(id) ?? []).reduce(
      (sum, one) => sum + (one.quantity ?? 0) * (one.unit_cost ?? 0),
      0,
    ),
    labor_cost: total('labor'),
    outsource_cost: total('outsource'),
    other_cost: total('other'),
  }
  return { ...parts, total_cost: Object.values(parts).reduce((sum, one) => sum + one, 0) }
}

export const costs = () =>
  new Hono<Env>()
    .get('/cost/labor-rates/options', (ask) => ask.json(laborRates))
    .get('/suppliers/options', (ask) => ask.json({ items: suppliers }))
    .get('/cost/work-orders/:id/summary', (ask) =>
      ask.json(summaryOf(ask.var.company, orderOf(ask).work_order_id)),
    )
    .get('/cost/work-orders/:id/items', (ask) =>
      ask.json({ items: ask.var.company.costs.get(orderOf(ask).work_order_id) ?? [] }),
    )
    .post('/cost/work-orders/:id/items', async (ask) => {
      need(ask, 'cost:item_edit')
      const { work_order_id } = orderOf(ask)
      const body = await readBody(ask)
      const quantity = Number(body.quantity)
      const unit_price = Number(body.unit_price)
      if (!types.some((one) => one === body.cost_type) || !(quantity > 0) || !(unit_price > 0)) {
        throw new Refusal(422, 'cost.invalid_item', '请填写费用类型、数量和单价')
      }
      if (body.labor_rate_id) find(laborRates, 'id', textOf(body.labor_rate_id), '工时费率')
      if (body.supplier_id) find(suppliers, 'id', textOf(body.supplier_id), '供应商')
      const lines = ask.var.company.costs.get(work_order_id) ?? []
      const line = {
        id: `COST-${work_order_id.slice(3)}-${lines.length + 1}`,
        cost_type: body.cost_type,
        description: textOf(body.description),
        quantity,
        unit_price,
        amount: quantity * unit_price,
        labor_rate_id: body.labor_rate_id ?? null,
        supplier_id: body.supplier_id ?? null,
        receipt_no: textOf(body.receipt_no),
        cost_date: textOf(body.cost_date) || dateIn(0),
        is_auto_generated: false,
        created_at: now(),
      }
      ask.var.company.costs.set(work_order_id, [line, ...lines])
      return ask.json(line, 201)
    })
