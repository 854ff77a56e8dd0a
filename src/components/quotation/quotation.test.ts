/*
 * Checks with plain objects how amounts are written, which photos show an item before or after its
 * replacement, and which finding it comes from. Photo lists are mostly joined into one string, so
 * their order counts and '' stands for none. The samples are shared between cases, so changing one
 * shifts what others expect.
 */
import { expect, it } from 'vitest'
import { findingPhotos, orderOf, type ReportFinding } from './findings'
import { getAttachmentPhase, getItemPhotoList } from './photos'
import { yuan } from './quotation'

it.each([
  [12.5, '¥12.50'],
  [null, '¥0.00'],
  ['n/a', '¥n/a'],
])('writes the amount %j as %s', (value, text) => expect(yuan(value)).toBe(text))

/**
 * Recognised by its type alone: `typeWords` lists it under after, while `getAttachmentPhase` finds
 * no sign of either phase in it.
 */
const typed = { type: 'WORK_COMPLETION_PHOTO', url: '/done' }
const named = { file_name: 'worn-before.jpg', path: '/worn' }
const unclear = { name: 'before-and-after.jpg', url: '/both' }
it.each([
  [
    'the first field that has some',
    { before_photo_urls: [], before_images: ['/a', { fileUrl: '/b' }, {}] },
    'before',
    '/a,/b',
  ],
  ['a single address', { after_photo_url: '/a' }, 'after', '/a'],
  ['older names', { replacement_after_photos: [{ thumb_url: '/a' }] }, 'after', '/a'],
  ['files by their type', { files: [typed, named, unclear] }, 'after', '/done'],
  ['files by their name', { attachments: [typed, named, unclear] }, 'before', '/worn'],
  ['no files beside own photos', { after_images: ['/own'], files: [typed] }, 'after', '/own'],
  ['no bare addresses among files', { photos: ['/a-before.jpg'] }, 'before', ''],
] as const)('finds the photos of an item: %s', (_, item, phase, photos) => {
  expect(getItemPhotoList(item, phase).join()).toBe(photos)
})

it('reads photos of the work order behind those of the item', () => {
  // The item's own file comes first; `named` is dropped as it speaks of before.
  expect(getItemPhotoList({ files: [{ stage: 'after', url: '/1' }] }, 'after', [typed, named])).toEqual([
    '/1',
    '/done',
  ])
  expect([typed, named, unclear, { kind: 'old-part' }, '/after.jpg'].map(getAttachmentPhase)).toEqual([
    '',
    'before',
    '',
    'before',
    '',
  ])
})

const finding = (more: object): ReportFinding => ({ report: 'AR-1', item_title: 'Brake', ...more })
const findings = [
  finding({ work_order_id: 'WO-1', component_equipment_id: 'HOIST', photos: [{ url: '/hoist' }] }),
  finding({ work_order_id: 'WO-2', component_equipment_id: 'TRAVEL', photos: [] }),
  finding({ work_order_id: 'WO-3', component_equipment_name: 'Cabinet', photos: ['/cabinet'] }),
  { ...finding({ work_order_id: 'WO-4', photos: ['/other'] }), report: 'AR-2' },
]
// A fact that only one side names doesn't count against a finding. For the name " cabinet", WO-1
// agrees in 0 facts and WO-3 in 1, so WO-3 goes first. In the TRAVEL case the name rules out WO-3,
// which would otherwise stay with 0 and lend its photo.
it.each([
  ['its component', { component_equipment_id: 'HOIST' }, 'WO-1', '/hoist'],
  [
    'its component, though that has no photo',
    { component_equipment_id: 'TRAVEL', component_equipment_name: 'Travel' },
    'WO-2',
    '',
  ],
  ['its component by name', { component_equipment_name: ' cabinet' }, 'WO-3', '/cabinet'],
  ['its work order', { source_work_order_id: 'WO-3' }, 'WO-3', '/cabinet'],
  ['its check', { source_check_item: 'Rope' }, '', ''],
  ['no check', { source_check_item: ' ' }, '', ''],
  ['its report', { source_report_id: 'AR-2' }, 'WO-4', '/other'],
] as const)('takes work order and photos from the finding that agrees in %s', (_, more, order, photos) => {
  const item = { source_report_id: 'AR-1', source_check_item: 'brake', ...more }
  expect([orderOf(item, findings), findingPhotos(item, findings).join()]).toEqual([order, photos])
})
