/** Counts of equipment and of spare parts. Both work alike. */
import { patience } from '@/platform/patience'
import { path, query } from '../address'
import { listed } from '../replies'
import { apiRequest } from '../request'
import type { Body, Reply } from './shared'

/**
 * The values are themselves segments of the address, so renaming one changes the request.
 */
export type CountResource = 'equipment-inventories' | 'spare-part-inventories'

/**
 * Asks for one page of up to 100 running counts and doesn't go on to a second.
 */
export const getOpenCounts = async <T = Reply>(resource: CountResource) =>
  listed(
    await apiRequest<{ items?: T[] }>(
      path`/api/v1/${resource}` + query({ status: 'in_progress', page: 1, page_size: 100 }),
    ),
  )

export const getCount = async <T = Reply>(resource: CountResource, id: string) =>
  apiRequest<T>(path`/api/v1/${resource}/${id}`)

/**
 * Fetches a single page of up to 200 lines; the caller moves `page` on and can compare what it has
 * with `total`. A count of 450 lines takes three calls.
 */
export const getCountLines = async <T = Reply>(resource: CountResource, id: string, page: number) =>
  listed(
    await apiRequest<{ items?: T[]; total?: number }>(
      path`/api/v1/${resource}/${id}/items` + query({ page, page_size: 200 }),
    ),
  )

/**
 * Addresses one line within its count, so both ids are needed and an empty one rejects before
 * anything is sent.
 */
export const recordCount = async (resource: CountResource, id: string, lineId: string, body: Body) =>
  apiRequest(path`/api/v1/${resource}/${id}/items/${lineId}`, {
    method: 'PUT',
    data: body,
    timeout: patience,
  })

/** Locks the results and corrects the stock by them. */
export const completeCount = async (resource: CountResource, id: string) =>
  apiRequest(path`/api/v1/${resource}/${id}/complete`, { method: 'POST', data: {} })
