/*
 * Checks by which key an item joins a group, and which photos and which leader a group gets. The
 * same three items are grouped twice, without and with the sources read beside the quotation.
 */
import { expect, it } from 'vitest'
import { getItemGroupKey, groupItems } from './groups'

// From the strongest hint to the weakest. The position 3 counts only for an item without an id, as
// in the last row.
it.each([
  [{ _groupKey: 'a#1' }, 'a#1'],
  [{ source_report_id: 'AR-1', component_equipment_name: 'Hoist' }, 'source_AR-1_na_Hoist_na'],
  [{ source_check_item_i18n: { ja: 'ブレーキ' } }, 'source-check_ブレーキ'],
  [{ quotation_item_id: 'I-1', part_code: 'P-1' }, 'manual_I-1_P-1'],
  [{}, 'manual_3_na'],
])('puts %j into the group %s', (item, key) => expect(getItemGroupKey(item, 3)).toBe(key))

it('shows the photos of a group, wherever they are, each once', () => {
  const item = { source_report_id: 'AR-1', source_check_item: 'Brake', component_equipment_id: 'HOIST' }
  const items = [
    { id: '1', ...item },
    { id: '2', ...item, after_images: ['/new'] },
    { id: '3', ...item, before_images: ['/own'] },
  ]
  // Without sources item 1 has no photos, so item 2 leads.
  const early = groupItems(items)
  expect(early.map(({ leader, photos }) => [leader.id, photos.before, photos.after])).toEqual([
    ['2', ['/own'], ['/new']],
  ])
  // Items 1 and 2 have no earlier photos of their own and take '/found', while item 3 keeps
  // '/own'. Item 1 now has photos and leads.
  const [group] = groupItems(items, {
    findings: [{ report: 'AR-1', item_title: 'Brake', work_order_id: 'WO-1', photos: ['/found'] }],
    files: new Map([['WO-1', [{ type: 'close_photo', url: '/closed' }]]]),
    isWhole: true,
  })
  expect([group!.leader.id, group!.photos]).toEqual([
    '1',
    { before: ['/found', '/own'], after: ['/closed', '/new'] },
  ])
})
