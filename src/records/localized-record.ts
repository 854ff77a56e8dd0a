/** Picks the current language's text out of records that carry their texts in several languages. */
import type { Equipment, LocalizedEquipment } from '@/types'
import { getCurrentLocale } from '@/utils/i18n'
import { firstText } from '@/utils/replies'

type Row = Record<string, unknown>

const isRecord = (value: unknown): value is Row => typeof value === 'object' && value !== null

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
  const known = Object.hasOwn(spellings, language) ? spellings[language]! : []
  const candidates = [code, hyphened, language, ...known, 'zh', 'zh-CN']
  const found = candidates.find((name) => Object.hasOwn(map, name) && map[name])
  return String((found && map[found]) || Object.values(map).find(Boolean) || fallback)
}

const rawName = (record: Row) => firstText(record, ['raw_name', 'name', 'equipment_name', 'full_name'])

export function localizedEquipmentName(record: unknown, locale?: string): string {
  if (!isRecord(record)) return ''
  return pickLocalizedText(record.name_i18n ?? record.equipment_name_i18n, rawName(record), locale)
}

const asText = (value: unknown) => (typeof value === 'string' ? value : '')

function rawType(record: Row): string {
  return (
    firstText(record, ['raw_type']) ||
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
  return pickLocalizedText(map, rawType(record) || firstText(type, ['name', 'full_name']), locale)
}

/** A copy with name, type and location as texts. What the server sent stays, so that it can be localized again. */
export function localizeEquipmentRecord(record: Equipment, locale?: string): LocalizedEquipment
export function localizeEquipmentRecord<T extends Equipment | null | undefined>(
  record: T,
  locale?: string,
): LocalizedEquipment | T
export function localizeEquipmentRecord(
  record: Equipment | null | undefined,
  locale?: string,
): LocalizedEquipment | null | undefined {
  if (!isRecord(record)) return record
  const { location } = record
  const name = rawName(record)
  const type = rawType(record)
  return {
    ...record,
    raw_name: name,
    raw_type: type,
    name: localizedEquipmentName(record, locale) || name || record.equipment_id || '',
    type: localizedEquipmentType(record, locale) || type,
    location_name: record.location_name || firstText(location, ['name']) || asText(location) || undefined,
    location_id: record.location_id || firstText(location, ['key', 'location_id', 'id']) || undefined,
  }
}
