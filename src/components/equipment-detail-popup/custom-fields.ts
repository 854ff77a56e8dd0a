/** The fields that a company added to its equipment records, read by their definitions. */
import type { Fact } from '@/components/base/FactList.vue'
import { getCurrentLocale, translate } from '@/utils/i18n'
import { groupInOrder } from '@/records/group-in-order'
import { firstText } from '@/utils/replies'

type Row = Record<string, unknown>

interface Labelled {
  label?: string
  label_i18n?: Record<string, string> | null
}

export interface CustomField extends Labelled {
  field_code?: string
  field_type?: string
  group_name?: string | null
  unit?: string | null
  options?: ({ value?: unknown } & Labelled)[] | null
  is_active?: boolean
}

export interface CustomGroup {
  label: string
  facts: Fact[]
  /** Attached pictures, by their addresses. */
  albums: { label: string; pictures: string[] }[]
}

const groupKeys: Readonly<Record<string, readonly string[]>> = {
  basic: ['基础信息', 'Basic Info', '基本情報'],
  inspectionCert: ['强检 / 证书', '强检/证书', 'Inspection / Certificate', '法定点検 / 証明書'],
  craneParams: ['起重机参数', 'Crane Parameters', 'クレーンパラメータ'],
  attachments: ['附件', 'Attachments', '添付'],
  other: ['其他', 'Other', 'その他'],
}

function groupLabel(name: string): string {
  const key = Object.keys(groupKeys).find((one) => groupKeys[one]!.includes(name))
  return key ? translate(`equipment.extraGroups.${key}`) : name
}

const isEmpty = (value: unknown) => value === null || value === undefined || value === ''
const isRecord = (value: unknown): value is Row =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
const asText = (value: unknown): string =>
  typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? '')
const listed = (texts: string[]) => texts.filter(Boolean).join('、') || '-'

const labelOf = ({ label, label_i18n }: Labelled) => label_i18n?.[getCurrentLocale()] || label

function optionText(value: unknown, { options }: CustomField): string {
  const option = options?.find((one) => one.value === value || one.label === value)
  return asText((option && (labelOf(option) || option.value)) ?? value)
}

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
      return listed([value].flat().map((one) => optionText(one, field)))
  }
  if (Array.isArray(value)) return listed(value.map(asText))
  const text = asText(value)
  const unit = (field.field_type === 'number' && field.unit) || ''
  return text.endsWith(unit) ? text : text + unit
}

const addressFields = [
  'url',
  'src',
  'path',
  'file',
  'file_url',
  'fileUrl',
  'download_url',
  'downloadUrl',
  'preview_url',
  'previewUrl',
  'image_url',
  'imageUrl',
  'original_url',
  'originalUrl',
]

/** Attachments arrive as a list, as its JSON text, or as paths between commas. */
function entriesOf(value: unknown): unknown[] {
  if (typeof value !== 'string') return [value].flat()
  if (/^\s*[[{]/.test(value)) {
    try {
      return [JSON.parse(value)].flat()
    } catch {
      // Paths may begin with a bracket, too.
    }
  }
  return value.split(',')
}

export const attachedPictures = (value: unknown, resolve: (path: string) => string): string[] =>
  entriesOf(value)
    .map((entry) => (typeof entry === 'string' ? entry : firstText(entry, addressFields)).trim())
    .filter(Boolean)
    .map(resolve)

/** What the record holds, group by group as the definitions stand; empty values and groups are left out. */
export function customGroups(
  held: unknown,
  fields: readonly CustomField[],
  resolve: (path: string) => string,
): CustomGroup[] {
  if (!isRecord(held)) return []
  const valueOf = ({ field_code: code = '' }: CustomField) => (Object.hasOwn(held, code) ? held[code] : null)
  const nameOf = (field: CustomField) => labelOf(field) || field.field_code || '-'
  return groupInOrder(fields, (field) => field.group_name || '其他')
    .map(({ key, rows }) => ({
      label: groupLabel(key),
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
