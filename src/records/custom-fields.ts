/** The fields that a company added to its equipment records: what they are called, and the pictures they hold. */
import { translate } from '@/utils/i18n'
import { readJson } from '@/utils/read-json'
import { firstText } from '@/utils/server/replies'

interface Labelled {
  label?: string
  label_i18n?: Record<string, string> | null
}

export interface CustomField extends Labelled {
  field_code?: string
  field_type?: string
  group_name?: string | null
  /** Within its group. */
  sort_order?: number | null
  required?: boolean
  is_active?: boolean
  /** As JSON, or as plain text. */
  default_value?: unknown
  placeholder?: string | null
  help_text?: string | null
  unit?: string | null
  options?: ({ value?: unknown } & Labelled)[] | null
}

/** Some servers write an empty text for none. */
export const optionsOf = ({ options }: CustomField) => options || []

const groupKeys: Readonly<Record<string, readonly string[]>> = {
  basic: ['基础信息', 'Basic Info', '基本情報'],
  inspectionCert: ['强检 / 证书', '强检/证书', 'Inspection / Certificate', '法定点検 / 証明書'],
  craneParams: ['起重机参数', 'Crane Parameters', 'クレーンパラメータ'],
  attachments: ['附件', 'Attachments', '添付'],
  other: ['其他', 'Other', 'その他'],
}

/** The groups that every company has are known in each language. */
export function fieldGroupLabel(name: string): string {
  const key = Object.keys(groupKeys).find((one) => groupKeys[one]!.includes(name))
  return key ? translate(`equipment.extraGroups.${key}`) : name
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
export function attachments(value: unknown): unknown[] {
  const entries = readJson(value)
  // Paths may look like numbers, or begin with a bracket.
  if (typeof entries === 'object') return [entries].flat()
  return String(value ?? '')
    .split(',')
    .map((path) => path.trim())
}

export const attachedPictures = (value: unknown, resolve: (path: string) => string): string[] =>
  attachments(value)
    .map((entry) => (typeof entry === 'string' ? entry : firstText(entry, addressFields)).trim())
    .filter(Boolean)
    .map(resolve)
