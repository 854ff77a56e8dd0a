/*
 * Pins down how a draft is dug out of a reply and merged into a checklist. mergeDraft changes the
 * items it is given, so checks of answers look at those items afterwards. Where phone and server
 * both have answers, the phone's draft goes in first: that call leaves the entries and sent marks
 * by which the next one decides.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { ensureTexts } from '@/utils/i18n'
import { readChecklist } from '../checklist/reading'
import { mergeDraft } from './merge'
import { extractChecklistFromDraftPayload, readServerDraft } from './reading'

beforeAll(() => ensureTexts())

const list = [{ item_id: 1 }]

// Depth counts from the unwrapped value: the list under d is reached at depth 4, the last that is
// searched, while the one under e lies at 5 and gives null. The time is read inside the wrapper,
// so 'outside' beside data is passed over.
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
    expect(extractChecklistFromDraftPayload({ checklist_json: JSON.stringify({ items: list }) })).toEqual(
      list,
    )
    expect(extractChecklistFromDraftPayload({ data: { draft_data: { checklist: [] } } })).toEqual([])
    expect(extractChecklistFromDraftPayload('no json')).toBeNull()
  })
})

describe('merging', () => {
  const checklist = (...fields: object[]) =>
    readChecklist(fields.map((each, index) => ({ item_id: index + 1, type: 'text', ...each })))
  // An undefined value leaves its item out of the draft without shifting the ids:
  // answers(undefined, 'b') holds item 2 alone.
  const answers = (...values: (string | undefined)[]) =>
    values.flatMap((value, index) =>
      value === undefined ? [] : { item_id: String(index + 1), result_value: value },
    )
  /** As earlier releases and other systems write them: nobody knows who entered what. */
  const draft = (savedAt: string, ...values: (string | undefined)[]) => ({
    checklist: answers(...values),
    savedAt,
  })
  // A day older than the server's draft below, because answers without an entry are dated by
  // savedAt.
  const own = (synced: boolean, ...values: string[]) => ({ ...draft('2026-01-01', ...values), synced })

  it.each([
    [
      'what the phone has not sent wins, the server fills the rest',
      own(false, 'mine'),
      ['mine', 'theirs 2', ''],
    ],
    [
      'what was sent yields to what came later, and fills what that leaves open',
      own(true, 'mine', 'mine 2', 'mine 3'),
      ['theirs', 'theirs 2', 'mine 3'],
    ],
    ['without one on the phone the server counts', null, ['theirs', 'theirs 2', '']],
  ])('%s', (_, device, expected) => {
    const items = checklist({}, {}, {})
    if (device) mergeDraft(items, device)
    // Item 3 isn't in this draft and so has no entry here: 'mine 3' has nothing to yield to.
    mergeDraft(items, { ...draft('2026-01-02', 'theirs', 'theirs 2'), synced: true })
    expect(items.map((item) => item.result_value)).toEqual(expected)
  })

  it('keeps answers whose item the checklist has lost', () => {
    const { left } = mergeDraft(checklist({}), draft('', 'a', 'b'))
    expect(left).toEqual([{ item_id: '2', result_value: 'b' }])
  })

  it('takes an answer that was emptied, and nothing from an item that nobody has touched', () => {
    const items = checklist({ value: 'old', verdict: 'normal' }, { value: 'old' })
    const emptied = {
      item_id: 1,
      result_value: '',
      verdict: null,
      title: 'other',
      _entered: { by: 'a', at: 1 },
    }
    // The entry makes the empty answer count, and takeOver resets the answer fields before it
    // copies, so the old verdict goes too; title isn't one of them. Item 2 is empty without an
    // entry and changes nothing.
    mergeDraft(items, { savedAt: '', checklist: [emptied, { item_id: 2, result_value: '' }] })
    expect(items).toMatchObject([
      { result_value: '', verdict: undefined, title: '检查项' },
      { result_value: 'old' },
    ])
  })

  it('counts a signature on another phone as not signed yet', () => {
    const items = checklist({ type: 'signature' }, { type: 'signature' })
    const marker = { signature_url: '__signed__', value: '已签名', result_value: '已签名', completed: true }
    const signed = { item_id: 2, signature_remote_url: '/media/s.png' }
    mergeDraft(items, { savedAt: '', checklist: [{ item_id: 1, ...marker }, signed] })
    expect(items[0]).toMatchObject({ signature_url: undefined, result_value: '' })
    expect(items[0]!.completed).toBeUndefined()
    expect(items[1]!.signature_url).toMatch(/^http.*\/media\/s\.png$/)
  })

  it('knows which photos still have to be sent', () => {
    const items = checklist({ type: 'photo' })
    const photos = [{ url: 'local://1/a.jpg', pending_upload: true }, '/media/b.jpg']
    // The local photo stays in photos but out of photo_urls, and photo takes the uploaded one
    // although it comes second.
    mergeDraft(items, { savedAt: '', checklist: [{ item_id: 1, photos }] })
    expect(items[0]).toMatchObject({ photo_urls: ['/media/b.jpg'], photo: '/media/b.jpg' })
    expect(items[0]!.photos[0]).toMatchObject({ local_url: 'local://1/a.jpg' })
  })
})
