/** Sends the new orders, once: without an answer they may have been made all the same. */
import { useSureWrite, type Tried } from '@/composables/writing/sure-write'
import type { Attempt, WorkOrder } from '@/types'
import { apiRequest, createWorkOrder, getWorkOrders } from '@/utils/api'
import { findArrived } from '@/utils/offline/arrival'
import { readList } from '@/utils/server/replies'
import type { creationBody } from './order'

type Body = ReturnType<typeof creationBody>

/** The order of the equipment itself, which is always among them, as the server would have answered it. */
async function findCreated(id: string, { title }: Body, attempt: Attempt): Promise<object | undefined> {
  const newest = { page: 1, page_size: 50, sort_by: 'created_at', order: 'desc' }
  const reply = await getWorkOrders({ ...newest, equipment_id: id, include_hierarchy_children: 'true' })
  const order = { title, equipment_id: id }
  const found = findArrived(readList<WorkOrder>(reply), order, ['title', 'equipment_id'], attempt)
  return (
    found && {
      work_order_id: found.work_order_id,
      approval_required: found.approval_status === 'pending',
    }
  )
}

/** Answers the server's reply. Rejects when it refused, or when nobody knows whether there are any. */
export function useSending(id: string, tried?: Tried) {
  const write = useSureWrite<unknown>(tried)

  return (body: Body): Promise<unknown> =>
    write(
      JSON.stringify(body),
      () =>
        'selected_equipment_ids' in body
          ? apiRequest('/api/v1/work-orders/create-hierarchy', { method: 'POST', data: body })
          : createWorkOrder(body),
      (attempt) => findCreated(id, body, attempt),
    )
}
