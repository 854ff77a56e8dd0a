/**
 * Brings what was entered elsewhere into a checklist. The checklist decides which items there are and how they are
 * answered, the draft what was answered.
 */
import { firstOf } from '@/utils/server/replies'
import { resolveFileUrl } from '@/utils/session/server-address'
import { readTime } from '@/utils/text/format'
import { photoUrl } from '@/records/files'
import { hasManualInspectionInput } from '../checklist/bulk-normal'
import { itemKeys, type ChecklistItem } from '../checklist/item'
import { signedElsewhere } from '../checklist/payload'
import { normalizePhotos, normalizeRequiredFlag } from '../checklist/reading'
import { getUploadedItemPhotos, syncInspectionItemPhotoState } from '../checklist/photo'
import { isSameEntry, yieldsTo, type Entry, type Held } from '../checklist/entry'
import type { DraftItem } from './reading'

/** Each field with its places in a draft. */
const sources: Record<string, string[]> = {
  result: ['result'],
  result_value: ['result_value', 'value'],
  value: ['value', 'result_value'],
  verdict: ['verdict'],
  _verdict_locked: ['_verdict_locked'],
  notes: ['notes', 'remark'],
  remark: ['remark', 'notes'],
  photos: ['photos', 'photo_urls'],
  photo: ['photo'],
  signature_url: ['signature_url'],
  signature_remote_url: ['signature_remote_url'],
  completed: ['completed'],
  _show_remark: ['_show_remark'],
  _auto: ['_auto'],
}

const unanswered = {
  ...Object.fromEntries(Object.keys(sources).map((field) => [field, undefined])),
  result_value: '',
  notes: '',
  remark: '',
  photos: [],
}

const isSignature = (item: DraftItem) => item.check_type === 'signature' || item.kind === 'signature'

/** The image is on another phone, and so nobody has signed yet as far as this one can tell. */
function withoutMarker(draft: DraftItem): DraftItem {
  if (draft.signature_url !== signedElsewhere) return draft
  const {
    signature_url: _url,
    value: _value,
    result_value: _result,
    _entered,
    completed: _,
    ...others
  } = draft
  return others
}

function adoptSignature(item: ChecklistItem): void {
  item.signature_url ||= resolveFileUrl(item.signature_remote_url) || photoUrl(item.photos[0]) || undefined
}

/** Takes over the answer of one draft item, whatever the item held. */
function takeOver(item: ChecklistItem, draft: DraftItem): void {
  Object.assign(item, unanswered)
  for (const [field, places] of Object.entries(sources)) {
    const value = firstOf(draft, places, 'present')
    if (value !== undefined) item[field] = value
  }
  item.photos = normalizePhotos(item.photos)
  syncInspectionItemPhotoState(item)
  item.required = normalizeRequiredFlag(draft.required, item.required)
  if (isSignature(item)) adoptSignature(item)
}

/** `time` stands in for the entry of an answer that came without one. */
function heldOf(item: DraftItem, time?: number): Held & { entry?: Entry } {
  const { result_value = item.value, signature_url = item.signature_remote_url } = item
  const open = !hasManualInspectionInput({ ...item, result_value, signature_url } as ChecklistItem)
  const known = item._entered as Entry | undefined
  const entry = known ?? (open || time === undefined ? undefined : { by: '', at: time })
  return { entry, open, auto: item._auto === true, sent: item._sent === true }
}

/** Whether anybody has ever answered it. */
export const wasAnswered = (item: DraftItem): boolean => heldOf(item, 0).entry !== undefined

export interface Draft {
  checklist: readonly DraftItem[]
  savedAt: string
  /** The server has it as it is. */
  synced?: boolean
}

const timeOf = ({ savedAt }: Draft) => readTime(savedAt)?.getTime() ?? 0

function byKey(checklist: readonly DraftItem[]): Map<string, DraftItem> {
  const keys = itemKeys(checklist)
  return new Map(checklist.map((item, index) => [keys[index]!, item]))
}

export interface Merged {
  /** The draft's items that the checklist doesn't have: they stay in the draft. */
  left: DraftItem[]
  /** When a person gave the latest of the answers that were taken over. */
  answeredAt: number
}

export function mergeDraft(items: readonly ChecklistItem[], draft: Draft): Merged {
  const left = byKey(draft.checklist)
  let answeredAt = 0
  itemKeys(items).forEach((key, index) => {
    const item = items[index]!
    const found = withoutMarker(left.get(key) ?? {})
    left.delete(key)
    const theirs = heldOf(found, timeOf(draft))
    if (!yieldsTo(heldOf(item), theirs)) return
    takeOver(item, found)
    item._entered = theirs.entry
    item._sent = draft.synced || theirs.sent
    if (!theirs.open && !theirs.auto) answeredAt = Math.max(answeredAt, theirs.entry!.at)
  })
  return { left: [...left.values()], answeredAt }
}

/** What an answer says, in whatever form it was stored. */
const saidBy = (item: DraftItem): string => {
  const { result_value = item.value, verdict, remark = item.notes, _auto } = item
  const signature = String(item.signature_remote_url || item.signature_url || '')
  const photos = getUploadedItemPhotos(item).map(photoUrl)
  const signed = signature.startsWith('data:') ? signedElsewhere : signature
  return [result_value ?? '', verdict ?? '', remark ?? '', signed, photos, _auto === true].join('\n')
}

/** Whether something that was entered in the items hasn't reached the draft, and hasn't been overtaken there either. */
export function lacksAnswers(draft: Draft | null, items: readonly DraftItem[]): boolean {
  const theirs = byKey(draft?.checklist ?? [])
  const keys = itemKeys(items)
  return items.some((item, index) => {
    const found = theirs.get(keys[index]!) ?? {}
    const [own, other] = [heldOf(item), heldOf(found, draft ? timeOf(draft) : 0)]
    if (!own.entry || (own.open && other.open) || isSameEntry(own.entry, other.entry)) return false
    return saidBy(item) !== saidBy(found) && !yieldsTo(own, other)
  })
}
