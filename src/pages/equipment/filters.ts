/** What list, map and floor plan are narrowed down to, and how it outlives a visit to the equipment form. */
import { reactive } from 'vue'
import { holdsText } from '@/records/equipment-words'
import * as store from '@/platform/storage/store'
import type { Equipment, Routes } from '@/types'
import { readViewMode, type ViewMode } from '@/utils/navigation/equipment-screen'
import { putOnce, takeOnce } from '@/utils/navigation/markers'
import { currentOwner } from '@/utils/session/owner'
import { firstText } from '@/utils/server/replies'
import { readJson } from '@/utils/read-json'

export interface EquipmentFilters {
  keyword: string
  /** A code as the server sends it, or "all"; so are the two ids. */
  status: string
  locationId: string
  customerId: string
  /** All equipment, or only what isn't built into another one. */
  includeComponents: boolean
}

const scopeKey = 'kalvio.equipmentMap.includeComponents'
const handOver = 'kalvio.equipmentMap.filters'

export const storeScope = (includeComponents: boolean) => store.set(scopeKey, `${includeComponents}`)

type Sent = Partial<Record<keyof EquipmentFilters | 'owner', unknown>>

function readObject(sent: unknown): Sent | null {
  const value = readJson(sent)
  return typeof value === 'object' ? value : null
}

const owner = () => Object.values(currentOwner()).join(' ')

/** As the last visit to the form left them; else everything. Places and customers are those of one user in one tenant. */
export function useFilters(): EquipmentFilters {
  const left = readObject(takeOnce(handOver, (value) => readObject(value) !== null))
  const saved = left?.owner === owner() ? left : {}
  const { keyword, status, locationId, customerId, includeComponents } = saved
  return reactive({
    keyword: typeof keyword === 'string' ? keyword : '',
    status: String(status || 'all'),
    locationId: String(locationId || 'all'),
    customerId: String(customerId || 'all'),
    includeComponents:
      typeof includeComponents === 'boolean' ? includeComponents : store.get(scopeKey) === 'true',
  })
}

/** For the equipment screen that opens next. */
export const saveFilters = (filters: EquipmentFilters, viewMode: ViewMode) =>
  putOnce(handOver, JSON.stringify({ viewMode, owner: owner(), ...filters }))

/** Who steps back from the form finds them as they are there, and changes them: the next screen begins with none. */
export const forgetFilters = () => store.remove(handOver)

/** The part of a request that the filters make, but for the keyword; what isn't set isn't sent. */
export const filterParams = ({ status, locationId, customerId, includeComponents }: EquipmentFilters) => ({
  include_components: includeComponents,
  status: status === 'all' ? undefined : status,
  location_id: locationId === 'all' ? undefined : locationId,
  customer_id: customerId === 'all' ? undefined : customerId,
})

/**
 * Whether a record passes. Its place is left to the server, which knows what lies within which. `customerName` is that
 * of the chosen customer, '' as long as it isn't known. The server may find a keyword where the phone sees none.
 */
export function passesFilters(
  record: Equipment,
  filters: EquipmentFilters,
  customerName: string,
  isFound = () => false,
): boolean {
  const { keyword, status, customerId } = filters
  if (status !== 'all' && record.status !== status) return false
  if (customerId !== 'all') {
    const id = firstText(record, ['customer_id', 'customer.customer_id', 'customer.id']).trim()
    const name = firstText(record, ['customer_name', 'customer.customer_name', 'customer.name']).trim()
    if (id ? id !== customerId : customerName && name !== customerName) return false
  }
  return !keyword || holdsText(record, keyword) || isFound()
}

/** What the screen that opened this one asks for: a view, and an equipment to show. */
export function readRoute(query: Routes['equipment']): { view: ViewMode; target: string } {
  const view = readViewMode(query.viewMode)
  const target = query.equipmentId || query.equipment_id || (view === 'map' && query.id) || ''
  return { view, target: target.trim() }
}
