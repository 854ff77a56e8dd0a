/** Which types a component of a kind can have: those of the kind, as far as they fit the equipment's brand. */
import { optionsOf, type CustomField } from '@/records/custom-fields'
import { pickLocalizedText } from '@/records/localized-record'
import type { Equipment } from '@/types'
import { stripTrailingParenthetical as strip } from '@/utils/text/options'
import { firstOf, firstText, isRecord } from '@/utils/server/replies'

export interface EquipmentType {
  type_id: string
  parent_id?: string | null
  name?: string
  name_i18n?: Record<string, string> | null
  component_kind?: string | null
}

/**
 * With what the ids of fitting types begin. Null: every type fits. Empty: it depends on the brand, and the equipment has
 * none yet.
 */
export type BrandPrefixes = readonly string[] | null

const genericWords = ['generic', 'general', 'common']

/** Types for everybody's equipment, by the value or the words of their brand. */
function isGeneric({ value, label }: { value: string; label: string }): boolean {
  return (
    genericWords.includes(value.toLowerCase()) ||
    [value, label].some((text) => text.includes('通用')) ||
    genericWords.some((word) => label.toLowerCase().includes(word))
  )
}

export function resolveBrandPrefixes(fields: readonly CustomField[], root: Equipment): BrandPrefixes {
  const field = fields.find(({ field_code }) => field_code === 'brand_type')
  const brands = optionsOf(field ?? {}).map((option) => {
    const prefixes = firstOf(option, ['meta.type_id_prefixes'], 'present')
    return {
      value: String(option.value ?? '').trim(),
      label: String(option.label ?? '').trim(),
      prefixes: Array.isArray(prefixes) ? prefixes.map((prefix) => String(prefix ?? '').trim()) : null,
    }
  })
  if (!brands.some(({ prefixes }) => prefixes)) return null
  const extras = isRecord(root.extra_attributes) ? root.extra_attributes : {}
  const wanted = String(extras.brand_type || '').trim()
  if (!wanted) return []
  const own = brands.find(({ value, label }) => value === wanted || label === wanted)
  const all = [own, ...brands.filter(isGeneric)].flatMap((brand) => brand?.prefixes ?? [])
  const found = [...new Set(all)].filter(Boolean)
  return found.length ? found : null
}

/** By number where there is one: T2 before T10. */
const order = new Intl.Collator('zh-Hans-CN', { numeric: true })

/** As far up as a brand is looked for; no tree is deeper, and some run in circles. */
const deepest = 20

export interface TypeChoice {
  value: string
  label: string
}

export function typeFinder(types: readonly EquipmentType[], brand: BrandPrefixes) {
  const byId = new Map(types.map((type) => [String(type.type_id), type]))
  const parents = new Set(types.map((type) => String(type.parent_id ?? '')))
  // Kinds are written in Chinese, whatever the user reads.
  const nameOf = ({ name_i18n, name }: EquipmentType) => strip(firstText(name_i18n, ['zh', 'zh-CN']) || name)

  function fitsBrand(type: EquipmentType): boolean {
    if (!brand?.length) return true
    let id = String(type.type_id)
    for (let level = 0; id && level < deepest; level++) {
      if (brand.some((prefix) => id.startsWith(prefix))) return true
      id = String(byId.get(id)?.parent_id ?? '')
    }
    return false
  }

  /** Only types without further ones below them can be chosen. */
  return function typeCandidates(kind: string): TypeChoice[] {
    const wanted = strip(kind)
    if (!wanted) return []
    const isOfKind = (type: EquipmentType) => {
      const parent = byId.get(String(type.parent_id ?? ''))
      return (
        strip(type.component_kind) === wanted ||
        nameOf(type) === wanted ||
        (parent !== undefined && nameOf(parent) === wanted)
      )
    }
    const found = types.filter(
      (type) => !parents.has(String(type.type_id)) && isOfKind(type) && fitsBrand(type),
    )
    const choices = found.map(({ type_id, name_i18n, name }): [string, TypeChoice] => {
      const value = String(type_id)
      return [value, { value, label: `${value} ${pickLocalizedText(name_i18n, name)}`.trim() }]
    })
    return [...new Map(choices).values()].toSorted((one, other) => order.compare(one.value, other.value))
  }
}
