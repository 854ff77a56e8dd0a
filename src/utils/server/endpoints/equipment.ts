/** Equipment with its history and places, and what its form offers to choose from. */
import type { Equipment } from '@/types'
import { path, query } from '../address'
import { writeLog } from '@/utils/log'
import { readFullPage, readPage, type Page, type PageParams } from '../replies'
import { apiRequest } from '../request'
import { askList, type Body, type Params, type Reply } from './shared'

/** With a `location_id` the equipment of that place. */
export async function getEquipments({ location_id, ...params }: Params & PageParams = {}): Promise<
  Page<Equipment>
> {
  // An empty `location_id` counts as none and asks for the whole list. It is taken out of `params`
  // above, so it stands in the path only: `{ location_id: 'L1', page: 2 }` gives
  // `/api/v1/locations/L1/equipments?page=2`. `String` is needed because the values of `Params`
  // are unknown, and `path` takes texts and numbers.
  const base = location_id ? path`/api/v1/locations/${String(location_id)}/equipments` : '/api/v1/equipment'
  const target = base + query(params, { keepEmpty: true })
  writeLog('log', 'utils/api', '[API] getEquipments URL:', target, location_id)
  return readFullPage(await apiRequest(target), params)
}

/**
 * Async although it awaits nothing: `path` throws on an empty id, and this way the caller gets a
 * rejected promise instead of an exception at the call.
 */
export const getEquipment = async (id: string) => apiRequest<Equipment>(path`/api/v1/equipment/${id}`)

/** Refused with 409 when the code is taken. */
export const createEquipment = async (data: Body) =>
  apiRequest<Equipment>('/api/v1/equipment', { method: 'POST', data })

/** Empties the fields that are left out. */
export const updateEquipment = async (id: string, data: Body) =>
  apiRequest(path`/api/v1/equipment/${id}`, { method: 'PUT', data })

/** Refused with 409 while other records refer to it; they stand in the error's `detail.detail.references`. */
export const deleteEquipment = async (id: string) =>
  apiRequest(path`/api/v1/equipment/${id}`, { method: 'DELETE' })

/**
 * Each part may be absent or null on its own, so check them one by one before reading.
 */
export interface HistorySummary {
  maintenance_summary?: Reply | null
  repair_summary?: Reply | null
  spare_usage_summary?: Reply | null
}

export const getEquipmentHistorySummary = async (id: string) =>
  apiRequest<HistorySummary>(path`/api/v1/equipment/${id}/history-summary`)

/**
 * The three histories below differ only in their address. It must arrive already encoded, since
 * the query is simply appended. Empty texts are dropped here, unlike in `getEquipments`: `{ page:
 * 1, keyword: '' }` becomes "?page=1".
 */
const getHistory = async (address: string, params: PageParams): Promise<Page<Reply>> =>
  readPage(await apiRequest(address + query(params)), params, 0)

export const getEquipmentMaintenanceHistory = async (id: string, params: PageParams = {}) =>
  getHistory(path`/api/v1/equipment/${id}/maintenance-history`, params)

export const getEquipmentRepairHistory = async (id: string, params: PageParams = {}) =>
  getHistory(path`/api/v1/equipment/${id}/repair-history`, params)

export const getEquipmentSpareUsageHistory = async (id: string, params: PageParams = {}) =>
  getHistory(path`/api/v1/equipment/${id}/spare-usage-history`, params)

/**
 * `properties` is partial and `geometry` may be null or lack its coordinates, so a feature can't
 * be placed on a map without checking first.
 */
export interface EquipmentFeature {
  properties: Partial<Equipment>
  /** Longitude, then latitude. */
  geometry?: { coordinates?: [number, number] } | null
}

/**
 * `query` gives '' when no parameter is left, so a call without arguments asks for the bare
 * address with no "?".
 */
export function getGISEquipments(params: Params = {}): Promise<{ features?: EquipmentFeature[] }> {
  const target = `/api/v1/gis/equipments/map${query(params)}`
  writeLog('log', 'utils/api', '[API] getGISEquipments URL:', target)
  return apiRequest(target)
}

/**
 * Leaving `scope` out asks for 'equipment', while an explicit '' is kept and sent as "?scope=".
 */
export const getCustomFieldOptions = <T = Reply>(scope = 'equipment') =>
  askList<T>(`/api/v1/custom-fields/options${query({ scope }, { keepEmpty: true })}`)

/** Nodes with `location_id` (or `key`, `id`), `name` (or `title`), `equipment_count` and `children`. */
export const getLocationTree = (params: { include_components?: boolean } = {}) =>
  askList(`/api/v1/locations/tree${query(params)}`)

export const getLocationOptions = () => askList('/api/v1/locations/options')

export const getEquipmentCategoryOptions = () => askList('/api/v1/equipment-categories/options')

export function getEquipmentTypes<T = Reply>(
  params: { is_active?: boolean; exclude_category?: string } = {},
): Promise<T[]> {
  // Tells a missing key from one that is there but undefined. `{}` sends no `is_active` at all,
  // whereas `{ is_active: undefined }` becomes false and goes out as "is_active=false". Callers
  // who want no filter must leave the key out.
  const is_active = 'is_active' in params ? Boolean(params.is_active) : undefined
  return askList<T>(
    `/api/v1/equipment-types${query({ is_active, exclude_category: params.exclude_category })}`,
  )
}

/**
 * Without a `typeId` only "?limit=500" is sent. No second request follows, so the caller gets what
 * this single one brings.
 */
export const getEquipmentModelOptions = (typeId?: string) =>
  askList(`/api/v1/equipment-models/options${query({ type_id: typeId, limit: 500 })}`)

export const getManufacturerOptions = () => askList('/api/v1/manufacturer-dict/options')
