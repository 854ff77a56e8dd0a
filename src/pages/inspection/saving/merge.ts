/**
 * Brings what was entered into a freshly read checklist. The checklist decides which items there are and how they are
 * answered, the draft what was answered.
 */
import { firstOf } from '@/utils/server/replies'
import { resolveFileUrl } from '@/utils/session/server-address'
import { photoUrl } from '@/records/files'
import { hasManualInspectionInput } from '../checklist/bulk-normal'
import { itemKeys, type ChecklistItem } from '../checklist/item'
import { signedElsewhere } from '../checklist/payload'
import { normalizePhotos, normalizeRequiredFlag } from '../checklist/reading'
import { syncInspectionItemPhotoState } from '../checklist/photo'
import type { DraftItem, ServerDraft } from './reading'

/** Each field with its places in a draft. An emptied answer counts as one. */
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
  _before_na: ['_before_na'],
  _sent: ['_sent'],
}

const isSignature = (item: DraftItem) => item.check_type === 'signature' || item.kind === 'signature'

/** The image is on another phone, and so nobody has signed yet as far as this one can tell. */
function withoutMarker(draft: DraftItem): DraftItem {
  if (draft.signature_url !== signedElsewhere) return draft
  const {
    signature_url: _url,
    value: _value,
    result_value: _result,
    completed: _completed,
    ...others
  } = draft
  return others
}

function adoptSignature(item: ChecklistItem): void {
  item.signature_url ||= resolveFileUrl(item.signature_remote_url) || photoUrl(item.photos[0]) || undefined
}

/** Takes over the answer of one draft item. */
export function applyAnswer(item: ChecklistItem, draft: DraftItem): void {
  const entered = withoutMarker(draft)
  for (const [field, places] of Object.entries(sources)) {
    const value = firstOf(entered, places, 'present')
    if (value !== undefined) item[field] = value
  }
  item.photos = normalizePhotos(item.photos)
  syncInspectionItemPhotoState(item)
  item.required = normalizeRequiredFlag(entered.required, item.required)
  if (isSignature(item)) adoptSignature(item)
}

const unanswered = {
  result: undefined,
  value: undefined,
  verdict: undefined,
  _verdict_locked: false,
  signature_url: undefined,
  signature_remote_url: undefined,
  _before_na: undefined,
}

/** Takes over what somebody has entered since this phone sent its own. An empty answer takes nobody's place. */
function applyNewer(item: ChecklistItem, draft: DraftItem): void {
  if (!hasManualInspectionInput(withoutMarker(draft) as unknown as ChecklistItem)) return
  Object.assign(item, { ...unanswered, notes: '', remark: '', result_value: '', photos: [] })
  applyAnswer(item, draft)
}

export interface MergeOptions {
  /** The draft is the server's: it leaves alone what was answered here and not sent yet. */
  onlyOpen?: boolean
}

/** Answers the draft's items that the checklist doesn't have: they stay in the draft. */
export function mergeDraft(
  items: readonly ChecklistItem[],
  draft: readonly DraftItem[],
  { onlyOpen = false }: MergeOptions = {},
): DraftItem[] {
  const keys = itemKeys(draft)
  const left = new Map(draft.map((item, index) => [keys[index]!, item]))
  itemKeys(items).forEach((key, index) => {
    const entered = left.get(key)
    left.delete(key)
    const item = items[index]!
    if (!entered) return
    if (!onlyOpen || !hasManualInspectionInput(item)) applyAnswer(item, entered)
    else if (item._sent) applyNewer(item, entered)
  })
  return [...left.values()]
}

export interface Drafts {
  device?: { checklist: readonly DraftItem[]; synced: boolean } | null
  server?: ServerDraft | null
  /** The order is completed: what its checklist says is what was submitted. */
  completed?: boolean
}

/**
 * Merges what this phone and the server hold. What the server lacks wins over what it has, and its answers fill what is
 * still open. A draft that was sent yields: what the server has now was put there later.
 */
export function mergeDrafts(
  items: readonly ChecklistItem[],
  { device, server, completed }: Drafts,
): DraftItem[] {
  const others = server?.checklist ?? []
  if (completed) {
    mergeDraft(items, others, { onlyOpen: true })
    return []
  }
  if (!device || (device.synced && server)) return mergeDraft(items, others)
  const left = mergeDraft(items, device.checklist)
  if (device.synced) for (const item of items) item._sent = true
  mergeDraft(items, others, { onlyOpen: true })
  return left
}
