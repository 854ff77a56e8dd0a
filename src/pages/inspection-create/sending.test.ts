import { expect, it, vi } from 'vitest'
import { RequestError } from '@/utils/api'
import { useSending } from './sending'

const api = vi.hoisted(() => ({ createWorkOrder: vi.fn(), getWorkOrders: vi.fn() }))
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), ...api }))

it('makes an order once when the answer gets lost', async () => {
  const send = useSending('EQ-1')
  const body = { title: '点检', equipment_id: 'EQ-1' } as never
  api.createWorkOrder.mockRejectedValue(new RequestError('no answer'))
  api.getWorkOrders.mockRejectedValue(new RequestError('no network'))
  await expect(send(body)).rejects.toThrow('no answer')

  const made = (work_order_id: string, created_at: Date) => ({
    ...(body as object),
    work_order_id,
    created_at,
  })
  const yesterday = made('WO-1', new Date(Date.now() - 86_400_000))
  api.getWorkOrders.mockResolvedValue({ items: [yesterday, made('WO-2', new Date())] })
  expect(await send(body)).toMatchObject({ work_order_id: 'WO-2' })
  expect(api.createWorkOrder).toHaveBeenCalledOnce()
})
