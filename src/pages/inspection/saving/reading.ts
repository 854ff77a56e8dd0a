/** Finds the checklist in a draft, which phones and servers have wrapped in many ways. */
import { firstOf, isRecord } from '@/utils/server/replies'
import { readJson } from '@/utils/read-json'

type Row = Record<string, unknown>

/** An item of a draft: as much of a `ChecklistItem` as its writer knew. */
export type DraftItem = Row

export interface ServerDraft {
  checklist: DraftItem[]
  /** As its writer told it; it tells one draft from another. */
  savedAt: string
}

const places = [
  'checklist',
  'checklist_json',
  'draft_data.checklist',
  'data.checklist',
  'data.draft_data.checklist',
  'draft.checklist',
  'items',
  'data.items',
  'draft_data.items',
  'data.draft_data.items',
]

/** The list at one of the known places; null when there is none. */
export function extractChecklistFromDraftPayload(value: unknown): DraftItem[] | null {
  const draft = readJson(value)
  if (Array.isArray(draft)) return draft
  if (!isRecord(draft)) return null
  for (const place of places) {
    const found = readJson(firstOf(draft, [place], 'present'))
    if (Array.isArray(found)) return found
    if (place === 'checklist_json' && found) return extractChecklistFromDraftPayload(found)
  }
  return null
}

const isItemList = (value: unknown): value is DraftItem[] =>
  Array.isArray(value) && isRecord(value[0]) && ('item_id' in value[0] || 'id' in value[0])

const deepest = 4

/** A list of items anywhere below the value, the last entries first. */
function searchItems(value: unknown, depth = 0): DraftItem[] | null {
  if (depth > deepest) return null
  if (isItemList(value)) return value
  if (!isRecord(value)) return null
  for (const each of Object.values(value).toReversed()) {
    const found = searchItems(each, depth + 1)
    if (found) return found
  }
  return null
}

function unwrap(value: unknown): unknown {
  return ['draft', 'draft_data', 'data'].reduce((inner, name) => {
    const next = isRecord(inner) ? inner[name] : undefined
    return isRecord(next) ? next : inner
  }, value)
}

function namedList(value: unknown): DraftItem[] | null {
  const named = readJson(firstOf(value, ['checklist', 'items', 'results', 'checklist_items'], 'present'))
  const list = isRecord(named) ? named.items : named
  return Array.isArray(list) && list.length ? (list as DraftItem[]) : null
}

/** The draft that the server keeps; null when it has none. */
export function readServerDraft(reply: unknown): ServerDraft | null {
  const value = unwrap(readJson(reply))
  const checklist = namedList(value) ?? searchItems(value)
  if (!checklist?.length) return null
  const savedAt = firstOf(value, ['savedAt', 'saved_at', 'updated_at', 'created_at'], 'filled')
  return { checklist: checklist.filter(isRecord), savedAt: String(savedAt ?? '') }
}
