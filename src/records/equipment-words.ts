/** Whether an equipment is meant by what somebody typed. */
import type { Equipment } from '@/types'
import { anyHolds } from '@/utils/text/match'
import { equipmentPlace, equipmentTitle, localizedEquipmentType, sentType } from './localized-record'

/** By its numbers, its name in every language, its type or its place. Every record holds an empty text. */
export const holdsText = (record: Equipment, text: string): boolean =>
  anyHolds(
    [
      record.equipment_id,
      record.asset_number,
      record.serial_number,
      record.qr_code,
      record.name,
      equipmentTitle(record),
      ...Object.values(record.name_i18n ?? {}),
      sentType(record),
      record.equipment_type_name,
      localizedEquipmentType(record),
      equipmentPlace(record),
    ],
    text,
  )
