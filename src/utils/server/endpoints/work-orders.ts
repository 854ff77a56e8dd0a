/** Work orders and groups, and what hangs off them: ratings, attachments, checklists and drafts. */
import { patience } from '@/platform/patience'
import type { Attachment, HierarchyGroup, User, WorkOrder } from '@/types'
import { path, query } from '../address'
import {
  attachmentLists,
  firstText,
  readFullPage,
  readList,
  readRecord,
  type Page,
  type PageParams,
} from '../replies'
import { apiRequest } from '../request'
import { askList, type Body, type Params, type Reply } from './shared'

/**
 * With this an empty text is still written, as `search=`; null and undefined are dropped either
 * way. Queries below that leave it out drop '' too.
 */
const plain = { keepEmpty: true }

/**
 * The page goes to `readFullPage` along with the parameters, since only its size tells whether
 * more may follow: 50 rows for a `page_size` of 50 give `more` true, even beside a total of 50.
 * Without a `page_size` it is false.
 */
export const getWorkOrders = async (params: Params & PageParams = {}): Promise<Page<WorkOrder>> =>
  readFullPage(await apiRequest(`/api/v1/work-orders${query(params, plain)}`), params)

/** Those of an equipment: one that was just made is among them. */
export async function getNewestOrders(equipment_id: string): Promise<WorkOrder[]> {
  // One page is all that is read, so an order with 50 newer ones on the same equipment isn't found
  // here. Newest first is what puts a fresh one on that page.
  const newest = { page: 1, page_size: 50, sort_by: 'created_at', order: 'desc' }
  return (await getWorkOrders({ ...newest, equipment_id, include_hierarchy_children: 'true' })).rows
}

/** Its id is '' when the server doesn't tell it. */
export async function createWorkOrder(data: Body): Promise<WorkOrder> {
  const reply = await apiRequest('/api/v1/work-orders', { method: 'POST', data })
  // Takes the record out of `data` when it is wrapped. The id is set after the spread and so wins
  // over it: `{ data: { id: '7' } }` gives `work_order_id` '7'. A null reply spreads to nothing
  // and leaves an order with just the empty id.
  const made = readRecord<WorkOrder | null>(reply)
  return { ...made, work_order_id: firstText(made, ['work_order_id', 'id']) }
}

/** An order for each of several equipment that belong together. */
export const createWorkOrders = (data: Body) =>
  apiRequest<{ created_work_orders?: unknown[]; count?: number; approval_required?: boolean } | null>(
    '/api/v1/work-orders/create-hierarchy',
    { method: 'POST', data },
  )

interface GroupPage {
  groups?: HierarchyGroup[]
  total_groups?: number
  total_pages?: number
}

export const getHierarchyGroups = (params: Params = {}) =>
  apiRequest<GroupPage>(`/api/v1/work-orders/hierarchy-groups${query(params, plain)}`)

/** Empty when there is no such order. */
export const getWorkOrder = async (id: string) =>
  apiRequest<WorkOrder | null>(path`/api/v1/work-orders/${id}`)

/**
 * Sends the status in the query alone, without a body. The query is joined on after `path` has
 * run, because a value put inside the template would have its `?` encoded.
 */
export const setWorkOrderInProgress = async (id: string) =>
  apiRequest<Reply | null>(path`/api/v1/work-orders/${id}/status` + query({ status: 'in-progress' }), {
    method: 'PUT',
    timeout: patience,
  })

/**
 * Keys are compared with a text in lower case whose underscores have become hyphens, so a key with
 * a capital or an underscore would never be found. Spaces aren't replaced, hence the separate 'in
 * progress'.
 */
const canonicalStatus: Record<string, string> = {
  'in-progress': 'in-progress',
  'in progress': 'in-progress',
  processing: 'in-progress',
  进行中: 'in-progress',
  处理中: 'in-progress',
  pending: 'pending',
  待处理: 'pending',
  completed: 'completed',
  已完成: 'completed',
  cancelled: 'cancelled',
  canceled: 'cancelled',
  已取消: 'cancelled',
}

/** The word that the server knows for a status; others stay as they are. */
export function canonicalWorkOrderStatus(text: string | null | undefined): string {
  const status = (text ?? '').trim()
  // 'IN_PROGRESS' becomes 'in-progress' for the lookup only; `status` keeps the writing it came
  // in.
  const compared = status.toLowerCase().replaceAll('_', '-')
  // An own key is asked for, as 'constructor' would otherwise find what every object inherits.
  if (Object.hasOwn(canonicalStatus, compared)) return canonicalStatus[compared]!
  // ' RATED ' comes back as 'RATED', and a text that is empty after trimming as 'pending'.
  return status || 'pending'
}

export const updateWorkOrderStatus = async (id: string, to: string) => {
  const status = canonicalWorkOrderStatus(to)
  // The same canonical word goes into query and body, so the two can't disagree. Only a start of
  // work is cut short by `patience`; undefined leaves the usual time.
  return apiRequest(path`/api/v1/work-orders/${id}/status` + query({ status }), {
    method: 'PUT',
    data: { status },
    timeout: status === 'in-progress' ? patience : undefined,
  })
}

interface AssigneeParams {
  department_id?: string | null
  equipment_id?: string | null
  at_datetime?: string | null
  include_all?: boolean
}

interface Assignees {
  rows: User[]
  /** The server plans shifts. */
  plansDuty: boolean
  onDutyOnly: boolean
}

export const getAssigneeOptions = async (params: AssigneeParams = {}): Promise<Assignees> => {
  const { department_id, equipment_id, at_datetime, include_all } = params
  // Null and missing filters drop out of the query, but `include_all` is always written: without
  // parameters the query is `?include_all=false`.
  const reply = await apiRequest<{
    dispatch_on_duty_enabled?: boolean
    filtered_by_on_duty?: boolean
  } | null>(
    `/api/v1/work-orders/assignee-options${query({
      department_id,
      equipment_id,
      at_datetime,
      include_all: Boolean(include_all),
    })}`,
  )
  // A null reply ends as no rows and two false flags, so callers needn't check for it.
  return {
    rows: readList(reply),
    plansDuty: Boolean(reply?.dispatch_on_duty_enabled),
    onDutyOnly: Boolean(reply?.filtered_by_on_duty),
  }
}

/**
 * Being async, this and its neighbours turn the throw of `path` for an empty id into a rejection,
 * which callers can catch like any failed request.
 */
export const getGroupWorkOrders = async (groupId: string) =>
  askList<WorkOrder>(path`/api/v1/work-order-groups/${groupId}/work-orders`)

export const rateWorkOrder = async (id: string, body: { rating: number; feedback: string | null }) =>
  apiRequest<Reply | null>(path`/api/v1/work-orders/${id}/rate`, { method: 'POST', data: body })

/**
 * A bare list wins, then the first member in the order of `attachmentLists` that is a list, even
 * an empty one.
 */
export const getWorkOrderAttachments = async (id: string): Promise<Attachment[]> =>
  readList(await apiRequest(path`/api/v1/work-orders/${id}/attachments`), attachmentLists)

/**
 * `asSent` skips the tidying, which would turn an id 31 into '31' and drop null entries from some
 * lists.
 */
export const getWorkOrderChecklist = async (id: string) =>
  apiRequest(path`/api/v1/work-orders/${id}/checklist`, { asSent: true })

export const saveChecklistDraft = async (id: string, payload: Body) =>
  apiRequest<Reply | null>(path`/api/v1/work-orders/${id}/checklist/draft`, { method: 'POST', data: payload })

/**
 * Has to be read like the checklist itself: if only one of them were tidied, 31 in one would no
 * longer equal '31' in the other.
 */
export const getChecklistDraft = async (id: string) =>
  apiRequest<Reply | null>(path`/api/v1/work-orders/${id}/checklist/draft`, { asSent: true })

/** `success` false is a refusal. */
export const completeWorkOrderChecklist = async (id: string, payload: Body) =>
  apiRequest<Reply | null>(path`/api/v1/work-orders/${id}/checklist/complete`, {
    method: 'PUT',
    data: payload,
  })

export interface GroupCompletion {
  /**
   * Only the id is required of an entry. The list may be absent as well: without a payload the
   * body is an empty object.
   */
  work_orders?: { work_order_id: string; na_skip?: boolean; na_reason?: string; actual_hours?: number }[]
  /** A dry run. */
  validate_only?: boolean
}

/** `success` false stops the submission; `results` holds one result for each order. */
export const completeGroupChecklist = async (groupId: string, payload: GroupCompletion = {}) =>
  apiRequest<{ success?: boolean; results?: Reply[] } & Reply>(
    path`/api/v1/work-orders/group/${groupId}/checklist/complete`,
    { method: 'PUT', data: payload },
  )

export async function submitOcrCorrection(
  logId: string,
  imageBase64: string,
  correction = '',
  provider = 'aliyun',
): Promise<Reply | null> {
  // Comes before `path`, which would refuse an empty id with 'no id', so that this text is the one
  // told. Ids such as '..' are still left to `path`.
  if (!logId) throw new Error('logId不能为空')
  return apiRequest(path`/api/v1/ocr/${logId}/correct`, {
    method: 'PUT',
    data: { image_base64: imageBase64, manual_correction: correction, provider },
  })
}
