/** What stands in the open by the dozen, and has no orders yet. */
import type { Equipment } from '@/types'
import { createEquipment, type Fleet } from './equipment'
import type { KindName } from './kinds'
import type { Random } from './random'
import type { Company } from './records'

/** So many of a kind, spread evenly over the places. */
export const spreadOver = (kind: KindName, amount: number, places: string[]) => ({
  kind,
  places: Array.from({ length: amount }, (_, index) => places[index % places.length]!),
})

const numberOf = ({ equipment_id }: Equipment) => Number(equipment_id.slice(3))

export function addYard(company: Company, fleet: Fleet, random: Random) {
  const firstNumber = Math.max(...company.equipment.map(numberOf)) + 1
  const all = createEquipment({ ...company, fleet, firstNumber, random, spread: 8 })
  all.forEach((one, index) => {
    const before = all[index - 1]
    // Some are parked side by side, some were never surveyed, some never photographed.
    if (before && index % 12 < 3) {
      one.gps_latitude = before.gps_latitude
      one.gps_longitude = before.gps_longitude
    }
    if (index % 20 === 19) one.gps_latitude = one.gps_longitude = null
    if (index % 9 === 0) one.image_url = ''
    // These came from an older system, which wrote the languages otherwise.
    const { 'zh-CN': zh, en } = one.name_i18n!
    one.name_i18n = { zh, en }
  })
  company.equipment.push(...all)
}
