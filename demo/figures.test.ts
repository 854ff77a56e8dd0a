/*
 * Checks that amounts and quantities stay the same on the way from a form to the demo server and
 * back. Both tests use the app's own helpers, such as typedTotal and receiptBody, and compare
 * their results with what the server answers. A rounding rule that changes on one side only shows
 * up here.
 */
import { expect, test } from 'vitest'
import { typedTotal } from '@/components/goods/goods'
import { receiptBody, receiptLines, receiptProblem } from '@/pages/purchase-request/receipt'
import { money } from '@/utils/text/format'
import { useDemo, type Json } from './test-session'

const { call, get, signIn } = useDemo()

/** Forty lines whose amounts have half cents. */
const typed = Array.from({ length: 40 }, (_, at) => ({
  quantity: String(0.5 + at),
  unit_price: String((1235 + 2 * at) / 100),
}))

test('a total is the same while it is typed and once it is saved', async () => {
  const { items: parts } = await get('/spare-parts?page_size=40')
  const [{ customer_id }] = (await get('/quotations')).data.items.filter((one: Json) => one.customer_id)
  // The typed line is spread last, so a price that the spare part brings along cannot replace the
  // typed one.
  const items = typed.map((line, at) => ({ ...line, ...parts[at], ...line }))

  const { request_id } = (await call('POST', '/purchase-requests', { items })).body
  expect(money((await get(`/purchase-requests/${request_id}`)).total_amount)).toBe(money(typedTotal(typed)))

  const quotation = { customer_id, service_charge: 0.005, items }
  const { data: saved } = (await call('POST', '/quotations', quotation)).body
  expect(money(saved.total_amount)).toBe(money(typedTotal(typed) + 0.005))
})

test('4.1 m of rope come in three parts, and nothing is left over', async () => {
  const { items: parts } = await get('/spare-parts')
  const items = [{ ...parts[0], quantity: 4.1 }]
  const { request_id } = (await call('POST', '/purchase-requests', { items })).body
  const path = `/purchase-requests/${request_id}`
  const { approval_id } = (await call('POST', `${path}/submit`)).body
  // Changes the session between submitting and approving, as a second person decides.
  await signIn('wangfang')
  await call('POST', `/approvals/${approval_id}/approve`, {})

  const offered: string[] = []
  // With doubles, 4.1 - 1.4 is 2.6999999999999997, yet 2.7 must be offered. The empty part keeps
  // the offered quantity, so the last round takes the remaining 1.4.
  for (const part of ['1.4', '1.3', '']) {
    const [line] = receiptLines((await get(`${path}/receipts`)).progress.items)
    offered.push(line!.received_qty)
    if (part) line!.received_qty = part
    const [{ location_id: store }] = (await get('/storage-locations/options')).data
    const form = { store, remark: '', lines: [line!], before: [] }
    expect(receiptProblem(form)).toBe('')
    expect(await call('POST', `${path}/receipts`, receiptBody(form))).toMatchObject({
      status: 201,
    })
  }
  expect(offered).toEqual(['4.1', '2.7', '1.4'])
  expect(await get(path)).toMatchObject({ status: 'received' })
})
