/** Purchase requests, and the goods that come in for them. */
import type { PurchaseRequest, ReceiptProgressLine, Receipts } from '@/types'
import { rounded } from '@/utils/decimals'
import { path, query } from '../address'
import { readList, readPage, readRecord, type Page, type PageParams } from '../replies'
import { apiRequest } from '../request'
import type { Body } from './shared'

const address = '/api/v1/purchase-requests'

/** `status` may hold several, separated by ",". */
export async function getPurchaseRequests(
  params: PageParams & { status?: string } = {},
): Promise<Page<PurchaseRequest>> {
  return readPage(await apiRequest(address + query(params)), params, 0)
}

/** Null when the server answers nothing. */
export const getPurchaseRequest = async (id: string): Promise<PurchaseRequest | null> =>
  readRecord(await apiRequest(path`/api/v1/purchase-requests/${id}`))

/** What was made; not every server tells it. */
export const createPurchaseRequest = async (data: Body): Promise<Partial<PurchaseRequest> | null> =>
  readRecord(await apiRequest(address, { method: 'POST', data }))

/** May leave a field that is left out as it was. */
export const updatePurchaseRequest = async (id: string, data: Body): Promise<void> =>
  void (await apiRequest(path`/api/v1/purchase-requests/${id}`, { method: 'PUT', data }))

/** Not every server rounds what it has reckoned: the last 2.7 m would be more than is still to come. */
const tidy = (line: ReceiptProgressLine): ReceiptProgressLine =>
  line.remaining_qty ? { ...line, remaining_qty: rounded(Number(line.remaining_qty)) } : line

export async function getPurchaseRequestReceipts(id: string): Promise<Receipts> {
  const reply = await apiRequest<{ progress?: unknown } | null>(
    path`/api/v1/purchase-requests/${id}/receipts`,
  )
  return { receipts: readList(reply), progress: readList<ReceiptProgressLine>(reply?.progress).map(tidy) }
}

export const addPurchaseReceipt = async (id: string, data: Body): Promise<void> =>
  void (await apiRequest(path`/api/v1/purchase-requests/${id}/receipts`, { method: 'POST', data }))
