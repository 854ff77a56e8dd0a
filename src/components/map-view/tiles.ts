/** Where the pictures of the map come from: a setting of the build, together with its coordinate system. */
import { toWgs84, type Position } from '@/platform/coordinates'

export const tiles = {
  address: import.meta.env.VITE_MAP_TILES || 'https://tile.openstreetmap.org/{z}/{x}/{y}.png',
  credit: import.meta.env.VITE_MAP_TILES_CREDIT || '© OpenStreetMap contributors',
}

const isGcj02 = import.meta.env.VITE_MAP_TILES_SYSTEM === 'gcj02'

export function toMap(position: Position): [latitude: number, longitude: number] {
  const { latitude, longitude } = isGcj02 ? position : toWgs84(position)
  return [latitude, longitude]
}
