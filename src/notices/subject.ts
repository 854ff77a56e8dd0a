/** What a notice is about, past the many forms in which servers name it. */
import type { Notification, PendingGroupTarget, ServerList, TopNotice } from '@/types'
import { firstOf, firstText, isRecord } from '@/utils/server/replies'

/** Notifications, and what was made of them to be shown. */
export type Notice = Partial<Notification> | TopNotice

export type DispatchView = 'dispatch-mgmt' | 'quick-assign'

/** What may be opened, each with what names it. */
export interface Subjects {
  /** A grouped work order. */
  group: PendingGroupTarget
  /** Work that is given to people, or offered by another company. */
  dispatch: DispatchView
  order: string
  /** Work orders, but none in particular. */
  orders: null
  /** The approval's record, and what is to be approved: either may be ''. */
  approval: { record: string; business: string }
  /** An equipment whose warranty, inspection or service life runs out. */
  equipment: string
  certificates: null
  sensorAlert: string
  purchase: string
  stock: null
  training: null
  /** Nothing that could be opened. */
  other: null
}
export type Subject = { [Kind in keyof Subjects]: { kind: Kind; named: Subjects[Kind] } }[keyof Subjects]

/** The server spells them in two ways. */
export const assignments = ['work_order_assign', 'work_order_assigned']
export const batchAssignments = ['work_order_batch_assign', 'work_order_batch_assigned']

const typeOf = (notice: unknown) => firstText(notice, ['business_type', 'businessType'])
const idOf = (notice: unknown) => firstText(notice, ['business_id', 'businessId'])
const linkOf = (notice: unknown) => firstText(notice, ['action_url', 'actionUrl'])
const begins = (type: string, ...words: string[]) => words.some((word) => type.startsWith(word))

/** Whether it belongs to dispatching. To the engineer a single assigned order is that order. */
export function isDispatchNotice(notice: Notice): boolean {
  const type = typeOf(notice)
  const link = linkOf(notice)
  if (assignments.includes(type)) {
    if (idOf(notice).startsWith('WO-') && !link.includes('group=')) return false
    if (begins(idOf(notice), 'HG-', 'BD-') || link.includes('group=')) return true
  }
  return (
    notice.category === 'dispatch' ||
    type === 'cross_tenant_dispatch' ||
    type.startsWith('dispatch') ||
    batchAssignments.includes(type) ||
    link.includes('/dispatch') ||
    link.includes('quick-assign')
  )
}

export const dispatchView = (notice: Notice): DispatchView =>
  linkOf(notice).includes('quick-assign') ? 'quick-assign' : 'dispatch-mgmt'

const isAlert = (notice: Notice, type: string): boolean =>
  notice.category === 'alert' ||
  type === 'sensor_alert' ||
  begins(
    type,
    'inventory_alert',
    'warranty_',
    'scrap_',
    'mandatory_inspection_',
    'tool_inspection',
    'cert_expiry',
  )

/** Decides icon, tag and colour. The tab in which a notification is listed goes by its own category. */
export function noticeCategory(notice: Notice): string {
  const type = typeOf(notice)
  if (assignments.includes(type) || isDispatchNotice(notice)) return 'dispatch'
  return isAlert(notice, type) ? 'alert' : notice.category || ''
}

const groupFields = [
  'hierarchy_group_id',
  'hierarchyGroupId',
  'group_id',
  'groupId',
  'body_params.hierarchy_group_id',
  'body_params.group_id',
  'title_params.hierarchy_group_id',
  'title_params.group_id',
]

/** The grouped work order that a notice is about, or null. */
export function groupedWorkOrderTarget(notice: unknown): PendingGroupTarget | null {
  const text = (...fields: string[]) => String(firstOf(notice, fields, 'filled') ?? '').trim()
  const businessType = typeOf(notice).trim().toLowerCase()
  const businessId = idOf(notice).trim()
  const category = text('category').toLowerCase()
  const link = text('action_url', 'actionUrl', 'navigateUrl')
  const id =
    text(...groupFields) ||
    (begins(businessId, 'HG-', 'BD-') && businessId) ||
    ['hierarchy_group_id', 'group_id', 'group'].map((name) => readUrlParam(link, name)).find(Boolean)
  const isWork =
    ['work_order', 'dispatch'].includes(category) || begins(businessType, 'work_order', 'dispatch')
  if (!id || !isWork) return null
  const params = (name: string) => {
    const value = firstOf(notice, [name], 'filled')
    return isRecord(value) ? value : null
  }
  return {
    hierarchy_group_id: id,
    title: text('title', 'message'),
    message: text('message', 'title'),
    detail: text('detail', 'body'),
    category,
    business_type: businessType,
    business_id: businessId,
    action_url: text('action_url', 'actionUrl'),
    body_params: params('body_params'),
    title_params: params('title_params'),
    ts: Date.now(),
  }
}

/** It names nothing, and says nothing of itself: no screen could show it. */
export const isPlaceless = (notice: Notice) =>
  subjectOf(notice).kind === 'other' && !notice.category && !typeOf(notice)

function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** A parameter of a link, which may be percent-encoded as a whole. */
function readUrlParam(link: string, name: string): string {
  const pattern = new RegExp(`[?&#]${name}=([^&#]*)`, 'i')
  const found = [link, decoded(link)].map((text) => pattern.exec(text)?.[1]).find(Boolean)
  return decoded(found ?? '').trim()
}

const approvalFields = [
  'record_id',
  'recordId',
  'approval_record_id',
  'approvalRecordId',
  'approval_id',
  'approvalId',
]

/**
 * The first row that fits decides. `exact`: the business type counts to the letter, and the category doesn't make an
 * approval or an order of it.
 */
export function subjectOf(notice: Notice, { exact = false } = {}): Subject {
  const group = groupedWorkOrderTarget(notice)
  if (group) return { kind: 'group', named: group }

  const lower = (text: string) => (exact ? text : text.toLowerCase())
  const type = lower(typeOf(notice))
  const category = (notice.category ?? '').toLowerCase()
  if (isDispatchNotice({ ...notice, category, business_type: type })) {
    return { kind: 'dispatch', named: dispatchView(notice) }
  }
  const id = idOf(notice)
  if (type.startsWith('work_order') && id.startsWith('WO-')) return { kind: 'order', named: id }
  if (type.startsWith('approval') || (!exact && category === 'approval')) {
    return { kind: 'approval', named: { record: firstText(notice, approvalFields), business: id } }
  }
  if (type.startsWith('work_order') || (!exact && category === 'work_order'))
    return { kind: 'orders', named: null }
  if (id && begins(type, 'warranty_', 'scrap_', 'mandatory_inspection_', 'tool_inspection')) {
    return { kind: 'equipment', named: id }
  }
  if (type.startsWith('cert_expiry')) return { kind: 'certificates', named: null }
  if (id && type === 'sensor_alert') return { kind: 'sensorAlert', named: id }
  if (type === 'purchase_request_auto_created') return { kind: 'purchase', named: id }
  if (type.startsWith('inventory_alert')) return { kind: 'stock', named: null }
  if (type.startsWith('training')) return { kind: 'training', named: null }
  return { kind: 'other', named: null }
}

const listsOf: { [Kind in keyof Subjects]?: ServerList[] } = {
  group: ['work-orders'],
  order: ['work-orders'],
  orders: ['work-orders'],
  dispatch: ['work-orders', 'cross-tenant'],
  approval: ['approvals'],
  equipment: ['equipment'],
  purchase: ['purchase-requests'],
  stock: ['alerts'],
  training: ['records'],
}

/** The names of what may have changed: see `utils/changes`. */
export const changedBy = (notice: Notice): string[] => [
  'notifications',
  ...(listsOf[subjectOf(notice).kind] ?? []),
  idOf(notice),
  firstText(notice, approvalFields),
  firstText(notice, groupFields),
]
