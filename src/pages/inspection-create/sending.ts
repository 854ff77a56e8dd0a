/** Sends the new orders, once: without an answer they may have been made all the same. */
import { confirm } from '@/composables/asking/confirm'
import { useSureWrite, type Tried } from '@/composables/writing/sure-write'
import type { Attempt } from '@/types'
import { createWorkOrder, createWorkOrders, getWorkOrders } from '@/utils/api'
import { translate as t } from '@/utils/i18n'
import { findArrived } from '@/utils/offline/arrival'
import type { creationBody } from './order'

type Body = ReturnType<typeof creationBody>
interface Created {
  work_order_id: string
  approval_required: boolean
}

/** The order of the equipment itself, which is always among them, as the server would have answered it. */
async function findCreated(id: string, { title }: Body, attempt: Attempt): Promise<Created | undefined> {
  const newest = { page: 1, page_size: 50, sort_by: 'created_at', order: 'desc' }
  const { rows } = await getWorkOrders({ ...newest, equipment_id: id, include_hierarchy_children: 'true' })
  const order = { title, equipment_id: id }
  const found = findArrived(rows, order, ['title', 'equipment_id'], attempt)
  return (
    found && {
      work_order_id: found.work_order_id,
      approval_required: found.approval_status === 'pending',
    }
  )
}

const createsAnother = async ({ work_order_id: id }: Created) =>
  (await confirm({
    title: t('inspectionCreate.arrivedBefore'),
    message: t('inspectionCreate.arrivedBeforeAsk', { id }),
    ok: t('repair.sendAsWell'),
    cancel: t('repair.dontSend'),
  })) !== false

/** Answers the server's reply. Rejects when it refused, or when nobody knows whether there are any. */
export function useSending(id: string, tried: Tried = { unsure: {} }) {
  const write = useSureWrite<unknown>(tried)

  /** The order that an earlier try has made of something else, unless its user wants another one. */
  async function madeBefore(key: string): Promise<Created | undefined> {
    for (const earlier of Object.keys(tried.unsure).filter((other) => other !== key)) {
      // oxlint-disable-next-line no-await-in-loop -- mostly there is only one
      const made = (await write.lookFor(earlier, (attempt) =>
        findCreated(id, JSON.parse(earlier), attempt),
      )) as Created | undefined
      // oxlint-disable-next-line no-await-in-loop
      if (made && !(await createsAnother(made))) return made
    }
    return undefined
  }

  return async (body: Body): Promise<unknown> => {
    const key = JSON.stringify(body)
    const made = await madeBefore(key)
    if (made) return made
    return write(
      key,
      () => ('selected_equipment_ids' in body ? createWorkOrders(body) : createWorkOrder(body)),
      (attempt) => findCreated(id, body, attempt),
    )
  }
}
