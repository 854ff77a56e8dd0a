/** Purchase requests. */
import type { PurchaseRequest } from '@/types'
import { path, query } from '../address'
import { apiRequest } from '../request'
import type { ListReply, Params, RecordReply, Reply } from './replies'

/** `status` may hold several, separated by ",". */
export const getPurchaseRequests = (params: Params = {}) =>
  apiRequest<ListReply>(`/api/v1/purchase-requests${query(params)}`)

export const getPurchaseRequest = async (id: string) =>
  apiRequest<RecordReply<PurchaseRequest> | null>(path`/api/v1/purchase-requests/${id}`)

export const getPurchaseRequestReceipts = async (id: string) =>
  apiRequest<{ items?: Reply[]; progress?: { items?: Reply[] } & Reply }>(
    path`/api/v1/purchase-requests/${id}/receipts`,
  )
