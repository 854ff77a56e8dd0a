// @vitest-environment node
import { expect, test } from 'vitest'
import { useDemo, type Json } from './test-session'

const { call, get, request, authorization } = useDemo()

/**
 * Asks for 500 orders at once, the largest page that paged grants, so that one request is enough
 * for these tests.
 */
const orders = async (type: string, status: string): Promise<Json[]> =>
  (await get(`/work-orders?type=${type}&status=${status}&page_size=500&include_hierarchy_children=true`))
    .items
const photo = { url: '/media/equipment/plate.svg' }
const image = 'data:image/png;base64,AA'

/**
 * Fills in a checklist so that numeric items get their lower limit, or 1 where none is given. The
 * default works for undefined only, not for null, and sendNulls leaves checklist answers as they
 * are. The signature is a parameter because one test needs a bad one first.
 */
const answers = (items: Json[], signature: string) =>
  items.map(({ item_id, check_type, min_value = 1 }) => ({
    item_id,
    result_value: check_type === 'numeric' ? min_value : '正常',
    photos: [photo],
    signature_url: check_type === 'signature' ? signature : undefined,
  }))

test('has checklists of five to a hundred and twenty items, and none for some', async () => {
  const open = (
    await Promise.all(['巡检', '定期检查', '强制检验'].map((type) => orders(type, 'pending')))
  ).flat()
  const lengths = new Set<number>()
  for (const { work_order_id } of open) {
    lengths.add((await get(`/work-orders/${work_order_id}/checklist`)).items.length)
  }
  // The set keeps each length once. Without the comparison function, sort would compare texts and
  // put 120 before 20.
  expect([...lengths].sort((a, b) => a - b)).toEqual([0, 5, 6, 12, 20, 40, 120])
})

test('takes a checklist once, with a real signature, and shows what was handed in', async () => {
  // Orders already in approval are left out, as this one has to accept a submission.
  const order = (await orders('强制检验', 'pending')).find(
    (one) => !one.approval_status && one.total_items === 120,
  )!
  const path = `/work-orders/${order.work_order_id}/checklist`
  const { items } = await get(path)
  const submit = (checklist: Json[]) => call('PUT', `${path}/complete`, { checklist, actual_hours: 2 })

  // A refused submission must leave the checklist open: the same answers with a picture as
  // signature are accepted next, and only the repetition after that gets a 409.
  expect(await submit(answers(items, '__signed__'))).toMatchObject({
    status: 422,
    body: { detail: { errors: ['检查人签名缺少签名图片'] } },
  })
  expect((await submit(answers(items, image))).body.success).toBe(true)
  expect((await submit(answers(items, image))).status).toBe(409)
  // Index 119 is the last of 120 items, the signature. Reading it back shows that the picture
  // itself was stored.
  expect((await get(path)).items[119]).toMatchObject({ title: '检查人签名', signature_url: image })
})

test('keeps drafts behind what is marked as filled in', async () => {
  // The empty type matches no particular kind, so the draft may belong to an order of whatever
  // type.
  const order = (await orders('', 'in-progress')).find((one) => one.draft_completed && one.total_items === 6)
  const { checklist } = await get(`/work-orders/${order!.work_order_id}/checklist/draft`)
  expect(checklist).toHaveLength(order!.total_items)
})

test('checks who stands where, and opens the repair of a finding', async () => {
  const [order] = (await orders('强制检验', 'pending')).filter((one) => !one.approval_status)
  const path = `/work-orders/${order!.work_order_id}`
  const { gps } = await get(`${path}/verification-requirements`)
  const check = (latitude: number) =>
    call('POST', `${path}/verify-gps`, { latitude, longitude: gps.location.longitude })
  // On a sphere with a radius of 6371 km, 0.01 degrees of latitude are about 1112 m, which is too
  // far away. A tenth of that, about 111 m, is accepted. The longitude stays the same, so only the
  // latitude counts.
  expect((await check(gps.location.latitude + 0.01)).body).toEqual({ verified: false, distance: 1112 })
  expect((await check(gps.location.latitude + 0.001)).body).toMatchObject({ verified: true })
  expect(await get(path)).toMatchObject({ gps_required: true, gps_verified: true })

  const finding = { description: '护栏松动', severity: 'critical', create_work_order: true }
  // The answer names the repair order because create_work_order was set. The critical finding must
  // give that order the priority 高.
  const { linked_work_order_id } = (await call('POST', `${path}/additional-findings`, finding)).body
  expect(await get(`/work-orders/${linked_work_order_id}`)).toMatchObject({
    priority: '高',
    status: 'pending',
  })
  expect(await get(`${path}/additional-findings`)).toHaveLength(1)
})

test('opens the document of an inspection by its link alone, which nobody can guess', async () => {
  const [order] = await orders('强制检验', 'completed')
  const link = (await get(`/work-orders/${order!.work_order_id}`)).archive_pdf_url
  expect((await request(link)).headers.get('Content-Type')).toBe('application/pdf')
  // Replaces the last segment but one and keeps the file name: /a/b/c.pdf would become
  // /a/guessed/c.pdf. The link is requested without authorization headers, so that segment alone
  // decides between the document and a 404.
  expect((await request(link.replace(/[^/]+(?=\/[^/]+$)/, 'guessed'))).status).toBe(404)
})

test('makes a group of orders for a whole family', async () => {
  const { children_preview } = await get('/equipment/EQ-0001/has-children')
  // The preview lists children only, so the root is added by hand.
  const selected_equipment_ids = ['EQ-0001', ...children_preview.map((one: Json) => one.equipment_id)]
  const { body } = await call('POST', '/work-orders/create-hierarchy', {
    title: '年度检验',
    type: 'MANDATORY_INSPECTION',
    root_equipment_id: 'EQ-0001',
    selected_equipment_ids,
  })
  expect(body.count).toBe(8)
  expect(await get(`/work-order-groups/${body.hierarchy_group_id}/work-orders`)).toHaveLength(8)
})

test('fails as often as it was told to', async () => {
  const ask = () =>
    request('/api/pdf-rag/ask', {
      method: 'POST',
      headers: authorization(),
      body: '{"question":"制动器异响"}',
    })
  // No times are given, so the failure holds for one request: the first question gets the 502, the
  // second a real answer.
  await request('/demo/fail', { method: 'POST', body: '{"path":"pdf-rag/ask","status":502}' })
  expect((await ask()).status).toBe(502)
  expect(await (await ask()).json()).toMatchObject({ answer: expect.stringContaining('制动间隙') })
})
