import { describe, expect, it, test } from 'vitest'
import type { WorkOrder } from '@/types'
import { isImage, mergeFiles } from '@/records/files'
import { closedOrder } from './order'
import { entriesOf, safetyOf } from '@/components/safety-card/safety'

const order = (fields: object): WorkOrder => ({ work_order_id: 'WO-1', ...fields })

test('a file stands once, whatever its reply calls it', () => {
  const own = [{ file_id: 7, name: 'a.jpg', url: '/a.jpg' }, null, {}]
  const files = mergeFiles(own, {
    items: [{ id: '7', filename: 'later.jpg', path: '/b.jpg' }, { path: '/c.pdf' }],
  })
  expect(files.map(({ id, filename }) => [id, filename])).toEqual([
    ['7', 'a.jpg'],
    ['', '/c.pdf'],
  ])
  expect(files.map(isImage)).toEqual([true, false])
})

test.each([
  [{}, { status: 'completed', close_reason: 'duplicate', close_remark: 'twice' }],
  [{ data: { work_order: { status: 'rated', actual_hours: 0 } } }, { status: 'rated', actual_hours: 0 }],
  [
    { status: 'closed', closeRemark: '' },
    { status: 'closed', close_remark: '' },
  ],
])('a close answered by %o leaves %o', (reply, expected) => {
  const closed = closedOrder(order({ status: 'in-progress' }), reply, {
    reason: 'duplicate',
    remark: 'twice',
  })
  expect(closed).toMatchObject(expected)
  expect(closed.completed_at).toBeTruthy()
})

describe('safety demands', () => {
  const sent = order({
    risk_categories: '电气作业，hot-work; Work at Height',
    required_ppe: 'Helmet, gloves',
    required_ppe_i18n: { ja: 'ヘルメット' },
    safety_notes: '断电',
    safety_notes_i18n: { en: 'Cut the power' },
    affected_systems_i18n: { en: ['Line 2'] },
  })
  const said = (locale: 'zh-CN' | 'en' | 'ja') =>
    Object.fromEntries(safetyOf(sent, locale)!.sections.map(({ key, tags, text }) => [key, text ?? tags]))

  it('are read from lists and single texts, in the language or in any that has them', () => {
    expect(entriesOf(sent.risk_categories)).toEqual(['电气作业', 'hot-work', 'Work at Height'])
    expect(said('ja')).toMatchObject({
      requiredPpe: ['ヘルメット'],
      safetyNotes: '断电',
      affectedSystems: ['Line 2'],
    })
    expect(said('en')).toMatchObject({ requiredPpe: ['Helmet', 'gloves'], safetyNotes: 'Cut the power' })
    expect(said('zh-CN')).toMatchObject({ safetyNotes: '断电', affectedSystems: ['Line 2'] })
  })

  it('draw nothing where nothing was said', () => {
    expect(
      safetyOf(order({ required_ppe: [], safety_notes_i18n: {}, risk_categories: ' ' }), 'en'),
    ).toBeNull()
  })
})
