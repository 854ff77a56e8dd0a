/** The way from a work order or a group to the approval that stands behind it. */
import { patience } from '@/platform/patience'
import * as pages from '@/platform/screens/pages'
import type { ApprovalRecord } from '@/types'
import { getApprovalByBusiness } from '@/utils/api'
import type { OrderRecord } from '@/records/orders'
import { firstOf, firstText } from '@/utils/server/replies'
import { within } from '@/utils/within'

interface ResolveOptions {
  /** Ids that the record itself carries count. */
  own?: boolean
  /** A failed lookup is tried once more as a plain work order. */
  retry?: boolean
}

/** The id of the approval record of an order or a group, '' when there is none. */
export async function resolveRecordId(
  record: OrderRecord | null,
  { own = true, retry = true }: ResolveOptions = {},
): Promise<string> {
  if (!record) return ''
  const carried = own && firstOf(record, ['record_id', 'approval_record_id', 'approval_id'], 'filled')
  if (carried) return String(carried)
  // An order of a group has the group's approval.
  const group = record.hierarchy_group_id
  const id = String(group || record.work_order_id || '')
  if (!id) return ''
  const lookup = getApprovalByBusiness(group ? 'work_order_group' : 'work_order_create', id)
  const reply = await lookup.catch((error: unknown) => {
    if (!retry) throw error
    return getApprovalByBusiness('work_order', String(record.work_order_id || id))
  })
  return recordIdOf(reply)
}

/** The id of a record, or of the first of several, whichever name it goes by. */
export const recordIdOf = (reply: ApprovalRecord | ApprovalRecord[] | null | undefined): string =>
  firstText([reply].flat()[0], ['record_id', 'id', 'approval_id'])

/**
 * Opens the approval of an order or a group; false when there is none. Nobody is led on from another screen, nor after
 * `left`, which resolves when they have gone elsewhere on this one.
 */
export async function openApproval(record: OrderRecord | null, left?: Promise<null>): Promise<boolean> {
  const screen = pages.stack.value.at(-1)
  const found = resolveRecordId(record)
  const id = await within(patience, left ? Promise.race([found, left]) : found)
  if (id === null || screen !== pages.stack.value.at(-1)) return true
  if (id) await pages.push('approval-detail', { id })
  return id !== ''
}
