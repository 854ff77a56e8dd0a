/*
 * Lists stock alerts, starts a stock check, and lets an alert be resolved or turned into a
 * purchase request. The rules for stock and buying sit in the data module; the handlers add
 * permissions, refusals and the shape of the answer. Both routes that change a single alert fetch
 * it through activeAlert.
 */
import { Hono } from 'hono'
import { purchaseRequests } from '../data/purchase-requests'
import type { Company } from '../data/records'
import { buyFor, checkStock, resolveAlert, stockAlerts, type StockAlert } from '../data/stock-alerts'
import { find, need, Refusal, type Ask, type Env } from '../http'

/**
 * The bare request_id is replaced by linked_pr, which adds the request's present status. It is
 * null when no purchase request has that id.
 */
function view(company: Company, { request_id, ...alert }: StockAlert) {
  const request = purchaseRequests(company).find((one) => one.request_id === request_id)
  return { ...alert, linked_pr: request ? { request_id, status: request.status } : null }
}

function activeAlert(ask: Ask): StockAlert {
  const alert = find(stockAlerts(ask.var.company), 'id', ask.req.param('id')!, '库存预警')
  // Refusing here keeps a resolved alert from being resolved again or bought for.
  if (alert.status === 'resolved') throw new Refusal(409, 'inventory.alert_resolved', '该预警已解除')
  return alert
}

export const inventoryAlerts = () =>
  new Hono<Env>()
    .use(async (ask, next) => {
      need(ask, 'spare_part:view')
      await next()
    })
    .get('/', (ask) => {
      const { company } = ask.var
      const { status = 'all' } = ask.req.query()
      const wanted = stockAlerts(company).filter((one) => status === 'all' || one.status === status)
      return ask.json({ items: wanted.map((one) => view(company, one)), total: wanted.length })
    })
    .post('/check-all', (ask) => {
      need(ask, 'inventory:manage', 'spare_part:manage')
      return ask.json(checkStock(ask.var.company))
    })
    .put('/:id/resolve', (ask) => {
      need(ask, 'inventory:manage', 'spare_part:manage')
      const alert = activeAlert(ask)
      resolveAlert(alert)
      // Built from the same object that was handed to resolveAlert, so changes made to it show in
      // the answer.
      return ask.json(view(ask.var.company, alert))
    })
    .post('/:id/create-pr', (ask) => {
      need(ask, 'purchase_request:create')
      const alert = activeAlert(ask)
      // An alert leads to one request at most, so this check has to come before buyFor.
      if (alert.request_id) {
        throw new Refusal(409, 'inventory.alert_has_request', '该预警已有采购申请')
      }
      const { request_id } = buyFor(ask.var.company, ask.var.person, alert)
      return ask.json({ request_id }, 201)
    })
