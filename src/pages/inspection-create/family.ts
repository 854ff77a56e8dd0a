/** The equipment with what belongs to it: each of them may get an order of its own. */
import type { Equipment } from '@/types'
import { localizedEquipmentName } from '@/records/localized-record'
import { firstOf, firstText, readList } from '@/utils/server/replies'

export interface FamilyMember {
  equipment_id: string
  name: string
  location_name: string
  isRoot: boolean
}

/** A place may come as a text or as a record. */
const placeOf = (record: unknown) => {
  const place = firstOf(record, ['location_name', 'location'], 'filled')
  return typeof place === 'string' ? place : firstText(place, ['name'])
}

export const rootMember = (equipment: Partial<Equipment>, id: string, name: string): FamilyMember => ({
  equipment_id: equipment.equipment_id || id,
  name: localizedEquipmentName(equipment) || name,
  location_name: placeOf(equipment),
  isRoot: true,
})

/** An empty preview is an answer too. */
export function childMembers(reply: unknown): FamilyMember[] {
  const named = firstOf(reply, ['children_preview', 'children', 'items'], 'present')
  return readList(named ?? reply)
    .map((child) => ({
      equipment_id: firstText(child, ['equipment_id', 'id', 'value']),
      name: localizedEquipmentName(child) || firstText(child, ['label']),
      location_name: placeOf(child),
      isRoot: false,
    }))
    .filter((child) => child.equipment_id)
}

/** Whom the new orders are for. The root always stays, and what isn't there any more gets none. */
export const chosenOf = (family: readonly FamilyMember[], others: readonly string[]): string[] =>
  [family[0]!.equipment_id, ...others].filter((id) => family.some((member) => member.equipment_id === id))
