/** The fields that a company added to its equipment records, read by their definitions. */
import type { Fact } from '@/components/base/FactList.vue'
import { enumerated, getCurrentLocale, translate } from '@/utils/i18n'
import { attachedPictures, fieldGroupLabel, optionsOf, type CustomField } from '@/records/custom-fields'
import { groupInOrder } from '@/utils/text/group-in-order'
import { isRecord } from '@/utils/server/replies'

interface CustomGroup {
  label: string
  facts: Fact[]
  /** Attached pictures, by their addresses. */
  albums: { label: string; pictures: string[] }[]
}

/**
 * 0 and false count as values: a false boolean reads "No", and a number 0 is shown.
 */
const isEmpty = (value: unknown) => value === null || value === undefined || value === ''
const asText = (value: unknown): string =>
  typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? '')
/**
 * Blank texts are dropped first, so [1, 2, ''] names two options; with nothing left the list reads
 * "-".
 */
const listed = (texts: string[]) => enumerated(texts.filter(Boolean)) || '-'

/**
 * `||` lets an empty translation fall back to the plain label as well.
 */
const labelOf = ({ label, label_i18n }: Pick<CustomField, 'label' | 'label_i18n'>) =>
  label_i18n?.[getCurrentLocale()] || label

/**
 * A record may hold an option's value or its label. The comparison is strict, so 1 doesn't match
 * '1'. A value without an option is shown as it is: 'roof' stays 'roof'.
 */
function optionText(value: unknown, field: CustomField): string {
  const option = optionsOf(field).find((one) => one.value === value || one.label === value)
  return asText((option && (labelOf(option) || option.value)) ?? value)
}

/**
 * "-" stands for nothing to show, and `customGroups` drops such rows. An attachment gives '' and
 * is dropped too, since its pictures go into the albums.
 */
export function customText(value: unknown, field: CustomField): string {
  if (isEmpty(value)) return '-'
  switch (field.field_type) {
    case 'attachment':
      return ''
    case 'boolean':
      return translate(value ? 'common.yes' : 'common.no')
    case 'select':
      return optionText(value, field) || '-'
    case 'multiselect':
      // A single value is wrapped, so 1 and [1] read alike.
      return listed([value].flat().map((one) => optionText(one, field)))
  }
  // Must come before `asText`, which would turn the whole list into JSON.
  if (Array.isArray(value)) return listed(value.map(asText))
  const text = asText(value)
  const unit = (field.field_type === 'number' && field.unit) || ''
  // Without a unit this is endsWith(''), which is true, so the text stays bare. "12" with unit "m"
  // becomes "12m", and "12m" stays.
  return text.endsWith(unit) ? text : text + unit
}

/** What the record holds, group by group as the definitions stand; empty values and groups are left out. */
export function customGroups(
  values: unknown,
  fields: readonly CustomField[],
  resolve: (path: string) => string,
): CustomGroup[] {
  if (!isRecord(values)) return []
  // Own keys only: a code such as "constructor" would otherwise find what each object inherits.
  const valueOf = ({ field_code: code = '' }: CustomField) =>
    Object.hasOwn(values, code) ? values[code] : null
  const nameOf = (field: CustomField) => labelOf(field) || field.field_code || '-'
  return groupInOrder(fields, (field) => field.group_name || '其他')
    .map(({ key, rows }) => ({
      label: fieldGroupLabel(key),
      facts: rows
        .map((field) => ({ label: nameOf(field), text: customText(valueOf(field), field) }))
        .filter(({ text }) => text && text !== '-'),
      albums: rows
        .filter((field) => field.field_type === 'attachment')
        .map((field) => ({ label: nameOf(field), pictures: attachedPictures(valueOf(field), resolve) }))
        .filter(({ pictures }) => pictures.length > 0),
    }))
    .filter(({ facts, albums }) => facts.length + albums.length > 0)
}
