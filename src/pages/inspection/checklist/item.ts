/** One check of a checklist, as the screen holds it and as drafts keep it. */
import type { LocalizedText } from '@/types'
import { getCurrentLocale, labelled, translate } from '@/utils/i18n'
import type { Verdict } from '@/vocabulary/inspection-words'
import type { Entries } from './entries'
import { textIn } from './localized'

export type CheckType = 'select' | 'numeric' | 'text' | 'photo' | 'signature'
export type PhotoRule = 'always' | 'on_replace' | 'never'

/** A photo of an item. Its address is that on the server once it is there, until then the file on this device. */
export interface ItemPhoto {
  /** The same on every phone. Missing until it is first drawn: its file, else its address, tells it from others. */
  id?: string
  url: string
  file_url?: string
  /** The file that it was, or will be, uploaded from. */
  local_url?: string
  name?: string
  size?: number | null
  uploadedAt?: string
  uploaded_at?: string
  /** Both are set while it waits for its upload. */
  offline?: boolean
  pending_upload?: boolean
  upload_failed?: boolean
  uploading?: boolean
  /** Why the server doesn't take it. It isn't tried again, and the checklist can't be submitted with it. */
  refused?: string
  [field: string]: unknown
}

/** The fields of the server's item stay on it; those named here are set over them. */
export interface ChecklistItem {
  item_id: string | number | undefined
  seq?: number | null
  /** Both hold the same text. */
  name: string
  title: string
  title_i18n?: LocalizedText
  /** The server's own word for the type, which goes back to it. */
  kind?: string
  check_type: CheckType
  options: string[]
  standard: string
  unit?: string
  uom?: string
  /** Each limit stands under both of its names. */
  min?: number | string | null
  min_value?: number | string | null
  max?: number | string | null
  max_value?: number | string | null
  required: boolean
  allow_na?: boolean
  /** None on built-in items. */
  photo_required_when?: PhotoRule

  result?: string | null
  result_value?: string | number | boolean | null
  verdict?: Verdict | null
  /** Chosen by the user or sent by the server: a measured value replaces it only when it contradicts "normal". */
  _verdict_locked?: boolean
  /** Both hold the same text. */
  notes: string
  remark: string
  photos: ItemPhoto[]
  /** Made from the uploaded photos by `syncInspectionItemPhotoState`. */
  photo?: string
  photo_urls?: string[]
  photos_json?: object[]
  signature_url?: string | null
  signature_remote_url?: string
  completed?: boolean

  category_id?: string | number | null
  category_name?: string
  category_name_i18n?: LocalizedText
  category_code?: string

  /** What is open on its card. */
  _show_remark?: boolean
  _show_more?: boolean
  _show_photos?: boolean
  _text_force_open?: boolean
  /** "All normal" has filled it in: it gives way to whatever a person enters, here or elsewhere. */
  _auto?: boolean
  /** What people have entered, from which the answer follows. */
  _entries?: Entries
  [field: string]: unknown
}

export const isPresent = (value: unknown): boolean => value !== undefined && value !== null && value !== ''

/** 0 and `false` are results. */
export const hasInspectionResultValue = (item: Partial<ChecklistItem>): boolean =>
  isPresent(item.result_value)

export const trimmed = (value: unknown): string => String(value ?? '').trim()

export const getRemarkText = (item: Partial<ChecklistItem>): string => item.remark || item.notes || ''

/** A reason for "not applicable" and a description of damage need this many characters. */
const leastWords = 5
export const saysEnough = (text: unknown): boolean => trimmed(text).length >= leastWords

export const getInspectionItemName = (item: ChecklistItem): string =>
  textIn(item.title_i18n, item.name || item.title || translate('inspection.checkItem'))

/** What a control of an item is called: whoever can't see where it stands hears to which one it belongs. */
export const ofItem = (item: ChecklistItem, key: string): string =>
  labelled(translate(`inspection.${key}`), getInspectionItemName(item))

/** What is to be said of one item, with its name: English knows no corner brackets. */
export const aboutItem = (name: string, text: string): string =>
  getCurrentLocale() === 'en' ? labelled(name, text) : `「${name}」${text}`

/**
 * A key for each item, by which drafts find it: its id as text. Items that share an id, or have none, are told apart
 * by their order, so that none takes another one's answer.
 */
export function itemKeys(items: readonly unknown[]): string[] {
  const seen = new Map<string, number>()
  return items.map((item) => {
    const { item_id, id } = (item ?? {}) as { item_id?: unknown; id?: unknown }
    const own = String(item_id || id || '')
    const count = (seen.get(own) ?? 0) + 1
    seen.set(own, count)
    return `${own}#${count}`
  })
}
