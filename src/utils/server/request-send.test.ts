/*
 * Runs the real request code against a stubbed `fetch` and checks what counts as a reply, whatever
 * way the request took. The ways in `ways` all go through the same cases, so that none treats the
 * page of a public network differently. Further cases cover the change messages that writes send
 * out and the tidying of reply bodies. A token is stored before each case and the stub removed
 * after it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { fetchFile } from '@/composables/documents/open-file'
import { requestSession } from '@/pages/login/requests'
import { on } from '@/platform/bus'
import * as files from '@/platform/device/files'
import * as store from '@/platform/storage/store'
import { MobileAuth } from '../mobile-auth'
import { getCountLines, getNotifications, getOpenCounts, matchSopLinks } from '../api'
import { apiRequest, uploadWorkOrderFile } from './request'

/**
 * Builds a new Response for every call, since a body can be read only once and some cases send
 * several requests. A 204 must have null as its body, or the constructor throws.
 */
const answer = (status: number, body: string | null, type?: string) =>
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => new Response(body, { status, headers: type ? { 'Content-Type': type } : {} })),
  )

/**
 * The file has to be stored first, because the upload takes the address that `files.create`
 * returns.
 */
const upload = async () => uploadWorkOrderFile('WO-1', await files.create(new Blob(['x']), 'a.png'))
const ways: Record<string, () => Promise<unknown>> = {
  'the request wrapper': () => apiRequest('/a', { method: 'POST', data: {} }),
  'the session': () => MobileAuth.post('/a', {}),
  'the sign-in': () => requestSession({ username: 'a', password: 'b' }, 'T-1'),
  'an upload': upload,
  'a download': () => fetchFile('/files/a.pdf'),
}

beforeEach(() => store.set('kalvio_token', 'secret'))
afterEach(() => vi.unstubAllGlobals())

describe.each(Object.entries(ways))('%s', (_, ask) => {
  // None of these starts with a doctype or a plain html tag, so recognition can't rest on those
  // alone.
  it.each([
    '<script>location = "http://wifi/"</script>',
    '<head><title>Free WiFi</title>',
    '<!-- hotspot --><html></html>',
  ])('takes the page of a public network for no reply: %s', async (page) => {
    answer(200, page, 'text/html; charset=utf-8')
    // Turns the rejection into a value. Had the request succeeded, its reply would land here and
    // fail the match below.
    const error = await ask().catch((failure: unknown) => failure)
    // Some ways wrap the platform's failure as `detail`, others reject with the failure itself;
    // both must name the network.
    expect((error as { detail?: unknown }).detail ?? error).toMatchObject({ kind: 'network' })
  })
})

it('takes an empty success for what it is', async () => {
  answer(204, null)
  // There is nothing to compare: one rejection among the three fails the case.
  await Promise.all([apiRequest('/a', { method: 'DELETE' }), MobileAuth.put('/a'), upload()])
})

// The last column is what listeners hear. A refused write is told like a successful one, a read
// tells nothing, and a DELETE that succeeded leaves out the id.
it.each<['POST' | 'DELETE' | 'GET', number, string[]]>([
  ['POST', 200, ['orders', 'WO-1']],
  ['POST', 409, ['orders', 'WO-1']],
  // What is gone can't be read again.
  ['DELETE', 200, ['orders']],
  ['GET', 200, []],
])('names what a %s may have changed that ended with %i', async (method, status, names) => {
  const told: string[] = []
  // The path splits into '', 'orders' and 'WO-1'; the filter takes away the empty part before the
  // first slash. The query is cut off earlier, so its '/b' adds no name.
  const off = on('records-changed', (changed) => told.push(...changed.filter(Boolean)))
  answer(status, '{}')
  await apiRequest('/orders/WO-1?a=/b', { method }).catch(() => {})
  off()
  expect(told).toEqual(names)
})

it('signs nobody out for the page of a public network', async () => {
  // No type is given, so Response labels the page as plain text: it has to be known by its
  // content. Without a status the 401 branch isn't reached and the token stays.
  answer(401, '<html>Sign in to the WiFi</html>')
  await expect(apiRequest('/a')).rejects.toMatchObject({ status: undefined })
  await expect(MobileAuth.get('/a')).rejects.toMatchObject({ status: undefined })
  expect(store.get('kalvio_token')).toBe('secret')
})

it('leaves a refusal of the proxy before the server its status', async () => {
  // Unlike the 401 above, this page keeps its status, which tells the user's side that the file
  // was refused and not that the network failed.
  answer(413, '<html>Request Entity Too Large</html>')
  await expect(upload()).rejects.toMatchObject({ status: 413 })
})

it('reads ids, codes and names as texts and no empty records, and leaves measured values and what people have filled in', async () => {
  // Fields come in contrasting pairs: `plan_date` loses its time but `created_at` keeps it,
  // `is_rated` becomes true but `draft_completed` stays 1, and null leaves `steps` and `parts` but
  // not `points`. Nothing inside `extra_attributes` changes.
  const order = {
    work_order_id: 31,
    title: 2026,
    main_content: 12,
    plan_date: '2026-03-05T00:00:00',
    created_at: '2026-03-05T00:00:00',
    is_rated: 1,
    has_photos: 0,
    draft_completed: 1,
    equipment: { name: 7, health_score: 98 },
    steps: [{ approver_id: 5, step_number: 1 }, null],
    work_order_ids: [31, 32],
    points: [null, 3],
    parts: [null],
    extra_attributes: { model_no: 12 },
  }
  answer(200, JSON.stringify(order))
  expect(await apiRequest('/a')).toEqual({
    work_order_id: '31',
    title: '2026',
    main_content: '12',
    plan_date: '2026-03-05',
    created_at: '2026-03-05T00:00:00',
    is_rated: true,
    has_photos: false,
    draft_completed: 1,
    equipment: { name: '7', health_score: 98 },
    steps: [{ approver_id: '5', step_number: 1 }],
    work_order_ids: ['31', '32'],
    parts: [],
    points: [null, 3],
    extra_attributes: { model_no: 12 },
  })
  answer(200, JSON.stringify(order))
  // The same body again, now untouched: numbers stay numbers and null entries stay in place.
  expect(await apiRequest('/a', { asSent: true })).toEqual(order)
})

// Screens read `items`, so each of these wraps a bare list. The id is a text already, which keeps
// the tidying out of the comparison.
it.each<[string, () => Promise<unknown>]>([
  ['notifications', () => getNotifications()],
  ['documents', () => matchSopLinks()],
  ['open counts', () => getOpenCounts('equipment-inventories')],
  ['lines of a count', () => getCountLines('equipment-inventories', 'IC-1', 1)],
])('reads %s that come as a bare list', async (_, ask) => {
  answer(200, '[{"id":"1"}]')
  expect(await ask()).toEqual({ items: [{ id: '1' }] })
})
