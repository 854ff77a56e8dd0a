/** Which markers have room, and for all that they say. */
import type { Position } from '@/platform/device/location'
import type { Sight } from './view'

/** Pixels. */
const spot = 20

/** Which of thousands to draw: those in sight, and from further away one for each spot. The first ones count most. */
export function inSight(positions: readonly Position[], { isClosest, pointOf }: Sight): boolean[] {
  const taken = new Set<string>()
  return positions.map((position) => {
    const point = pointOf(position)
    if (!point) return false
    const place = `${Math.floor(point.x / spot)} ${Math.floor(point.y / spot)}`
    if (!isClosest && taken.has(place)) return false
    taken.add(place)
    return true
  })
}

interface Placed {
  /** Pixels, at one zoom. The bottom centre of its picture stands there. */
  x: number
  y: number
  width: number
  height: number
  isInFront?: boolean
  /** What of it always shows, at the lower end of its picture. */
  pin?: { width: number; height: number }
}

interface Box {
  left: number
  right: number
  top: number
  bottom: number
}

const meet = (one: Box, other: Box) =>
  one.left < other.right && other.left < one.right && one.top < other.bottom && other.top < one.bottom

/** Shadows and rounded corners may touch. */
const edge = 5

const boxAbove = ({ x, y }: Placed, width: number, from: number, to: number): Box => ({
  left: x - width / 2 + edge,
  right: x + width / 2 - edge,
  top: y - to + edge,
  bottom: y - from - edge,
})

/** In their order, but first the one that was chosen. One whose name would lie on another name or pin has none. */
export function withRoom(markers: readonly Placed[]): boolean[] {
  const pins = markers.map((marker) => boxAbove(marker, marker.pin?.width ?? 0, 0, marker.pin?.height ?? 0))
  const names: Box[] = []
  const roomy = markers.map(() => false)
  const order = [...markers.keys()].sort(
    (one, other) => Number(markers[other]!.isInFront ?? false) - Number(markers[one]!.isInFront ?? false),
  )
  for (const index of order) {
    const marker = markers[index]!
    const name = boxAbove(marker, marker.width, marker.pin?.height ?? 0, marker.height)
    const isFree =
      marker.isInFront ||
      (!names.some((other) => meet(name, other)) &&
        !pins.some((pin, other) => other !== index && meet(name, pin)))
    if (!isFree) continue
    roomy[index] = true
    names.push(name)
  }
  return roomy
}
