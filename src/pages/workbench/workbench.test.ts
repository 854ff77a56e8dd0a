/*
 * Feeds made-up records to three helpers of the workbench and compares what comes out. The
 * previews are checked for order, folding and length, the training counts at a fixed moment, and
 * the favorites for the PDF they pick. No server and no screen take part, so the cases share
 * nothing.
 */
import { expect, it } from 'vitest'
import { articleItem } from './favorites'
import { previewsOf } from './previews'
import { countTraining } from './training'

// The group leads by its latest order, 3 of 6 March. Order 1 follows by its change on the 5th,
// then 6 by its creation on the 4th. A blank group id makes no group, and order 5, without a date,
// falls outside the three.
it('shows the three that changed last, the orders of a group as one', () => {
  const child = (id: string, fields: object) => ({ work_order_id: id, hierarchy_group_id: 'HG', ...fields })
  const rows = previewsOf([
    { work_order_id: '1', created_at: '2026-03-01', updated_at: '2026-03-05' },
    child('2', { status: 'PENDING', created_at: '2026-03-02' }),
    child('3', { status: 'in_progress', created_at: '2026-03-06' }),
    child('4', { status: 'draft_completed' }),
    { work_order_id: '5', hierarchy_group_id: ' ' },
    { work_order_id: '6', created_at: '2026-03-04' },
  ])
  expect(rows.map((row) => (row.isGroup ? row.status_summary : row.work_order_id))).toEqual([
    { pending: 1, 'in-progress': 1, completed: 0, draft_completed: 0 },
    '1',
    '6',
  ])
})

it('counts a training once by its status and once by its date', () => {
  const now = Date.parse('2026-03-01T00:00:00Z')
  const records = [
    { status: 'assigned', expiry_date: '2026-02-28' },
    { status: 'failed', expiry_date: '2026-03-31' },
    { status: 'in_progress', expiry_date: '2026-04-01' },
    { status: 'expired', expiry_date: '2027-01-01' },
    { status: 'completed', expiry_date: '2020-01-01' },
    { status: 'other', expiry_date: 'never' },
  ]
  // The failed record counts as in progress, which makes 2, and with the assigned one 3 pending.
  // Two expiry dates lie before now. Of those ahead, 2026-03-31 is 30 days off and 2026-04-01 is
  // 31, yet one alone may count as expiring.
  expect(countTraining(records, now)).toEqual({
    assigned: 1,
    in_progress: 2,
    expiring: 1,
    expired: 2,
    pending: 3,
  })
})

it('finds the PDF of an article, wherever it is named', () => {
  const favorite = { favorite_id: 'F', target_type: 'knowledge', target_id: 'KN-1' }
  const pdfOf = (article: object) => articleItem(article, favorite).pdf_download_url
  expect(pdfOf({ pdf_url: '/a.pdf', url: '/b.pdf' })).toBe('/a.pdf')
  // The ending is recognised in capitals and before a query, and the article's own address goes
  // before its attachments.
  expect(pdfOf({ url: '/b.PDF?v=2', attachments: ['/c.pdf'] })).toBe('/b.PDF?v=2')
  // A file may show by its name that it is a PDF while its path holds the address.
  expect(pdfOf({ url: '/page', files: ['/photo.png', { file_name: 'PLAN.PDF', path: '/d' }] })).toBe('/d')
  expect(pdfOf({ attachments: ['/photo.png'] })).toBe('')
  expect(articleItem(null, favorite).source_title).toBe('KN-1')
})
