/*
 * Takes purchase requests from writing through approval to the receipt of goods. Every route
 * passes the view permission first, and those that write ask for one more. Requests are found in
 * the chosen company and changed by the functions of the data module, while submitting goes
 * through the approval flow. Approvals point back to their request by business_id. A request
 * leaves in one of three shapes: whole, as a row with counts, or as progress per line.
 */
import { Hono } from 'hono'
import { rounded } from '@/utils/decimals'
import { approvalFlow } from '../approval-flow'
import { isOpen } from '../data/approvals'
import {
  changeRequest,
  isOpenToChange,
  purchaseRequests as requestsOf,
  receive,
  writeRequest,
  type PurchaseRequest,
} from '../data/purchase-requests'
import { find, need, paged, readBody, Refusal, sorted, type Ask, type Env } from '../http'
import type { World } from '../world'

/**
 * The path parameter is asserted to exist, so this may be called only from routes with :id in
 * their path.
 */
const requestOf = (ask: Ask) =>
  find(requestsOf(ask.var.company), 'request_id', ask.req.param('id')!, '采购申请')

/** The request as sent: goods that came in stand in its receipts alone. */
const requestView = ({ receipts: _, items, ...request }: PurchaseRequest) => ({
  ...request,
  items: items.map(({ received: __, ...line }) => line),
})

/**
 * Rounding happens once, after adding, because binary fractions leave a tail: 0.1 + 0.2 gives
 * 0.30000000000000004. An empty list adds up to 0.
 */
const sum = (numbers: number[]) => rounded(numbers.reduce((total, one) => total + one, 0))

/** A row of the list has counts in place of its lines. */
const rowOf = ({ receipts: _, items, ...request }: PurchaseRequest) => ({
  ...request,
  item_count: items.length,
  total_quantity: sum(items.map((one) => one.quantity)),
  received_quantity: sum(items.map((one) => one.received)),
})

/**
 * With 10 ordered and 4 received, 6 remain. With 12 received the difference is -2, and Math.max
 * makes it 0, so a surplus never shows as a negative remainder.
 */
const progressOf = ({ items }: PurchaseRequest) => ({
  items: items.map(({ id, received, quantity, amount: _, ...line }) => ({
    ...line,
    request_item_id: id,
    ordered_qty: quantity,
    received_qty: received,
    remaining_qty: Math.max(0, rounded(quantity - received)),
  })),
})

export function purchaseRequests(world: World) {
  const flow = approvalFlow(world)
  return new Hono<Env>()
    .use(async (ask, next) => {
      // need stops the request by throwing, so next and the route behind it run only for those who
      // may view.
      need(ask, 'purchase_request:view')
      await next()
    })
    .get('/', (ask) => {
      // Several states can be asked for at once, separated by commas; without the parameter every
      // request is listed.
      const wanted = ask.req.query('status')?.split(',')
      const rows = requestsOf(ask.var.company).filter((one) => !wanted || wanted.includes(one.status))
      // Sorting has to come before paging, or each page would be sorted only within itself. Rows
      // are built after sorting, from the full requests.
      return ask.json(paged(ask, sorted(ask, rows, 'created_at').map(rowOf)))
    })
    .post('/', async (ask) => {
      need(ask, 'purchase_request:create')
      const request = writeRequest(ask.var.company, ask.var.person, await readBody(ask))
      return ask.json({ request_id: request.request_id }, 201)
    })
    .get('/:id', (ask) => ask.json(requestView(requestOf(ask))))
    .put('/:id', async (ask) => {
      need(ask, 'purchase_request:update')
      const request = requestOf(ask)
      // The state is checked before the body is read, so a locked request is refused whatever was
      // sent.
      if (!isOpenToChange(request)) throw new Refusal(409, 'purchase.locked', '申请已提交，不能修改')
      changeRequest(ask.var.company, request, await readBody(ask))
      return ask.json(requestView(request))
    })
    .post('/:id/submit', (ask) => {
      need(ask, 'purchase_request:create')
      // The id and title are taken out under the names that the approval flow expects. What
      // remains is a copy that serves only the check of the state; the stored request is not
      // touched.
      const { request_id: business_id, title: business_title, ...request } = requestOf(ask)
      if (!isOpenToChange(request)) throw new Refusal(409, 'purchase.submitted', '申请已提交，请勿重复提交')
      // A request can gather several approvals over time, and the last in the list is the one that
      // counts.
      const before = ask.var.company.approvals.findLast((one) => one.business_id === business_id)
      // It may be that somebody else's request is handed in again: the approval stays the one of who asked first.
      if (before && isOpen(before)) throw new Refusal(409, 'approval.already_pending', '审批正在进行')
      // If A's approval was returned and A submits again, the same record goes on. If B submits
      // instead, or there is no earlier approval, a new record starts.
      const record =
        before?.status === 'returned_to_submitter' && before.created_by === ask.var.person.user_id
          ? flow.resubmit(ask, before, '')
          : flow.submit(ask, { business_type: 'purchase_request', business_id, business_title })
      return ask.json({ approval_id: record.record_id })
    })
    .get('/:id/receipts', (ask) => {
      const request = requestOf(ask)
      return ask.json({ items: request.receipts, progress: progressOf(request) })
    })
    .post('/:id/receipts', async (ask) => {
      need(ask, 'purchase_request:receive')
      const receipt = receive(ask.var.company, ask.var.person, requestOf(ask), await readBody(ask))
      return ask.json(receipt, 201)
    })
}
