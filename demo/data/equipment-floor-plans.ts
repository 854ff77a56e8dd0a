/** Floor plans of places, with the equipment that somebody has put on them. */
import type { Equipment } from '@/types'
import { plantPlaces, portPlaces, type Place } from './places'

/** Of whole sites there is none, and nobody has drawn these yet. */
const withoutPlan = ['冲压车间', '维修中心', 'B 排']
const hasPlan = ({ name, parent_id }: Place) => Boolean(parent_id) && !withoutPlan.includes(name)

export const floorPlanOf = (place: Place) =>
  hasPlan(place) ? { image_url: `/media/floor-plans/${place.location_id}.svg` } : null

/** In percent of the picture. What has no position on the map has none here either, and a few are still missing. */
export function positionOnPlan({ equipment_id, gps_latitude }: Equipment) {
  const number = Number(/^EQ-(\d+)$/.exec(equipment_id)?.[1] ?? 0)
  const has_position = Boolean(gps_latitude && number && number % 11)
  return {
    has_position,
    floorplan_x: has_position ? 6 + ((number * 37) % 89) : null,
    floorplan_y: has_position ? 8 + ((number * 53) % 83) : null,
  }
}

const line = (path: string, width = 4) =>
  `<path d="${path}" fill="none" stroke="#64748B" stroke-width="${width}"/>`

const aisle = (y: number) => `<rect x="40" y="${y}" width="720" height="44" fill="#F1F5F9"/>`

const draw = ({ name, location_id }: Place) => {
  const door = 120 + ((Number(location_id.slice(-2)) * 90) % 480)
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 800 520" width="800" height="520">
<rect width="800" height="520" fill="#fff"/>${aisle(150)}${aisle(330)}
${line(`M${door} 500H20V20H780V500H${door + 90}`, 8)}${line('M20 260H300M420 260H780M400 20V120M400 400V500')}
${[100, 220, 560, 680].map((x) => line(`M${x} 40v90M${x} 215v30M${x} 395v80`, 2)).join('')}
<text x="44" y="488" font-family="sans-serif" font-size="22" fill="#475569">${name}</text></svg>`
}

/** The drawing of that name, or nothing. */
export function floorPlanPicture(fileName: string): string | undefined {
  const place = [...plantPlaces, ...portPlaces].find((one) => `${one.location_id}.svg` === fileName)
  return place && hasPlan(place) ? draw(place) : undefined
}
