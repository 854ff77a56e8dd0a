/** One check of a checklist, as the screen holds it and as drafts keep it. */
import type { LocalizedText } from '@/types'
import { getCurrentLocale, labelled, translate } from '@/utils/i18n'
import type { Verdict } from '@/vocabulary/inspection-words'
import type { Entry } from './entry'
import { textIn } from './localized'

export type CheckType = 'select' | 'numeric' | 'text' | 'photo' | 'signature'
export type PhotoRule = 'always' | 'on_replace' | 'never'

/** A photo of an item. Its address is that on the server once it is there, until then the file on this device. */
export interface ItemPhoto {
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

/** What an item held before its order was marked as not reachable. */
export interface BeforeNa {
  verdict?: Verdict | null
  _verdict_locked?: boolean
  _show_remark?: boolean
  remark: string
  /** Tells whether it has been answered since. */
  answer: string
  /** The remark that the mark left on it. */
  marked: string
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
  _before_na?: BeforeNa
  /** "All normal" has filled it in: it gives way to whatever a person enters, here or elsewhere. */
  _auto?: boolean
  /** Who has answered it, and when. */
  _entered?: Entry
  /** The server has this answer as it is. */
  _sent?: boolean
  [field: string]: unknown
}

/** What somebody entered, to be compared. What is open on a card is no answer. */
export const answerOf = (item: Partial<ChecklistItem>): string => {
  const { result, result_value, verdict, _verdict_locked, remark, photos, _auto } = item
  const { signature_url, signature_remote_url } = item
  const signature = [signature_url, signature_remote_url]
  return JSON.stringify([
    result,
    result_value,
    verdict,
    _verdict_locked,
    remark,
    photos,
    signature,
    Boolean(_auto),
  ])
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
