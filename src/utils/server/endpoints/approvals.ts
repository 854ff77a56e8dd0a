/*
 * Turns what can be done with an approval into requests under `/api/v1/approvals`. Ids pass
 * through the `path` tag, which encodes them and throws on an empty text, "." or ".."; the
 * functions that take an id are async, so that the throw reaches the caller as a rejection. The
 * three listings at the end share `getApprovals`, which adds the query and reads the reply as a
 * page. The history comes as a plain list through `askList`, and the other functions hand on the
 * reply's body as it came.
 */
import type { ApprovalRecord, ApprovalStep } from '@/types'
import { path, query } from '../address'
import { readPage, type Page, type PageParams } from '../replies'
import { apiRequest } from '../request'
import { RequestError } from '../request-error'
import { askList, type Body, type Reply } from './shared'

export const getApproval = async (recordId: string) =>
  apiRequest<ApprovalRecord | null>(path`/api/v1/approvals/${recordId}`)

export const submitApproval = (body: Body) =>
  apiRequest<ApprovalRecord>('/api/v1/approvals/submit', { method: 'POST', data: body })

/**
 * The decision is the last segment of the path: 'approve' for record 7 posts to
 * `/api/v1/approvals/7/approve`. `comments` is sent even when it is an empty text.
 */
export const decideApproval = async (recordId: string, decision: 'approve' | 'reject', comments: string) =>
  apiRequest<Reply | null>(path`/api/v1/approvals/${recordId}/${decision}`, {
    method: 'POST',
    data: { comments },
  })

/** Where it can be sent back to. */
export const getReturnTargets = async (recordId: string) =>
  apiRequest<{ targets?: { value: string; label?: string; node_level?: number }[] }>(
    path`/api/v1/approvals/${recordId}/return-targets`,
  )

export const returnApproval = async (recordId: string, target: string, reason: string) =>
  apiRequest<Reply | null>(path`/api/v1/approvals/${recordId}/return`, {
    method: 'POST',
    data: { return_target: target, reason },
  })

export const cancelApproval = async (recordId: string) =>
  apiRequest<Reply | null>(path`/api/v1/approvals/${recordId}/cancel`, { method: 'POST' })

/**
 * An empty comment is left out: '' sends `{}` and not `{ comment: '' }`.
 */
export const resubmitApproval = async (recordId: string, comment: string) =>
  apiRequest<Reply | null>(path`/api/v1/approvals/${recordId}/resubmit`, {
    method: 'POST',
    data: comment ? { comment } : {},
  })

export const resubmitGroupApproval = async (groupId: string) =>
  apiRequest<Reply | null>(path`/api/v1/approvals/group/${groupId}/resubmit`, { method: 'POST', data: {} })

/**
 * Addressed by the business object, not by an approval record: passing a record id here asks for
 * something else.
 */
export const getApprovalHistory = async (businessType: string, businessId: string) =>
  askList<ApprovalStep>(path`/api/v1/approvals/${businessType}/${businessId}/history`)

/** The work orders of a group under approval. */
export const getApprovalGroup = async (groupId: string) =>
  apiRequest<{ work_order_ids?: string[] } | null>(path`/api/v1/approvals/group/${groupId}`)

/** The record, or a list whose first one counts. */
export const getApprovalByBusiness = async (businessType: string, businessId: string) =>
  apiRequest<ApprovalRecord | ApprovalRecord[]>(
    path`/api/v1/approvals/by-business/${businessType}/${businessId}`,
  )

/**
 * `list` goes into the address as it is, without encoding, so it must stay one of the fixed names
 * given below. With `keepEmpty` an empty text is still sent as "key=", while undefined and null
 * are dropped.
 */
async function getApprovals(list: string, params: PageParams): Promise<Page<ApprovalRecord>> {
  const reply = await apiRequest(`/api/v1/approvals/${list}${query(params, { keepEmpty: true })}`)
  // Whoever looks there for what has become of a decision must not take an empty reply for an empty list.
  if (!reply) throw new RequestError('')
  return readPage(reply, params)
}

export const getPendingApprovals = (params: PageParams = {}) => getApprovals('pending', params)
export const getMySubmissions = (params: PageParams = {}) => getApprovals('my-submissions', params)
export const getMyApprovedApprovals = (params: PageParams = {}) => getApprovals('my-approved', params)
