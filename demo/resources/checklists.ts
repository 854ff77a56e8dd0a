import { Hono } from 'hono'
import type { WorkOrder } from '@/types'
import { now } from '../data/clock'
import { checklist } from '../data/checklist'
import { isRecord, need, notFound, readBody, textOf, type Ask, type Body, type Env } from '../http'
import { mayBegin } from '../order-view'
import { orderOf } from './work-orders'

const answered = (item: Body) =>
  item.verdict === 'na' ||
  ['result', 'result_value', 'value', 'signature_url'].some((field) => textOf(item[field]))

/** What keeps the order from being completed with these answers. */
function problems(items: unknown): string[] {
  const answers = new Map(
    (Array.isArray(items) ? items.filter(isRecord) : []).map((one) => [textOf(one.item_id), one]),
  )
  return checklist
    .filter((one) => one.required && !answered(answers.get(one.item_id) ?? {}))
    .map((one) => `${one.title}未完成`)
}

const draftOf = (ask: Ask, order: WorkOrder) => {
  const draft = ask.var.company.drafts.get(order.work_order_id)
  return isRecord(draft) ? draft : {}
}

function openPoints(ask: Ask, order: WorkOrder, { na_skip }: Body): string[] {
  if (order.completed_at) return []
  if (!mayBegin(ask.var.company, order)) return ['工单尚未通过审批']
  return na_skip === true ? [] : problems(draftOf(ask, order).checklist)
}

function complete(order: WorkOrder, hours: unknown) {
  Object.assign(order, {
    status: 'completed',
    is_completed: true,
    draft_completed: false,
    completed_at: now(),
    actual_hours: Number(hours) || order.actual_hours,
  })
}

export const checklists = () =>
  new Hono<Env>()
    .get('/:id/checklist', (ask) => {
      orderOf(ask)
      return ask.json({ items: checklist })
    })
    .get('/:id/checklist/draft', (ask) => ask.json(draftOf(ask, orderOf(ask))))
    .post('/:id/checklist/draft', async (ask) => {
      need(ask, 'mobile:inspection:execute')
      const order = orderOf(ask)
      const draft = await readBody(ask)
      ask.var.company.drafts.set(order.work_order_id, draft)
      order.draft_completed = !order.completed_at && !problems(draft.checklist).length
      return ask.json({ success: true })
    })
    .put('/group/:group/checklist/complete', async (ask) => {
      need(ask, 'mobile:inspection:execute')
      const { work_orders, validate_only } = await readBody(ask)
      const children = ask.var.company.orders.filter(
        (one) => one.hierarchy_group_id === ask.req.param('group'),
      )
      if (!children.length) throw notFound('组合工单')
      const entries = (Array.isArray(work_orders) ? work_orders : []).filter(isRecord)
      const results = entries.map((entry) => {
        const order = children.find((one) => one.work_order_id === entry.work_order_id)
        const errors = order ? openPoints(ask, order, entry) : ['工单不属于该组合']
        return { work_order_id: entry.work_order_id, success: !errors.length, errors, order, entry }
      })
      if (validate_only !== true) {
        results.forEach(({ success, order, entry }) => {
          if (success && order && !order.completed_at) complete(order, entry.actual_hours)
        })
      }
      const succeeded = results.filter((one) => one.success).length
      return ask.json({
        success: succeeded === results.length && results.length > 0,
        succeeded,
        total: results.length,
        results: results.map(({ work_order_id, success, errors }) => ({ work_order_id, success, errors })),
      })
    })
