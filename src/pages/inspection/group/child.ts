/** The orders of a group that are inspected together: which are done, and what their checklists sum up to. */
import { codeAmongNamesakes as codeOf } from '@/records/orders'
import { isRecord } from '@/utils/server/replies'
import type { WorkOrder } from '@/types'
import { isChildDone } from '@/vocabulary/order-status'
import { isItemCompleted } from '../checklist/completeness'
import { textIn } from '../checklist/localized'
import {
  getChecklistSummaryStatus,
  normalizeChecklistSummaryStatusValue,
  type SummaryStatus,
} from '../checklist/summary'
import { isFinishedOrder } from '../order'
import { extractChecklistFromDraftPayload, type DraftItem } from '../saving/reading'

export interface Child {
  readonly id: string
  /** None when it could not be loaded. */
  record: WorkOrder | null
  /** Every item is answered, as far as this phone knows. */
  complete: boolean
  /** What its answers sum up to; '' when they say nothing, or aren't complete. */
  status: SummaryStatus
  /** Why nobody could get to it; '' unless it is marked so. */
  na: string
}

export const isBatchWorkOrderServerDone = (record: WorkOrder | null | undefined): boolean =>
  Boolean(record?.is_completed) || isChildDone(record?.status)

export const isBatchWorkOrderDone = (child: Child): boolean =>
  child.record !== null && (isBatchWorkOrderServerDone(child.record) || child.complete || child.na !== '')

export const batchCompletedCount = (children: readonly Child[]): number =>
  children.filter(isBatchWorkOrderDone).length

/** Everything is done, and not everything has been submitted before. */
export const canSubmitGroup = (children: readonly Child[]): boolean =>
  children.length > 0 &&
  !children.every(({ record }) => isFinishedOrder(record)) &&
  children.every(isBatchWorkOrderDone)

const isRootOrder = ({ record }: Child) => {
  const root = String(record?.hierarchy_root_equipment_id || record?.root_equipment_id || '')
  return root !== '' && root === String(record?.equipment_id ?? '')
}

/** The order of the group's main equipment, at which the site is checked. */
export const currentBatchRootWorkOrder = (children: readonly Child[]): Child | undefined =>
  children.find((child) => !child.na && isRootOrder(child)) ?? children[0]

/** The order on which the hours of the whole group are booked: one that was completed before takes none. */
export const hoursCarrier = (children: readonly Child[]): Child | undefined => {
  const open = children.filter((child) => !child.na && !isFinishedOrder(child.record))
  return open.find(isRootOrder) ?? open[0]
}

export const isDraftChecklistFullyCompleted = (items: readonly unknown[] | null | undefined): boolean =>
  Boolean(items?.length) &&
  items!.every(
    (item) =>
      isRecord(item) && (item.completed === true || (item.completed !== false && isItemCompleted(item))),
  )

const statusFields = [
  'summary_status',
  'summaryStatus',
  'result_status',
  'resultStatus',
  'check_result',
  'checkResult',
  'inspection_status',
  'inspectionStatus',
]

/** What the server's record says of the result. */
export function getBatchStatusFromWorkOrderRecord(record: WorkOrder | null | undefined): SummaryStatus {
  if (!record) return ''
  const told = statusFields
    .map((field) => record[field])
    .find((value) => value !== undefined && value !== null)
  const status = normalizeChecklistSummaryStatusValue(told)
  if (status) return status
  const checklists = [record.checklist_json, record.checklist, record.items].map(
    extractChecklistFromDraftPayload,
  )
  const items = checklists.find((list) => list?.length)
  return items ? getChecklistSummaryStatus(items) : record.has_abnormal === true ? 'wear' : ''
}

/** The mark of a child in the drawer and among the dots; '' until it is complete. */
export function getBatchWorkOrderStatus(child: Child): SummaryStatus {
  if (!child.complete && !isBatchWorkOrderServerDone(child.record)) return ''
  return child.status || getBatchStatusFromWorkOrderRecord(child.record) || 'normal'
}

/** What a draft tells of a child that isn't open. */
export function statusFromDraft(items: readonly DraftItem[] | null): Pick<Child, 'complete' | 'status'> {
  const complete = isDraftChecklistFullyCompleted(items)
  return { complete, status: complete ? getChecklistSummaryStatus(items) : '' }
}

export const newChild = (id: string, record: WorkOrder | null): Child => ({
  id,
  record: record && { ...record, work_order_id: id },
  complete: isBatchWorkOrderServerDone(record) || Boolean(record?.draft_completed),
  status: isBatchWorkOrderServerDone(record) ? getBatchStatusFromWorkOrderRecord(record) : '',
  na: '',
})

export const getBatchEquipmentName = (record: WorkOrder | null | undefined): string =>
  record
    ? textIn(record.equipment_name_i18n, record.equipment_name || record.title || record.work_order_id || '-')
    : '-'

export const getBatchEquipmentMeta = (record: WorkOrder | null | undefined): string =>
  String(
    record?.equipment_model_code ||
      record?.model_code ||
      record?.equipment_code ||
      record?.asset_number ||
      '',
  )

/** What tells a part from others of its group that have the same name; '' when its name does. */
export function codeAmongNamesakes(children: readonly Child[], { record }: Child): string {
  const orders = children.flatMap((child) => child.record ?? [])
  return record ? codeOf(orders, record, getBatchEquipmentName) : ''
}
