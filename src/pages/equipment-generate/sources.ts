/** What the plan of an equipment's components is made from. */
import { useLoad, type Load } from '@/composables/reading/load'
import type { CustomField } from '@/records/custom-fields'
import { pickLocalizedText } from '@/records/localized-record'
import type { Equipment } from '@/types'
import {
  apiRequest,
  getCustomFieldOptions,
  getEquipment,
  getEquipmentModelOptions,
  getEquipments,
  getEquipmentTypes,
} from '@/utils/api'
import { path } from '@/utils/server/address'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { firstText, readList, type Row } from '@/utils/server/replies'
import { RequestError } from '@/utils/server/request-error'
import { resolveBrandPrefixes, typeFinder, type EquipmentType, type TypeChoice } from './component-types'
import type { Family, StructureTemplateLeaf } from './plan'

/** All of them: one that is overlooked would be made again. */
export async function readComponents(parent_equipment_id: string): Promise<Equipment[]> {
  const found: Equipment[] = []
  for (let page = 1; ; page++) {
    // Pages hold up to 200, so a total of 450 takes three requests.
    const { rows, total, more } = await getEquipments({ parent_equipment_id, page, page_size: 200 })
    found.push(...rows)
    // An empty page ends the loop even if the total was never reached; otherwise it would ask
    // forever. Without a total, the server's word that there is more decides.
    if (!rows.length || (total === undefined ? !more : found.length >= total)) return found
  }
}

async function readLeaves(template: string): Promise<StructureTemplateLeaf[]> {
  try {
    return readList(await apiRequest(path`/api/v1/equipment-structure-templates/${template}/leaves`), [
      'leaves',
    ])
  } catch (error) {
    // The user reads a text that says what failed, and the original error goes along with it.
    throw new RequestError(translate('equipmentForm.generateLoadLeavesFailed'), undefined, error)
  }
}

/** Who may not see the company's own fields has none, and with them no brands to tell apart. */
async function readFields(): Promise<CustomField[]> {
  try {
    return await getCustomFieldOptions('equipment')
  } catch (error) {
    // Without fields there are no brand prefixes, so resolveBrandPrefixes returns null and every
    // type fits. Other failures must go on to the caller, or a lost connection would look like an
    // equipment without brands.
    if (isRefusal(statusOf(error))) return []
    throw error
  }
}

export interface Basis {
  root: Equipment
  typeCandidates(kind: string): TypeChoice[]
  /** The types depend on a brand that the equipment doesn't have yet. */
  brandMissing: boolean
}

export async function readBasis(id: string): Promise<Basis> {
  // None of the three needs another's answer, so they are asked at once. If one fails, there is no
  // basis at all.
  const [root, fields, types] = await Promise.all([
    getEquipment(id),
    readFields(),
    getEquipmentTypes<EquipmentType>({ is_active: true, exclude_category: 'tool' }),
  ])
  // Null and an empty list both let the finder offer types of every brand. Only the empty list
  // sets brandMissing, which tells the caller that the brand is still to be chosen.
  const brand = resolveBrandPrefixes(fields, root)
  return {
    root,
    typeCandidates: typeFinder(types, brand),
    brandMissing: brand?.length === 0,
  }
}

export async function readFamily(root: Equipment): Promise<Family> {
  const [leaves, children] = await Promise.all([
    readLeaves(String(root.structure_template_id)),
    readComponents(root.equipment_id),
  ])
  return { root, leaves, children }
}

/**
 * The code is preferred as the value, then the id. The label joins code and name, and falls back
 * to the value when both are empty.
 */
function modelChoice(model: Row): TypeChoice {
  const code = firstText(model, ['code'])
  const name = pickLocalizedText(model.name_i18n, firstText(model, ['name']))
  const value = code || firstText(model, ['id'])
  return { value, label: [code, name].filter(Boolean).join(' ') || value }
}

type Models = (type: string) => Load<TypeChoice[]>

/** The models of each type, asked for when a component may need them. */
export function useModels(): Models {
  // One Load for each type, kept as long as the function that useModels returns.
  const lists = new Map<string, Load<TypeChoice[]>>()
  return (type) => {
    // Components of the same type get the same Load and so share its list. Models with neither
    // code nor id are dropped, because an empty value means that no model is chosen.
    const list =
      lists.get(type) ??
      useLoad(async () =>
        (await getEquipmentModelOptions(type)).map(modelChoice).filter(({ value }) => value),
      )
    lists.set(type, list)
    return list
  }
}
