/** What of the map is to be seen. */
import type { Position } from '@/platform/device/location'

export interface MapTarget {
  center: Position
  /** As the user left it, without one. */
  zoom?: number
  /** These come into sight, from further away if need be. */
  all?: readonly Position[]
  /** What has to stay free around them, in pixels: half a marker's width, its height, and what lies on the map's foot. */
  margin?: { side: number; top: number; bottom: number }
}

/** What shows of the map now. */
export interface Sight {
  isClosest: boolean
  /** Where a position stands, in pixels; null when it is out of sight. */
  pointOf(position: Position): Point | null
}

export const zooms = { least: 5, most: 17 }

export interface Point {
  x: number
  y: number
}

/** As near as `zoom`, but from so far away that all points fit into the room around the middle. Points are pixels at zoom 0. */
export function fittingZoom(view: {
  zoom: number
  middle: Point
  points: readonly Point[]
  room: Point
}): number {
  const { zoom, middle, points, room } = view
  const farthest = (side: 'x' | 'y') =>
    Math.max(0, ...points.map((point) => Math.abs(point[side] - middle[side])))
  // Markers may be larger than a narrow map: then those in the middle of it have to do.
  const closest = (side: 'x' | 'y') => Math.log2(Math.max(room[side], 40) / (2 * farthest(side)))
  return Math.max(zooms.least, Math.min(zoom, closest('x'), closest('y')))
}
