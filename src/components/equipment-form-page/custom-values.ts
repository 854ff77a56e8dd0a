/** The fields that a company added, as the form fills them in: what each holds, what is missing, what is sent. */
import { isLocal } from '@/platform/device/files'
import {
  attachedPictures,
  attachments,
  fieldGroupLabel,
  optionsOf,
  type CustomField,
} from '@/records/custom-fields'
import { groupInOrder } from '@/utils/text/group-in-order'
import { pickLocalizedText } from '@/records/localized-record'
import { enumerated, labelled } from '@/utils/i18n'
import { resolveFileUrl } from '@/utils/session/server-address'
import { plainDigits } from '@/utils/text/typed-number'

export type Values = Record<string, unknown>

/** With a code: a field without one can hold nothing. */
export type FormField = CustomField & { field_code: string }

export const formFields = (fields: readonly (CustomField | null)[]): FormField[] =>
  fields.filter((field): field is FormField => Boolean(field?.field_code) && field!.is_active !== false)

export const fieldLabel = ({ label, label_i18n, field_code }: FormField): string =>
  pickLocalizedText(label_i18n, label || field_code)

export const choicesOf = (field: CustomField) =>
  optionsOf(field).map(({ value, label, label_i18n }) => ({
    value: String(value ?? ''),
    label: pickLocalizedText(label_i18n, label || String(value ?? '')),
    raw: value,
  }))

/** Not typed: what it holds are no words for people. */
export const isChosen = ({ field_type = '' }: FormField): boolean =>
  ['select', 'multiselect', 'boolean', 'attachment'].includes(field_type)

/** "Please fill in: Brand, Responsible" */
export const naming = (text: string, fields: readonly FormField[]): string =>
  labelled(text, enumerated(fields.map(fieldLabel)))

/** Groups that are called the same on the screen are one. */
export const fieldGroups = (fields: readonly FormField[]) =>
  groupInOrder(fields, (field) => fieldGroupLabel(field.group_name || '其他')).map(({ key, rows }) => ({
    label: key,
    fields: rows.toSorted((one, other) => (one.sort_order ?? 0) - (other.sort_order ?? 0)),
  }))

export const isEmpty = (value: unknown): boolean =>
  value === undefined || value === null || value === '' || (Array.isArray(value) && value.length === 0)

const nothing = ({ field_type: type }: FormField) =>
  type === 'multiselect' || type === 'attachment' ? [] : type === 'boolean' ? false : ''

function initial(field: FormField): unknown {
  const { default_value: text } = field
  if (isEmpty(text)) return nothing(field)
  try {
    return typeof text === 'string' ? JSON.parse(text) : text
  } catch {
    return text
  }
}

/**
 * A record doesn't name what was emptied: filled with its default, it would be there again. A switch is always sent, so
 * what the record lacks of one is really new.
 */
export const valueOf = (field: FormField, held: unknown, isNew: boolean): unknown =>
  held ?? (isNew || field.field_type === 'boolean' ? initial(field) : nothing(field))

/** NaN for a text that is no number. */
function numberOf(value: unknown): number | undefined {
  const text = plainDigits(String(value ?? ''))
  if (!text) return undefined
  return /^[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$/i.test(text) ? Number(text) : NaN
}

export const isWrongNumber = ({ field_type }: FormField, value: unknown): boolean =>
  field_type === 'number' && !Number.isFinite(numberOf(value) ?? 0)

export function sentValue(field: FormField, value: unknown): unknown {
  if (field.field_type === 'boolean') return Boolean(value)
  return field.field_type === 'number' && !isWrongNumber(field, value) ? numberOf(value) : value
}

/**
 * Undefined when there is nothing to send. What nobody has touched goes back as it came (`had`), and so does what an older
 * list of fields lacks.
 */
export function extraAttributes(
  fields: readonly FormField[],
  held: (field: FormField) => unknown,
  had: Values = {},
  isOlder = false,
): Values | undefined {
  const listed = new Set(fields.map(({ field_code }) => field_code))
  const entries = fields
    .map((field): [string, unknown] => {
      const before = had[field.field_code]
      const value = sentValue(field, held(field))
      const isTouched = JSON.stringify(value) !== JSON.stringify(sentValue(field, before))
      return [field.field_code, isTouched ? value : (before ?? value)]
    })
    .concat(isOlder ? Object.entries(had).filter(([name]) => !listed.has(name)) : [])
    .filter(([, value]) => !isEmpty(value))
  return entries.length ? Object.fromEntries(entries) : undefined
}

/** With those that still lie on this phone. */
export const picturesOf = (value: unknown): string[] =>
  attachedPictures(value, (address) => (isLocal(address) ? address : resolveFileUrl(address))).filter(Boolean)

/** The photos of a field: those that it `held` before stay as they were written there. */
export const withPhotos = (held: unknown, photos: unknown): unknown[] =>
  picturesOf(photos).map((photo) => attachments(held).find((one) => picturesOf([one])[0] === photo) ?? photo)

/**
 * The equipment keeps its picture, unless that was a photo of the first field for photos and has been removed there. One
 * without a picture gets the first photo. `had` holds the fields as they were.
 */
export function equipmentImage(
  fields: readonly FormField[],
  held: (field: FormField) => unknown,
  loaded = '',
  had: Values = {},
): string {
  const field = fields.find(({ field_type }) => field_type === 'attachment')
  if (!field) return loaded
  const photos = picturesOf(held(field))
  const gone = picturesOf(had[field.field_code]).filter((photo) => !photos.includes(photo))
  return (loaded && !gone.includes(resolveFileUrl(loaded)) ? loaded : photos[0]) ?? ''
}
