/** Finds out where an order's equipment stands: on the map, in the records at hand, else in the equipment's own. */
import type { Position } from '@/platform/device/location'
import type { WorkOrder } from '@/types'
import { getEquipment, getGISEquipments } from '@/utils/api'
import { log } from '../log'
import { findFeature, firstPosition, positionOfEquipment, toPosition } from './position'

export async function findTarget(order: WorkOrder | null, location: unknown): Promise<Position | null> {
  const id = String(order?.equipment_id ?? '')
  // Without an id there is nothing to ask the server for, so the records at hand decide alone.
  if (!id) return firstPosition(order, location)
  try {
    const { features = [] } = await getGISEquipments({ include_components: true, equipment_id: id })
    // GeoJSON order, longitude first, while toPosition takes latitude first. A missing feature or
    // geometry leaves both undefined.
    const [longitude, latitude] = findFeature(features, id)?.geometry?.coordinates ?? []
    const place = toPosition(latitude, longitude)
    if (place) return place
  } catch (error) {
    log('equipment not found on the map:', error)
  }
  // Reached after a failed map request as well as after one without a usable place.
  const place = firstPosition(order, location)
  if (place) return place
  // The last resort: a failure is logged and becomes null, so the caller gets no rejection from
  // this request.
  return getEquipment(id)
    .then(positionOfEquipment)
    .catch((error: unknown) => {
      log('place of the equipment not read:', error)
      return null
    })
}
