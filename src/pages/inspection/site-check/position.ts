/** Where an equipment stands, in the many forms in which records tell it, and how far away the phone is. */
import type { Position } from '@/platform/device/location'
import { firstOf } from '@/utils/server/replies'

/** Null for what is no place: a missing value, one beyond the globe, and the zeros of a record that was never filled in. */
export function toPosition(latitude: unknown, longitude: unknown): Position | null {
  const [lat, lng] = [latitude, longitude].map((value) =>
    value === null || value === undefined || String(value).trim() === '' ? NaN : Number(value),
  ) as [number, number]
  const isPlace = Math.abs(lat) <= 90 && Math.abs(lng) <= 180 && (lat !== 0 || lng !== 0)
  return isPlace ? { latitude: lat, longitude: lng } : null
}

const pairs = [
  ['latitude', 'longitude'],
  ['lat', 'lng'],
  ['lat', 'lon'],
  ['gps_latitude', 'gps_longitude'],
  ['location_latitude', 'location_longitude'],
  ['location_lat', 'location_lng'],
  ['device_latitude', 'device_longitude'],
  ['device_lat', 'device_lng'],
  ['equipment_latitude', 'equipment_longitude'],
  ['equipment_lat', 'equipment_lng'],
] as const

const deepest = 3

/** Every place in the record, the nearest to its surface first. */
export function extractCoordinateCandidates(
  value: unknown,
  depth = 0,
  seen = new Set<unknown>(),
): Position[] {
  if (typeof value !== 'object' || value === null || seen.has(value) || depth > deepest) return []
  seen.add(value)
  const record = value as Record<string, unknown>
  const list = Array.isArray(value) ? value : record.coordinates
  const own = Array.isArray(value) ? [] : pairs.map(([lat, lng]) => toPosition(record[lat], record[lng]))
  // Lists tell the longitude first.
  if (Array.isArray(list) && list.length >= 2) own.push(toPosition(list[1], list[0]))
  const below = Object.values(record).flatMap((each) => extractCoordinateCandidates(each, depth + 1, seen))
  return [...own.filter((place) => place !== null), ...below]
}

/** The first place that the records name, in the order given. */
export const firstPosition = (...records: unknown[]): Position | null =>
  records.flatMap((record) => extractCoordinateCandidates(record))[0] ?? null

interface Feature {
  properties?: Record<string, unknown> | null
  geometry?: { coordinates?: unknown } | null
}

const plain = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toLowerCase()

/** The equipment on the map. A single feature is it, whatever its id. */
export function findFeature<F extends Feature>(features: readonly F[], equipmentId: string): F | undefined {
  const own = features.find(
    ({ properties }) => plain(properties?.equipment_id || properties?.id) === plain(equipmentId),
  )
  return own ?? (features.length === 1 ? features[0] : undefined)
}

/** The place in an equipment's own record. */
export function positionOfEquipment(detail: unknown): Position | null {
  const told = (...fields: string[]) => firstOf(detail, fields, 'present')
  return (
    toPosition(told('gps_latitude', 'latitude'), told('gps_longitude', 'longitude')) ??
    toPosition(told('location_latitude', 'location_lat'), told('location_longitude', 'location_lng')) ??
    firstPosition(detail)
  )
}

const earthRadius = 6_371_000
const radians = (degrees: number) => (degrees * Math.PI) / 180

export function calculateGpsDistanceMeters(from: Position, to: Position): number {
  const [lat1, lat2] = [radians(from.latitude), radians(to.latitude)]
  const half = (angle: number) => Math.sin(angle / 2) ** 2
  const a = half(lat2 - lat1) + Math.cos(lat1) * Math.cos(lat2) * half(radians(to.longitude - from.longitude))
  return earthRadius * 2 * Math.atan2(Math.sqrt(a), Math.sqrt(1 - a))
}

/** The distance to show in whole metres: the server's, unless it tells none and the place is known here. */
export function resolveVerifiedGpsDistance(told: unknown, phone: Position, target: Position | null): number {
  const server = told === null || told === undefined || told === '' ? NaN : Number(told)
  if (server > 0 || !target) return Number.isFinite(server) ? Math.max(0, Math.round(server)) : 0
  const own = calculateGpsDistanceMeters(phone, target)
  return own > 0 && own < 1 ? 1 : Math.round(own)
}
