// @vitest-environment node
import { expect, test } from 'vitest'
import { useDemo, type Json } from './test-session'

/**
 * Called once at module level, since useDemo registers the hooks that give each test its own new
 * server and sign in demo again. Bookings, counts and role changes made in one test therefore do
 * not reach the next.
 */
const { call, get, signIn } = useDemo()

/**
 * Takes the first hit of a keyword search, so it relies on the id leading to its own part first.
 * With no hit the result is undefined, and reading quantity from it throws.
 */
const stockOf = async (id: string) => (await get(`/spare-parts?keyword=${id}`)).items[0]

test('a completed count corrects the stock by its differences alone and takes no more', async () => {
  const [task] = (await get('/spare-part-inventories?status=in_progress')).items
  const path = `/spare-part-inventories/${task.inventory_id}`
  expect(task.total_sku).toBe(450)
  const lines: Json[] = (await get(`${path}/items?page=1&page_size=200`)).items
  const [first, second, third] = lines
  // The second part lies in two bins, and one of them is found empty.
  expect(second!.spare_part_id).toBe(third!.spare_part_id)
  // The baseline has to be read before completion, as the stock is compared with it afterwards.
  const before = await Promise.all([first!, second!].map((line) => stockOf(line.spare_part_id)))
  // The quantity is typed as unknown so that null can be sent as well as a number.
  const count = (line: Json, actual_quantity: unknown) =>
    call('PUT', `${path}/items/${line.id}`, { actual_quantity, remark: null })

  expect((await count(first!, first!.expected_quantity + 1.5)).body.result).toBe('surplus')
  expect((await count(second!, 0)).body.result).toBe('deficit')
  // The refused null must leave the 0 entered before it in place: the totals below still show two
  // counted lines and one deficit.
  expect((await count(second!, null)).status).toBe(422)
  expect((await call('POST', `${path}/complete`, {})).body).toMatchObject({
    status: 'completed',
    total_counted: 2,
    total_surplus: 1,
    total_deficit: 1,
  })
  // Completion adds the difference to the stock of the part. A line expecting 10 and counted as
  // 11.5 turns a stock of 30 into 31.5, not into 11.5.
  expect((await stockOf(first!.spare_part_id)).quantity).toBe(before[0].quantity + 1.5)
  // Only the emptied bin is taken off. With 5 expected in one bin and 3 in the other, counting the
  // first as 0 books -5, and the 3 of the uncounted bin stay in stock.
  expect((await stockOf(second!.spare_part_id)).quantity).toBe(third!.expected_quantity)

  // Once completed, the inventory is closed for good: neither a line nor a second completion is
  // accepted, so the differences cannot be booked twice.
  expect((await count(first!, 1)).status).toBe(409)
  expect((await call('POST', `${path}/complete`, {})).status).toBe(409)
})

test('alerts follow the stock, and each makes one request', async () => {
  const active: Json[] = (await get('/inventory/alerts?status=active')).items
  const alert = active[0]!
  const path = `/inventory/alerts/${alert.id}`
  const { request_id } = (await call('POST', `${path}/create-pr`)).body
  expect((await call('POST', `${path}/create-pr`)).status).toBe(409)
  const processing: Json[] = (await get('/inventory/alerts?status=processing')).items
  expect(processing).toContainEqual(
    expect.objectContaining({ id: alert.id, linked_pr: { request_id, status: 'draft' } }),
  )

  // active was read before the first alert got its request. The second entry has not been touched
  // since, so it can still be resolved.
  expect((await call('PUT', `/inventory/alerts/${active[1]!.id}/resolve`)).status).toBe(200)
  const none = { alerts_created: 0, alerts_updated: 0, alerts_resolved: 0 }
  // A check right afterwards must change nothing, so neither the alert being processed nor the one
  // resolved by hand is raised anew.
  expect((await call('POST', '/inventory/alerts/check-all')).body).toEqual(none)
})

test('a technician sees the counts, but neither counts parts nor sees alerts', async () => {
  await signIn('tech')
  const [task] = (await get('/spare-part-inventories')).items
  // The body holds no quantity, yet the answer is 403: the role is judged before the input.
  expect((await call('PUT', `/spare-part-inventories/${task.inventory_id}/items/PL-1`, {})).status).toBe(403)
  expect((await call('POST', `/spare-part-inventories/${task.inventory_id}/complete`, {})).status).toBe(403)
  expect((await call('GET', '/inventory/alerts')).status).toBe(403)
})

test('goods of a request raise the stock by just what came, and never by more than was ordered', async () => {
  const [part] = (await get('/spare-parts?keyword=6308-2RS')).items
  const line = { spare_part_id: part.spare_part_id, quantity: 4, unit_price: 60 }
  const { request_id } = (await call('POST', '/purchase-requests', { title: 'R', items: [line] })).body
  const path = `/purchase-requests/${request_id}`
  // Reads the progress afresh to learn the id of the request's only item, then posts a receipt and
  // hands back just the status. Since the reading comes first, the technician's 403 at the end
  // belongs to the POST.
  const goods = async (received_qty: number) => {
    const { progress } = await get(`${path}/receipts`)
    const { request_item_id } = progress.items[0]
    const items = [{ request_item_id, received_qty }]
    return (await call('POST', `${path}/receipts`, { storage_location_id: part.storage_location_id, items }))
      .status
  }
  // A request that is still a draft takes no goods.
  expect(await goods(1)).toBe(409)
  expect((await call('POST', `${path}/submit`)).status).toBe(200)
  expect((await call('POST', `${path}/submit`)).status).toBe(409)
  expect((await call('PUT', path, { items: [line] })).status).toBe(409)

  await signIn('wangfang')
  const { record_id } = await get(`/approvals/by-business/purchase_request/${request_id}`)
  await call('POST', `/approvals/${record_id}/approve`, {})
  // The elements are awaited one after another, and the order matters. Of 4 ordered, 3 are booked;
  // 2 more would make 5 and are refused; 1 makes exactly 4.
  expect([await goods(3), await goods(2), await goods(1)]).toEqual([201, 422, 201])
  expect((await get(path)).status).toBe('received')
  // 3 + 1 arrived, so the refused delivery of 2 has left no trace in the stock.
  expect((await stockOf(part.spare_part_id)).quantity).toBe(part.quantity + 4)

  await signIn('tech')
  expect((await call('PUT', path, {})).status).toBe(403)
  expect(await goods(1)).toBe(403)
})
