/** Picks the current language's text out of records that carry their texts in several languages. */
import type { Equipment } from '@/types'
import { getCurrentLocale } from '@/utils/i18n'
import { firstText, isRecord } from '@/utils/server/replies'

type Row = Record<string, unknown>

const spellings: Record<string, string[]> = {
  zh: ['zh-CN', 'zh-cn', 'zh_CN', 'zh'],
  en: ['en', 'en-US', 'en-us', 'en_US', 'en_us'],
  ja: ['ja', 'ja-JP', 'ja-jp', 'ja_JP', 'ja_jp'],
}

/** The text of the language, else the Chinese one, else the first that is there, else the fallback. */
export function pickLocalizedText(map: unknown, fallback = '', locale: string = getCurrentLocale()): string {
  if (!isRecord(map)) return fallback
  const code = locale.trim()
  const hyphened = code.toLowerCase().replaceAll('_', '-')
  const language = hyphened.split('-')[0]!
  const usual = Object.hasOwn(spellings, language) ? spellings[language]! : []
  const candidates = [code, hyphened, language, ...usual, 'zh', 'zh-CN']
  const found = candidates.find((name) => Object.hasOwn(map, name) && map[name])
  return String((found && map[found]) || Object.values(map).find(Boolean) || fallback)
}

/** '' when the record has no name. Orders name their equipment too. */
export function localizedEquipmentName(record: unknown, locale?: string): string {
  if (!isRecord(record)) return ''
  const sent = firstText(record, ['name', 'equipment_name', 'full_name'])
  return pickLocalizedText(record.name_i18n ?? record.equipment_name_i18n, sent, locale)
}

/** What an equipment is called on the screen: by its id when it has no name. */
export const equipmentTitle = (record: Equipment | null | undefined): string =>
  localizedEquipmentName(record) || record?.equipment_id || ''

const asText = (value: unknown) => (typeof value === 'string' ? value : '')

/** The type as the server names it, which may be a text or a record. */
export function sentType(record: Row): string {
  return (
    asText(record.type) ||
    firstText(record, ['equipment_type_name']) ||
    asText(record.equipment_type) ||
    firstText(record, ['category_name'])
  )
}

export function localizedEquipmentType(record: unknown, locale?: string): string {
  if (!isRecord(record)) return ''
  const type = [record.type, record.equipment_type].find(isRecord)
  const map =
    record.equipment_type_name_i18n ?? record.type_i18n ?? record.category_name_i18n ?? type?.name_i18n
  return pickLocalizedText(map, sentType(record) || firstText(type, ['name', 'full_name']), locale)
}

/** Where an equipment stands: its place may be a name or a record. */
export const equipmentPlace = ({ location, location_name: name }: Equipment): string =>
  name || firstText(location, ['name']) || asText(location)
