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

/** The root always stays; what is chosen again comes last. */
export function toggleHierarchyItem(chosen: readonly string[], member: FamilyMember): string[] {
  const id = member.equipment_id
  if (member.isRoot || !id) return [...chosen]
  return chosen.includes(id) ? chosen.filter((each) => each !== id) : [...chosen, id]
}

export const toggleSelectAll = (chosen: readonly string[], family: readonly FamilyMember[]): string[] =>
  family.filter((each) => each.isRoot || chosen.length !== family.length).map((each) => each.equipment_id)
