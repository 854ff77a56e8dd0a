/** What the popup says of an equipment. */
import type { Fact } from '@/components/base/FactList.vue'
import type { Equipment } from '@/types'
import { formatTime, readTime, todayYmd, ymd } from '@/utils/text/format'
import { translate as t } from '@/utils/i18n'
import { equipmentPlace, localizedEquipmentType, pickLocalizedText } from '@/records/localized-record'
import { firstText } from '@/utils/server/replies'
import { popupHealth } from '@/vocabulary/equipment-health'
import { popupEquipment } from '@/vocabulary/equipment-status'
import type { Tone } from '@/vocabulary/tone'
import type { Tag } from '@/vocabulary/vocabulary'

export { withoutSymbol } from '@/utils/text/without-symbol'

/**
 * The flag may come as true, 1 or '1'; Number() makes 1 of each.
 */
export const isComponent = (record: Equipment): boolean =>
  record.__is_structure_child === true ||
  Boolean(record.__parent_equipment_id) ||
  Number(record.is_component) === 1

/**
 * A blank status keeps the tone that the vocabulary gives it; only its text becomes "-".
 */
export function statusTag(status: unknown): Tag {
  const tag = popupEquipment.tag(status)
  return String(status ?? '').trim() ? tag : { ...tag, text: '-' }
}

/**
 * Days are compared, not moments: a certificate is still good on its last day and expired from the
 * next. A date that can't be read never counts as expired.
 */
const isExpired = (date: unknown): boolean => {
  const time = readTime(date)
  return time !== null && ymd(time) < todayYmd()
}

/** Nothing when the value is empty. */
function fact(key: string, value: unknown, tone?: Tone): Fact[] {
  // Only null, undefined and '' leave the row out; 0 becomes "0" and stays.
  const text = String(value ?? '')
  return text ? [{ label: t(`equipment.${key}`), text, tone }] : []
}
/**
 * An empty date becomes '' so that `fact` leaves the row out. Text that is no date comes through
 * as written, with its tone: "unknown" is still shown.
 */
const dateFact = (key: string, value: unknown, tone?: Tone) =>
  fact(key, formatTime(value, 'date', { empty: '' }), tone)

/** A component has no category of its own. */
function kindFact(record: Equipment): Fact[] {
  // The translated name goes first; then the first filled of name, code and id.
  const category = pickLocalizedText(
    record.category_name_i18n,
    firstText(record, ['category_name', 'category_code', 'category_id']),
  )
  // Gives one row, never both: the category for an equipment that has one, the type otherwise. A
  // component goes by its type even when its record carries a category.
  return category && !isComponent(record)
    ? fact('categoryId', category)
    : fact('equipmentType', localizedEquipmentType(record))
}

/**
 * The rows are shown in this order. Number, asset number and status fall back to "-" and so keep
 * their places; optional details vanish when empty.
 */
export function equipmentFacts(record: Equipment): Fact[] {
  const { health_score: score } = record
  // A score of 0 is a result and must not be taken for a missing one, so only null and undefined
  // give ''.
  const health = score === null || score === undefined ? '' : `${score} ${t('equipment.score')}`
  const { text: status, tone } = statusTag(record.status)
  return [
    ...fact('equipmentId', record.equipment_id || '-'),
    ...fact('assetNumber', record.asset_number || '-'),
    ...fact('equipmentStatus', status, tone),
    ...kindFact(record),
    ...fact('equipmentModel', record.model),
    ...fact('locationLabel', equipmentPlace(record)),
    ...fact('healthScore', health, popupHealth.tag(score).tone),
    ...fact('manufacturer', record.manufacturer),
    ...fact('specification', record.specification),
    ...dateFact('installationDate', record.installation_date),
    ...dateFact('commissioningDate', record.commissioning_date),
    ...dateFact('scrapDate', record.scrap_date, 'danger'),
    ...dateFact('nextMaintenanceDate', record.next_maintenance_date, 'warning'),
    ...dateFact('warrantyEndDate', record.warranty_end_date),
  ]
}

function specialType(type: unknown): string {
  if (!type) return '-'
  // `t` hands back the key when it has no text for it. The comparison below catches that, so an
  // unknown type such as "sled" appears as it was sent and not as a key.
  const key = `equipment.specialEquipment.types.${String(type)}`
  const text = t(key)
  return text === key ? String(type) : text
}

/** The legal inspections of cranes, lifts and the like; nothing for other equipment. */
export function specialFacts(record: Equipment): Fact[] {
  if (!record.is_special_equipment) return []
  const expiry = record.certificate_expiry
  return [
    ...fact('specialEquipment.type', specialType(record.special_equipment_type)),
    ...fact('specialEquipment.inspectionCycle', record.mandatory_inspection_cycle),
    ...dateFact('specialEquipment.lastInspection', record.last_mandatory_inspection),
    ...dateFact('specialEquipment.nextInspection', record.next_mandatory_inspection, 'warning'),
    ...fact('specialEquipment.certificateNo', record.inspection_certificate_no),
    ...dateFact('specialEquipment.certificateExpiry', expiry, isExpired(expiry) ? 'danger' : undefined),
  ]
}

/**
 * Pairs keep their order and number: a null entry gives a row with empty label and text, unlike
 * `fact`, which would leave it out. Anything but a list gives no rows.
 */
export function parameterFacts(record: Equipment): Fact[] {
  const entries = Array.isArray(record.main_parameters) ? record.main_parameters : []
  return entries.map((entry: { key?: unknown; value?: unknown } | null) => ({
    label: String(entry?.key ?? ''),
    text: String(entry?.value ?? ''),
  }))
}
