import { beforeAll, describe, expect, it } from 'vitest'
import { ensureTexts } from '@/utils/i18n'
import { readChecklist } from '../checklist/reading'
import { mergeDrafts } from './merge'
import { extractChecklistFromDraftPayload, readServerDraft } from './reading'

beforeAll(() => ensureTexts())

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
  const answers = (...values: (string | undefined)[]) =>
    values.flatMap((value, index) =>
      value === undefined ? [] : { item_id: String(index + 1), result_value: value },
    )
  const server = (...values: (string | undefined)[]) => ({ checklist: answers(...values), savedAt: 'later' })
  const device = (synced: boolean, ...values: (string | undefined)[]) => ({
    synced,
    checklist: answers(...values),
  })

  it.each([
    [
      'what the phone has not sent wins, the server fills the rest',
      device(false, 'mine'),
      ['mine', 'theirs 2', ''],
    ],
    [
      'what was sent yields to what came later',
      device(true, 'mine', 'mine 2', 'mine 3'),
      ['theirs', 'theirs 2', ''],
    ],
    ['without one on the phone the server counts', null, ['theirs', 'theirs 2', '']],
  ])('%s', (_, own, expected) => {
    const items = checklist({}, {}, {})
    mergeDrafts(items, { device: own, server: server('theirs', 'theirs 2') })
    expect(items.map((item) => item.result_value)).toEqual(expected)
  })

  it('leaves the answers of a completed order, and fills only what has none from the server', () => {
    const items = checklist({ value: 'submitted' }, {})
    mergeDrafts(items, { completed: true, device: device(false, 'old', 'old'), server: server('x', 'kept') })
    expect(items.map((item) => item.result_value)).toEqual(['submitted', 'kept'])
  })

  it('keeps answers whose item the checklist has lost', () => {
    const left = mergeDrafts(checklist({}), { device: device(false, 'a', 'b') })
    expect(left).toEqual([{ item_id: '2', result_value: 'b' }])
  })

  it('takes an emptied answer and a chosen verdict, not a missing one', () => {
    const items = checklist({ value: 'old', verdict: 'normal' })
    const draft = { item_id: 1, result_value: '', verdict: null, _verdict_locked: true, title: 'other' }
    mergeDrafts(items, { device: { synced: false, checklist: [draft] } })
    expect(items[0]).toMatchObject({
      result_value: '',
      verdict: 'normal',
      _verdict_locked: true,
      title: '检查项',
    })
  })

  it('counts a signature on another phone as not signed yet', () => {
    const items = checklist({ type: 'signature' }, { type: 'signature' })
    const marker = { signature_url: '__signed__', value: '已签名', result_value: '已签名', completed: true }
    const signed = { item_id: 2, signature_remote_url: '/media/s.png' }
    mergeDrafts(items, { server: { savedAt: '', checklist: [{ item_id: 1, ...marker }, signed] } })
    expect(items[0]).toMatchObject({ signature_url: undefined, result_value: '' })
    expect(items[0]!.completed).toBeUndefined()
    expect(items[1]!.signature_url).toMatch(/^http.*\/media\/s\.png$/)
  })

  it('knows which photos still have to be sent', () => {
    const items = checklist({ type: 'photo' })
    const photos = [{ url: 'local://1/a.jpg', pending_upload: true }, '/media/b.jpg']
    mergeDrafts(items, { device: { synced: false, checklist: [{ item_id: 1, photos }] } })
    expect(items[0]).toMatchObject({ photo_urls: ['/media/b.jpg'], photo: '/media/b.jpg' })
    expect(items[0]!.photos[0]).toMatchObject({ local_url: 'local://1/a.jpg' })
  })
})
