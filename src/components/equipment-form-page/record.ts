/** What the form holds of an equipment, and what it sends. */
import type { Equipment, LocalizedText } from '@/types'
import { firstText, isRecord } from '@/utils/server/replies'

/** Dates are YYYY-MM-DD when picked, else as they were loaded. */
interface Texts {
  name: string
  /** Left empty, the server gives a new equipment its number. */
  equipment_id: string
  category_id: string
  /** Follows from the category. */
  structure_template_id: string
  type: string
  model: string
  status: string
  manufacturer: string
  asset_number: string
  customer_id: string
  location_id: string
  department_id: string
  install_date: string
  warranty_end: string
  remarks: string
}

/** The fields that the company added stand beside the others: two people may each change one of them. */
type OwnField = `own.${string}`
export const ownField = (code: string): OwnField => `own.${code}`
export interface EquipmentForm extends Texts {
  [field: OwnField]: unknown
}

export const emptyForm = (): EquipmentForm => ({
  name: '',
  equipment_id: '',
  category_id: '',
  structure_template_id: '',
  type: '',
  model: '',
  status: 'RUNNING',
  manufacturer: '',
  asset_number: '',
  customer_id: '',
  location_id: '',
  department_id: '',
  install_date: '',
  warranty_end: '',
  remarks: '',
})
const textFields = Object.keys(emptyForm()) as (keyof Texts)[]

/** The server writes some fields under other names than it reads them. */
const sources: Partial<Record<keyof Texts, readonly string[]>> = {
  install_date: ['installation_date', 'install_date'],
  warranty_end: ['warranty_end_date', 'warranty_end'],
  remarks: ['specification', 'remarks'],
}

export const attributesOf = (record?: Equipment): Record<string, unknown> =>
  isRecord(record?.extra_attributes) ? record.extra_attributes : {}

export function formOf(record: Equipment, locale: string): EquipmentForm {
  const form = emptyForm()
  for (const field of textFields) form[field] = firstText(record, sources[field] ?? [field]) || form[field]
  for (const [code, value] of Object.entries(attributesOf(record))) form[ownField(code)] = value
  return { ...form, name: shownName(record, locale) }
}

export const isComponent = (record: Equipment | undefined): boolean => Number(record?.is_component ?? 0) === 1

// --- Names: one for each language, under "zh" or "zh-CN", and one that stands for all

type Named = Pick<Equipment, 'name' | 'name_i18n'>

const language = (locale: string) => locale.slice(0, 2).toLowerCase()

/** How the record itself writes the language. */
const ownKey = (names: LocalizedText, locale: string): string =>
  Object.hasOwn(names, locale)
    ? locale
    : (Object.keys(names).find((key) => language(key) === language(locale)) ?? locale)

function shownName({ name, name_i18n }: Named, locale: string): string {
  const names = name_i18n ?? {}
  return names[ownKey(names, locale)] || names[ownKey(names, 'zh-CN')] || name || ''
}

/** A name that nobody touched goes back as it came. A changed one is changed in the user's language only. */
export function namesToSend(record: Named | undefined, entered: string, locale: string): Named {
  const name = entered.trim()
  if (!record) return { name, name_i18n: { [locale]: name } }
  const names = record.name_i18n ?? {}
  if (name === shownName(record, locale).trim()) {
    return { name: record.name || name, name_i18n: record.name_i18n ?? undefined }
  }
  const key = ownKey(names, locale)
  const isOwn = key === keyOfName(record.name, names, key)
  return { name: isOwn ? name : record.name, name_i18n: { ...names, [key]: name } }
}

/** In which language the name is that stands for all: one that no language has is Chinese, unless it is the only one. */
function keyOfName(name: string | undefined, names: LocalizedText, own: string): string {
  const keys = Object.keys(names).filter((key) => names[key])
  const other = keys.find((key) => key !== own && names[key] === name)
  if (other) return other
  return !name || !keys.length || names[own] === name ? own : ownKey(names, 'zh-CN')
}

// --- The body

interface Extras {
  extra_attributes: unknown
  image_url: string
}

/** Empty fields are left out: the server empties what an update doesn't name. */
export function writeBody(
  form: EquipmentForm,
  { extra_attributes, image_url }: Extras,
  locale: string,
  record?: Equipment,
) {
  const others: (keyof Texts)[] = [
    'name',
    ...(record ? (['equipment_id'] as const) : []),
    ...(isComponent(record) ? (['category_id', 'structure_template_id'] as const) : []),
  ]
  const texts = textFields
    .filter((field) => !others.includes(field))
    .map((field) => [field, field === 'remarks' ? form[field] : form[field].trim()])
  return {
    ...Object.fromEntries([...texts, ['image_url', image_url]].filter(([, text]) => text)),
    ...namesToSend(record, form.name, locale),
    is_component: isComponent(record) ? 1 : 0,
    extra_attributes,
  }
}
