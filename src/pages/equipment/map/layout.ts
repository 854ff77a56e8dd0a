/** Where the equipment stands on the map, and what of the map is to be seen. */
import type { MapTarget } from '@/components/map-view/view'
import type { Position } from '@/platform/device/location'
import type { Equipment } from '@/types'
import type { EquipmentFeature } from '@/utils/api'

/** Null when the equipment has no position; a coordinate of 0 is one that nobody has entered. */
export function positionOf({ gps_latitude, gps_longitude }: Equipment): Position | null {
  const [latitude, longitude] = [Number(gps_latitude), Number(gps_longitude)]
  return latitude && longitude ? { latitude, longitude } : null
}

export function featureEquipment({ properties, geometry }: EquipmentFeature): Equipment {
  const [gps_longitude, gps_latitude] = geometry?.coordinates ?? []
  return { ...properties, gps_latitude, gps_longitude } as Equipment
}

/** Degrees, some twenty metres. */
const besideEachOther = 0.0002

/** Those at one point stand in a circle around the first of them. */
export function calculateMarkerOffsets(positions: readonly Position[]): Position[] {
  const millionths = (degrees: number) => Math.round(degrees * 1e6)
  const keys = positions.map(({ latitude, longitude }) => `${millionths(latitude)}_${millionths(longitude)}`)
  const amounts = new Map<string, number>()
  for (const key of keys) amounts.set(key, (amounts.get(key) ?? 0) + 1)
  const placed = new Map<string, number>()
  return positions.map((position, index) => {
    const key = keys[index]!
    const number = placed.get(key) ?? 0
    placed.set(key, number + 1)
    if (!number) return position
    const angle = (2 * Math.PI * number) / (amounts.get(key)! - 1)
    const radius = besideEachOther * (1 + 0.5 * Math.floor(number / 8))
    return {
      latitude: position.latitude + radius * Math.sin(angle),
      longitude: position.longitude + radius * Math.cos(angle),
    }
  })
}

/** So many are drawn and listed at once. */
export const fewMachines = 500

export const closestZoom = 17

/** Longer names may reach over the edge: room for them would push all others together. */
const usualTag = { side: 50, top: 68, bottom: 28 }

/** Everything in the middle of the map; null when there is nothing. */
export function overviewOf(positions: readonly Position[]): MapTarget | null {
  if (!positions.length) return null
  const latitudes = positions.map(({ latitude }) => latitude)
  const longitudes = positions.map(({ longitude }) => longitude)
  const southWest = { latitude: Math.min(...latitudes), longitude: Math.min(...longitudes) }
  const northEast = { latitude: Math.max(...latitudes), longitude: Math.max(...longitudes) }
  return {
    center: {
      latitude: (southWest.latitude + northEast.latitude) / 2,
      longitude: (southWest.longitude + northEast.longitude) / 2,
    },
    zoom: closestZoom,
    all: [southWest, northEast],
    margin: usualTag,
  }
}
