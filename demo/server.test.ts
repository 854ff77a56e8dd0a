// @vitest-environment node
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { useDemo, type Json } from './test-session'

/**
 * These helpers share a session: `signIn` changes who the later calls act as, and tests that don't
 * use it start out signed in. `call` gives status and body, `get` the body alone. `request` sends
 * no credentials by itself, which is why protected files need `authorization()`.
 */
const { call, get, signIn, request, authorization, listen } = useDemo()

test('lets people in with their password, into their own tenants and within their rights', async () => {
  const wrong = await call('POST', '/auth/verify-credentials', { username: 'demo', password: 'no' })
  expect(wrong).toMatchObject({ status: 401, body: { message: '用户名或密码错误' } })

  await signIn('tech')
  expect(await call('GET', '/auth/me')).toMatchObject({ status: 200, body: { username: 'tech' } })
  // The last argument names the tenant to act in. A tenant that isn't the person's own gives 403,
  // though the session is valid.
  expect((await call('GET', '/work-orders', undefined, 'TENANT-PORT')).status).toBe(403)
  // Rights come before the state of the record: the history test sends this same deletion with
  // more rights and gets as far as a 409.
  expect((await call('DELETE', '/equipment/EQ-0001')).status).toBe(403)

  await call('POST', '/auth/logout')
  expect((await call('GET', '/auth/me')).status).toBe(401)
})

test('keeps the tenants apart', async () => {
  // The large page size fetches the orders in one page; with a short page the comparison below
  // would miss overlaps further on.
  const ids = async (tenant: string) =>
    (await get('/work-orders?page_size=500', tenant)).items.map((one: Json) => one.work_order_id)
  const [here, there] = [await ids('TENANT-EAST'), await ids('TENANT-PORT')]
  // The lower bounds keep the overlap check meaningful, since two empty lists would pass it too.
  expect(here.length).toBeGreaterThan(100)
  expect(there.length).toBeGreaterThan(50)
  expect(here.filter((id: string) => there.includes(id))).toEqual([])
  // Asked for from the default tenant, the other tenant's order is not found (404) rather than
  // forbidden (403).
  expect((await call('GET', `/work-orders/${there[0]}`)).status).toBe(404)
})

test('starts an order once it is approved, and finishes none that has not begun', async () => {
  const { items } = await get('/work-orders?status=pending&page_size=500')
  // An order that needs no approval has no `approval_status`, so it can start at once. The other
  // one is still held by its approval.
  const free = items.find((one: Json) => !one.approval_status)
  const waiting = items.find((one: Json) => one.approval_status === 'pending')
  const setStatus = (order: Json, status: string) =>
    call('PUT', `/work-orders/${order.work_order_id}/status?status=${status}`)

  // The refused jump must leave the order pending, or the start on the next line would fail.
  expect(await setStatus(free, 'completed')).toMatchObject({ status: 409 })
  expect(await setStatus(free, 'in-progress')).toMatchObject({ status: 200, body: { status: 'in-progress' } })
  // Both refusals are 409, so only the detail shows that the missing approval is the cause here.
  expect(await setStatus(waiting, 'in-progress')).toMatchObject({
    status: 409,
    body: { detail: 'workorder.approval_required' },
  })
})

test('gives a new order to the chosen department, and calls none late that has no end', async () => {
  // The order goes to the caller, because the overview counts only orders assigned to the person
  // who asks.
  const { user_id: assigned_to } = (await call('GET', '/auth/me')).body
  // `scheduled_end` is left out on purpose: without an end the order must not count as overdue.
  const wanted = { title: '月检', equipment_id: 'EQ-0001', department_id: 'DEP-04', assigned_to }
  expect((await call('POST', '/work-orders', wanted)).body).toMatchObject({ department_name: '机加设备组' })
  const { pending_work_orders } = await get('/workbench/overview')
  // Open orders are sorted by creation time, latest first, so the new order has to lead the list.
  expect(pending_work_orders.items[0]).toMatchObject({ title: '月检', is_overdue: false })
})

test('decides an approval step by step, back and forth, and its purchase request follows', async () => {
  const waiting = async () => (await get('/approvals/pending?page_size=500')).items as Json[]
  // A single step is required so that one approval settles the whole request.
  const own = async (type: string, states: string) =>
    (await get('/approvals/my-submissions?page_size=500')).items.find(
      (one: Json) => one.business_type === type && one.status === states && one.total_steps === 1,
    )
  // Taken before anyone else signs in, because the list depends on who asks. The batch at the end
  // picks its records from this snapshot.
  const before = await waiting()
  // The counts are those of the sample data; adding or removing a sample approval changes them.
  expect(before).toHaveLength(45)
  expect(new Set(before.map((one) => one.business_type)).size).toBe(10)

  await signIn('tech')
  // `record_id` names the approval and `business_id` the purchase request behind it. Both stay the
  // same through cancelling and resubmitting, so the helpers below can keep using them.
  const { record_id, business_id } = await own('purchase_request', 'pending')
  const act = (action: string, data: Json = {}) => call('POST', `/approvals/${record_id}/${action}`, data)
  const purchase = () => get(`/purchase-requests/${business_id}`)
  // The submitter may cancel and resubmit the request but not approve it.
  expect((await act('approve')).status).toBe(403)
  expect((await act('cancel')).status).toBe(200)
  expect(await purchase()).toMatchObject({ status: 'draft', approval_status: 'cancelled' })
  expect((await act('resubmit')).status).toBe(200)

  await signIn('demo')
  await act('return', { return_target: 'submitter', reason: '数量不对' })
  // A returned request can't be approved until its submitter sends it in again, even by the person
  // who returned it.
  expect((await act('approve')).status).toBe(409)
  await signIn('tech')
  // The newest notice comes first, and its text carries the reason given for the return.
  expect((await get('/notifications')).items[0]).toMatchObject({
    business_type: 'approval_returned',
    record_id,
    body: expect.stringContaining('数量不对'),
  })
  await act('resubmit', { comment: '已改为 4 件' })
  await signIn('demo')
  expect((await act('approve', { comments: '同意' })).body.status).toBe('approved')
  expect((await purchase()).status).toBe('approved')
  const history = await get(`/approvals/purchase_request/${business_id}/history`)
  // The history runs from oldest to newest. It gathers the remarks under `comments`, although they
  // were sent as `reason`, `comment` and `comments`.
  expect(history.map((one: Json) => one.comments)).toEqual(['', '数量不对', '已改为 4 件', '同意'])

  // A request in which this approver has already approved a step. It is the one that the batch
  // must fail.
  const twice = before.find((one) =>
    one.steps.some((step: Json) => step.approver_id === 'U-1001' && step.status === 'approved'),
  )!
  // With mode `any`, one approval is enough to finish the first step.
  const shared = before.find((one) => one.steps[0].approve_mode === 'any' && one.current_step === 1)!
  const record_ids = [twice.record_id, shared.record_id]
  // One failing record doesn't undo or stop the other: the batch reports one of each and the
  // shared request still moves on.
  const batch = await call('POST', '/approvals/batch-action', { action: 'approve', record_ids })
  expect(batch.body).toMatchObject({ succeeded: 1, failed: 1 })
  // The first two entries are the alternatives of step 1. One approval closes it and cancels the
  // other approver's entry, so step 2 becomes current while the request as a whole stays pending.
  expect(await get(`/approvals/${shared.record_id}`)).toMatchObject({
    status: 'pending',
    current_step: 2,
    steps: [{ status: 'approved' }, { status: 'cancelled' }, { status: 'pending' }],
  })
})

test('closes a group once, rates its orders once, and writes their costs', async () => {
  const { groups } = await get('/work-orders/hierarchy-groups?search=曳引系统大修&status=in-progress')
  const [{ hierarchy_group_id, work_orders }] = groups
  const [id, other] = work_orders.map((one: Json) => one.work_order_id)
  // Names only one order of the group; `more` adds or replaces fields for each attempt.
  const close = (more = {}) =>
    call('POST', '/work-orders/batch-update-hierarchy', {
      hierarchy_group_id,
      work_order_ids: [id],
      close_reason: 'other',
      ...more,
    })
  // The reason `other` needs a remark. This refusal must change nothing, as the same group is
  // closed next.
  expect((await close()).status).toBe(422)
  // The whole group is counted, although a single id was sent.
  expect((await close({ close_remark: '试运行正常' })).body).toEqual({ updated_count: work_orders.length })
  expect((await close({ close_remark: '试运行正常' })).status).toBe(409)
  expect(await get(`/work-orders/${id}`)).toMatchObject({ close_reason: 'other', status: 'completed' })
  // The reason is written only to the order that was named, not to the rest of the group.
  expect((await get(`/work-orders/${other}`)).close_reason).toBeUndefined()

  // Rating comes after the closing above, which has completed the order.
  const rate = () => call('POST', `/work-orders/${id}/rate`, { rating: 4, feedback: '' })
  expect(await rate()).toMatchObject({ status: 200, body: { status: 'rated' } })
  // Refusals that aren't 400, 403 or 422 would wait on the phone to be sent again.
  expect(await rate()).toMatchObject({
    status: 400,
    body: { message: expect.stringContaining('already_rated') },
  })

  const lines = `/cost/work-orders/${id}/items`
  // Expects two cost lines in this order. The first is addressed by `id` and can't be changed
  // here; the second is addressed by `cost_item_id` and can be edited and deleted.
  const [written, ofOffice] = (await get(lines)).items
  const change = { cost_type: 'other', quantity: 3, unit_price: 0.1 }
  expect((await call('PUT', `${lines}/${written.id}`, change)).status).toBe(409)
  // In floating point 3 * 0.1 is 0.30000000000000004, so the exact match with 0.3 holds only if
  // the amount is rounded.
  expect((await call('PUT', `${lines}/${ofOffice.cost_item_id}`, change)).body.amount).toBe(0.3)
  expect((await call('DELETE', `${lines}/${ofOffice.cost_item_id}`)).status).toBe(200)
  expect((await get(lines)).items).toMatchObject([{ id: written.id }])
})

test('makes orders of an accepted dispatch, which can be given back but not answered twice', async () => {
  const read = async () => (await get('/cross-tenant/dispatches/pending')).items as Json[]
  const [single] = (await read()).filter((one) => one.dispatch_status === 'pending')
  // A group with an order already rejected, to show that accepting the rest leaves that answer
  // alone.
  const group = (await read()).find((one) => one.status_summary?.rejected)!
  const answer = (action: string, data: Json) =>
    call('POST', `/cross-tenant/dispatches/${single!.dispatch_id}/${action}`, data)
  // Lists the statuses of the orders made from this dispatch, newest first. Comparing with the
  // earlier list shows that exactly one order was added.
  const received = async () =>
    (await get(`/work-orders?assigned_to=U-1002&search=${single!.title}`)).items.map(
      (one: Json) => one.status,
    )

  const before = await received()
  expect((await answer('accept', { assigned_to: 'U-1002' })).status).toBe(200)
  expect(await received()).toEqual(['pending', ...before])
  // An accepted dispatch can't be rejected any more; it can only be given back, as the next line
  // does.
  expect((await answer('reject', { reject_reason: '太晚了' })).status).toBe(409)
  expect((await answer('return', { return_reason: '备件未到' })).status).toBe(200)
  // Giving back cancels the order and keeps it in the list, so the length stays the same and only
  // the first status changes.
  expect(await received()).toEqual(['cancelled', ...before])

  const { batch_dispatch_id, total_work_orders, status_summary } = group
  await call('POST', '/cross-tenant/dispatches/hierarchy-group/accept', { batch_dispatch_id })
  const accepted = (await read()).find((one) => one.batch_dispatch_id === batch_dispatch_id)!
  // Reads the summary fetched before the acceptance; without open orders in it the next check
  // would prove little.
  expect(status_summary.pending).toBeGreaterThan(0)
  // Only pending orders become accepted. In a group of 4 with 1 rejected, that makes 3 accepted
  // and 1 rejected.
  expect(accepted.status_summary).toEqual({ pending: 0, accepted: total_work_orders - 1, rejected: 1 })
})

test('takes back no dispatch whose work is done', async () => {
  const dispatches = (await get('/cross-tenant/dispatches/pending')).items as Json[]
  const { dispatch_id, title } = dispatches.find((one) => one.dispatch_status === 'pending')!
  const answer = (action: string, data: Json) =>
    call('POST', `/cross-tenant/dispatches/${dispatch_id}/${action}`, data)
  await answer('accept', { assigned_to: 'U-1002' })
  // Looks the order up again on each call, so the last check sees its current status.
  const made = async () => (await get(`/work-orders?assigned_to=U-1002&search=${title}`)).items[0]
  const { work_order_id } = await made()
  // Both steps are needed in this order, because a pending order can't be completed directly. The
  // status travels in the body here, while the approval test above sends it in the query.
  for (const status of ['in-progress', 'completed']) {
    await call('PUT', `/work-orders/${work_order_id}/status`, { status })
  }
  // The finished order blocks the return, and the line below makes sure that the refusal hasn't
  // cancelled it.
  expect((await answer('return', { return_reason: '备件未到' })).status).toBe(409)
  expect((await made()).status).toBe('completed')
})

test('leaves a passed exam passed when it is failed later', async () => {
  const read = async () =>
    (await get('/training/records/my')).items.find((one: Json) => one.course_id === 'CO-006')
  const before = await read()
  const { attempt_id } = (await call('POST', '/training/attempts/start', { quiz_id: 'QZ-CO-006' })).body.data
  // No answers at all make a sure fail.
  const { data } = (await call('POST', `/training/attempts/${attempt_id}/submit`, { answers: [] })).body
  // Compares the whole course record, so the failed attempt may not alter any field of it, not
  // just the passed state.
  expect([data.is_passed, await read()]).toEqual([false, before])
})

test('gives work to people on duty who are qualified for it, and tells them', async () => {
  const { items } = await get('/work-orders?status=pending&unassigned=true&page_size=50')
  // The order must belong to a group, since the check and the assignment below work on groups.
  const crane = items.find((one: Json) => one.hierarchy_group_id && one.department_id === 'DEP-02')
  const { hierarchy_group_id, department_id } = crane
  // Without `include_all` only people who can take the work are offered; with it, others such as
  // U-1004 appear as well.
  const offered = async (all: boolean) =>
    (await get(`/work-orders/assignee-options?department_id=${department_id}&include_all=${all}`)).items.map(
      (one: Json) => one.user_id,
    )
  expect(await offered(false)).toEqual(['U-1002'])
  expect(await offered(true)).toContain('U-1004')

  const assign = (assigned_to: string) =>
    call('POST', '/work-orders/batch-assign-hierarchy', { hierarchy_group_id, assigned_to })
  const check = await get(`/qualifications/check?user_id=U-1004&hierarchy_group_id=${hierarchy_group_id}`)
  // With enforcement `block`, a missing qualification stops the assignment instead of just warning
  // about it.
  expect(check).toMatchObject({ qualified: false, enforcement: 'block' })
  expect((await assign('U-1004')).status).toBe(409)
  // Works only because the refused attempt before it left the group unassigned.
  expect((await assign('U-1002')).status).toBe(200)
  expect((await assign('U-1003')).status).toBe(409)

  await signIn('tech')
  // The group's notice is the newest one and names the group, not a single order.
  const [notice] = (await get('/notifications')).items
  expect(notice).toMatchObject({ business_type: 'work_order_batch_assigned', hierarchy_group_id })
})

test('keeps what customer and technician sign, one after the other, for the work of their day', async () => {
  const waiting = async () => (await get('/service-signatures/pending')).data.groups
  const [day] = await waiting()
  // The bytes are the word "ink" rather than a real picture, so the files can be compared as plain
  // text at the end.
  const picture = `data:image/png;base64,${Buffer.from('ink').toString('base64')}`
  const sign = (more: Json) => call('POST', '/service-signatures', { ...day, ...more })
  // A request with neither signature is refused.
  expect((await sign({})).status).toBe(422)
  expect((await sign({ technician_signature_base64: picture })).status).toBe(201)
  // One signature isn't enough: the day is still waiting, with its entry unchanged.
  expect(await waiting()).toContainEqual(day)
  // The second signature completes the record that the first one began, so both pictures are found
  // under this id.
  const { signature_id } = (await sign({ customer_signature_base64: picture })).body.data
  expect(await waiting()).not.toContainEqual(day)

  const record = (await get(`/service-signatures/${signature_id}`)).data
  expect(record.work_order_cards).toHaveLength(day.card_count)
  for (const path of [record.customer_signature_image_path, record.technician_signature_image_path]) {
    expect(await (await request(`/static/uploads/${path}`)).text()).toBe('ink')
  }
})

test('books spare parts until the stock is used up', async () => {
  const [order] = (await get('/work-orders?status=pending')).items
  const stockOf = async () => (await get('/spare-parts?keyword=ED-50')).items[0]
  // Taking exactly the quantity in stock brings it to 0 in one booking.
  const { part_id, storage_location_id, quantity } = await stockOf()
  const line = { part_id, storage_location_id, quantity }
  // The part is sent both at the top level and in `items`, yet it must be booked once, as `saved:
  // 1` shows.
  const take = (more = {}) =>
    call('POST', `/work-orders/${order.work_order_id}/materials`, { ...line, items: [line], ...more })

  expect(await take()).toMatchObject({ status: 201, body: { saved: 1 } })
  expect((await stockOf()).quantity).toBe(0)
  expect(await take()).toMatchObject({ status: 422, body: { detail: 'inventory.insufficient' } })
  // `allow_adjust` lets the same quantity through although the stock is at 0.
  expect((await take({ allow_adjust: true })).status).toBe(201)
})

test('pages through a long history and refuses to delete what has one', async () => {
  const path = '/equipment/EQ-0001/maintenance-history?page_size=10&page='
  const first = await get(`${path}1`)
  const last = await get(path + first.total_pages)
  expect(first.total).toBeGreaterThan(30)
  expect(first.items).toHaveLength(10)
  // With 37 entries the last page holds 37 % 10 = 7. With 40 the remainder is 0, and `|| 10`
  // stands for a full last page.
  expect(last.items).toHaveLength(first.total % 10 || 10)

  const { status, body } = await call('DELETE', '/equipment/EQ-0001')
  expect(status).toBe(409)
  // The refusal lists what still refers to the equipment, with a count for each type.
  expect(body.detail.references).toContainEqual({ type: 'component_children', count: 3 })
})

test('keeps uploads: pictures are shown, anything else is only saved', async () => {
  const [order] = (await get('/work-orders?type=校准')).items
  // Uploads a file and then fetches it from the URL in the answer, so the checks look at how it is
  // served.
  const send = async (name: string, type: string) => {
    const form = new FormData()
    form.set('file', new File(['content'], name, { type }))
    form.set('type', 'photo')
    const { url } = (await call('POST', `/work-orders/${order.work_order_id}/attachments`, form)).body
    return request(url)
  }
  const picture = await send('a.png', 'image/png')
  expect(picture.headers.get('Content-Type')).toBe('image/png')
  expect(await picture.text()).toBe('content')
  // `attachment` makes a browser save the page instead of opening it.
  expect((await send('a.html', 'text/html')).headers.get('Content-Disposition')).toBe('attachment')
  expect(await get(`/work-orders/${order.work_order_id}/attachments`)).toHaveLength(2)
})

test('delivers instructions as PDF files that can be read', async () => {
  const { items } = await get('/sop-links/match?equipment_id=EQ-0001&work_order_type=巡检')
  const address = items.find((one: Json) => one.source_id === 'PDF-101').pdf_download_url
  // The address alone isn't enough; the same file is delivered once the session's header is sent.
  expect((await request(address)).status).toBe(401)
  const file = await request(address, { headers: authorization() })
  const document = await getDocument({ data: new Uint8Array(await file.arrayBuffer()) }).promise
  const { items: texts } = await (await document.getPage(1)).getTextContent()
  // Reads text out of the parsed page, which a damaged or merely renamed file would not survive.
  expect(texts[0]).toMatchObject({ str: 'SOP-101 Monthly crane inspection' })

  const [order] = (await get('/work-orders?search=更换冷却泵')).items
  const report = () =>
    request(`/api/v1/report/export/workorder/${order.work_order_id}?format=pdf`, {
      headers: authorization(),
    })
  // The first request for a report answers 503 and the second delivers it, so a client has to ask
  // again.
  expect((await report()).status).toBe(503)
  const data = new Uint8Array(await (await report()).arrayBuffer())
  expect((await getDocument({ data }).promise).numPages).toBe(3)
})

test('pushes a notice to the person that it is for, and to nobody without a session', async () => {
  const { wsPort } = await listen()
  const subscribe = (user_id: string) => {
    const socket = new WebSocket(`ws://127.0.0.1:${wsPort}`)
    // A socket can't send while it is still connecting, so the subscription waits for `open`.
    socket.on('open', () =>
      socket.send(JSON.stringify({ action: 'subscribe_notifications', user_id, tenant_id: 'TENANT-EAST' })),
    )
    return socket
  }
  // This person hasn't signed in, so the server must close the socket. If it stayed open, the test
  // would hang here until its time limit.
  const stranger = subscribe('U-1002')
  await new Promise((resolve) => stranger.once('close', resolve))

  const socket = subscribe('U-1001')
  // Listens before any notice is sent, so the first message can't be missed.
  const message = new Promise<string>((resolve) => socket.once('message', (data) => resolve(String(data))))
  const notify = () =>
    request('/demo/notify', { method: 'POST', body: '{"business_type":"approval_submit"}' })
  // Nothing tells the test when the subscription has taken effect, and a notice sent earlier would
  // be lost. It therefore repeats the request every 20 ms until a message arrives.
  const again = setInterval(notify, 20)
  const { type, data } = JSON.parse(await message)
  clearInterval(again)
  expect(type).toBe('notification')
  expect(data).toMatchObject({ business_type: 'approval_submit', target_user: 'demo' })
  // The person the notice is for learns which record it leads to. Anyone else, as checked below,
  // gets only its id and whose it is.
  expect((await get(`/notifications/landing/${data.id}`)).record_id).toBe(data.record_id)
  await signIn('tech')
  expect(await get(`/notifications/landing/${data.id}`)).toEqual({
    notification_id: data.id,
    target_user: 'demo',
  })
})
