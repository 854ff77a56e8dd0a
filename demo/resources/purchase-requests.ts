import { Hono } from 'hono'
import { purchaseRequests as requestsOf, type PurchaseRequest } from '../data/purchase-requests'
import { find, need, type Ask, type Env } from '../http'

const requestOf = (ask: Ask) =>
  find(requestsOf(ask.var.company), 'request_id', ask.req.param('id')!, '采购申请')

/** The request as sent: goods that came in stand in its receipts alone. */
const requestView = ({ receipts: _, items, ...request }: PurchaseRequest) => ({
  ...request,
  items: items.map(({ received: __, ...line }) => line),
})

const progressOf = ({ items }: PurchaseRequest) => ({
  items: items.map(({ id, received, quantity, amount: _, ...line }) => ({
    ...line,
    request_item_id: id,
    ordered_qty: quantity,
    received_qty: received,
    remaining_qty: quantity - received,
  })),
})

export const purchaseRequests = () =>
  new Hono<Env>()
    .get('/:id', (ask) => ask.json(requestView(requestOf(ask))))
    .get('/:id/receipts', (ask) => {
      need(ask, 'purchase_request:view')
      const request = requestOf(ask)
      return ask.json({ items: request.receipts, progress: progressOf(request) })
    })
