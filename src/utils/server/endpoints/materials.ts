/** What an order uses up: materials and costs, and the spare parts to choose from. */
import type { CostLine, MaterialRecord } from '@/types'
import { path, query } from '../address'
import { readRecord } from '../replies'
import { apiRequest } from '../request'
import { askList, type Body, type Params, type Reply } from './shared'

/**
 * The same address takes new materials by POST in `addWorkOrderMaterials`.
 */
export const getWorkOrderMaterials = async (id: string) => askList(path`/api/v1/work-orders/${id}/materials`)

/** An empty reply, or `saved` of 0, is a failure. */
export const addWorkOrderMaterials = async (id: string, body: Body) =>
  apiRequest<{ saved?: number | string; items?: MaterialRecord[] } | null>(
    path`/api/v1/work-orders/${id}/materials`,
    {
      method: 'POST',
      data: body,
    },
  )

/** All lines of an order. */
export const getWorkOrderCostItems = async (id: string): Promise<CostLine[]> =>
  askList(path`/api/v1/cost/work-orders/${id}/items`)

/** The line as the server has it; not every server tells it. */
export const addWorkOrderCostItem = async (id: string, data: Body): Promise<CostLine | null> =>
  readRecord(await apiRequest(path`/api/v1/cost/work-orders/${id}/items`, { method: 'POST', data }))

/**
 * `id` is the order and `item` the cost line. They are encoded separately, so a slash inside one
 * becomes "%2F" and can't shift the other to a different place in the path. The result may be
 * null, so a caller can't rely on getting the changed line back.
 */
export const updateWorkOrderCostItem = async (
  id: string,
  item: string,
  data: Body,
): Promise<CostLine | null> =>
  readRecord(await apiRequest(path`/api/v1/cost/work-orders/${id}/items/${item}`, { method: 'PUT', data }))

export const getLaborRateOptions = () => askList('/api/v1/cost/labor-rates/options')

export const getSupplierOptions = () => askList('/api/v1/suppliers/options')

/**
 * Empty texts stay in the query here, so a cleared filter goes out as "key=" unless the caller
 * removes it.
 */
export const getSpareParts = (params: Params = {}) =>
  askList(`/api/v1/spare-parts${query(params, { keepEmpty: true })}`)

export const getSparePartCategoryOptions = () => askList('/api/v1/spare-part-categories/options')

/**
 * Everything is optional, and `fields` may hold further entries of unknown type beside the three
 * named ones.
 */
interface ParsedBarcode {
  matched?: boolean
  raw?: string
  fields?: { spare_part_code?: string; part_no?: string; batch_no?: string } & Reply
}

/**
 * The code travels in the JSON body, so its characters need no encoding for an address.
 */
export const parseBarcode = (barcode: string) =>
  apiRequest<ParsedBarcode | null>('/api/v1/barcode-rules/parse', { method: 'POST', data: { barcode } })

/**
 * The argument is sent under the name `for_resource`; '' is kept and goes out as "?for_resource=".
 */
export const getStorageLocationOptions = (resource = 'spare_part') =>
  askList(`/api/v1/storage-locations/options${query({ for_resource: resource }, { keepEmpty: true })}`)
