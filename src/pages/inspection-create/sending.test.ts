/*
 * Checks that useSending makes an order once although an answer got lost. Each test first lets
 * both the sending and the look for its result fail, which leaves the attempt unsure, and then
 * lets the list show the order. The unsure attempts live in the sender, so a test must keep using
 * the same `send`.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import { RequestError } from '@/utils/api'
import { useSending } from './sending'

const api = vi.hoisted(() => ({ createWorkOrder: vi.fn(), getWorkOrders: vi.fn() }))
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), ...api }))

beforeEach(() => void vi.resetAllMocks())

it('makes an order once when the answer gets lost', async () => {
  const send = useSending('EQ-1')
  const body = { title: '点检', equipment_id: 'EQ-1' } as never
  // Every creation fails here, so the result further down can only come from the list.
  api.createWorkOrder.mockRejectedValue(new RequestError('no answer'))
  api.getWorkOrders.mockRejectedValue(new RequestError('no network'))
  await expect(send(body)).rejects.toThrow('no answer')

  const made = (work_order_id: string, created_at: Date) => ({
    ...(body as object),
    work_order_id,
    created_at,
  })
  // Same title and equipment, but a day older than the attempt: only its time tells it from WO-2.
  const yesterday = made('WO-1', new Date(Date.now() - 86_400_000))
  api.getWorkOrders.mockResolvedValue({ rows: [yesterday, made('WO-2', new Date())] })
  expect(await send(body)).toMatchObject({ work_order_id: 'WO-2' })
  expect(api.createWorkOrder).toHaveBeenCalledOnce()
})

it('makes another order of what was changed after a lost answer only when its user wants one', async () => {
  const send = useSending('EQ-1')
  const body = { title: '点检', equipment_id: 'EQ-1', description: '' }
  api.createWorkOrder.mockRejectedValueOnce(new RequestError('no answer'))
  api.getWorkOrders.mockRejectedValueOnce(new RequestError('no network'))
  await expect(send(body as never)).rejects.toThrow('no answer')

  const made = { ...body, work_order_id: 'WO-1', created_at: new Date() }
  api.getWorkOrders.mockResolvedValue({ rows: [made] })
  api.createWorkOrder.mockResolvedValue({ work_order_id: 'WO-2' })
  // The refusal comes first: it leaves the earlier attempt unsure, so the second round is asked
  // again.
  for (const [wantsAnother, id] of [
    [false, 'WO-1'],
    [true, 'WO-2'],
  ] as const) {
    // Not awaited yet, since it can't settle before the question is answered.
    const sent = send({ ...body, description: '加急' } as never)
    // oxlint-disable-next-line no-await-in-loop
    await vi.waitFor(() => expect(openQuestion.value).not.toBeNull())
    void openQuestion.value!.answer(wantsAnother)
    // oxlint-disable-next-line no-await-in-loop
    expect(await sent).toMatchObject({ work_order_id: id })
  }
})
