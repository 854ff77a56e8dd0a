/** What one shift leaves to the next. */
import type { ShiftHandover } from '@/types'
import { path, query } from '../address'
import { readFullPage, readRecord, type Page, type PageParams } from '../replies'
import { apiRequest } from '../request'
import type { Body } from './shared'

/**
 * Serves the list and the creation. The addresses with an id are written out in full, because
 * `path` would encode the slashes of this text if it were put in as a value.
 */
const address = '/api/v1/shift-handovers'

interface HandoverParams extends PageParams {
  keyword?: string
  start_date?: string
  /** A server may leave this day out. */
  end_date?: string | null
  shift_type?: string
  status?: string
}

/**
 * Empty filters are dropped: `{ keyword: '', end_date: null, page: 1 }` sends "?page=1".
 */
export const getShiftHandovers = async (params: HandoverParams): Promise<Page<ShiftHandover>> =>
  readFullPage(await apiRequest(address + query(params)), params)

export const getShiftHandover = async (id: string): Promise<ShiftHandover> =>
  readRecord(await apiRequest(path`/api/v1/shift-handovers/${id}`))

/** What was made; not every server tells it. */
export const createShiftHandover = async (data: Body): Promise<Partial<ShiftHandover> | null> =>
  readRecord(await apiRequest(address, { method: 'POST', data }))

/**
 * The reply is thrown away, but a refused request still rejects, so callers must await it to learn
 * of a failure.
 */
export const updateShiftHandover = async (id: string, data: Body): Promise<void> =>
  void (await apiRequest(path`/api/v1/shift-handovers/${id}`, { method: 'PUT', data }))
