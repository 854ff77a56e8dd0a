/*
 * Holds the two readers of drafts against wrapped, stringified and empty input. readServerDraft
 * treats an empty list as no draft, whereas extractChecklistFromDraftPayload hands it back as it
 * is.
 */
import { describe, expect, it } from 'vitest'
import { extractChecklistFromDraftPayload, readServerDraft } from './reading'

const list = [{ item_id: 1 }]

describe('finding the checklist of a draft', () => {
  it.each([
    [{ draft: { draft_data: { checklist: list, savedAt: 'T' } } }, { checklist: list, savedAt: 'T' }],
    [
      { data: { results: { items: list } }, updated_at: 'outside' },
      { checklist: list, savedAt: '' },
    ],
    [JSON.stringify({ checklist: JSON.stringify(list), updated_at: 'U' }), { checklist: list, savedAt: 'U' }],
    [{ a: { b: { c: { d: list } } } }, { checklist: list, savedAt: '' }],
    [{ a: { b: { c: { d: { e: list } } } } }, null],
    [{ checklist: [] }, null],
    [{}, null],
    [null, null],
  ])('%j', (reply, expected) => {
    expect(readServerDraft(reply)).toEqual(expected)
  })

  it('in records of orders', () => {
    // The parsed checklist_json is a record and not a list, so the function calls itself on it and
    // finds the list under items.
    expect(extractChecklistFromDraftPayload({ checklist_json: JSON.stringify({ items: list }) })).toEqual(
      list,
    )
    expect(extractChecklistFromDraftPayload({ data: { draft_data: { checklist: [] } } })).toEqual([])
    expect(extractChecklistFromDraftPayload('no json')).toBeNull()
  })
})
