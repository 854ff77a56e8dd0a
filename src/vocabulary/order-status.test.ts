/*
 * Pins down that one status word means different things on different screens. A table sends each
 * raw word through nine readers and compares their answers side by side, so merging two lists
 * shows up as a changed column. The other tests run the yes-or-no checks behind starting,
 * inspecting, rating and submitting an order, where blanks and capitals count differently from
 * check to check.
 */
import { describe, expect, it } from 'vitest'
import * as status from './order-status'

const draft = (word: string) => status.isDraftCompleted({ status: word, draft_completed: true })

describe('status words of a work order', () => {
  // Columns: card, lifecycle, drawer, detail, home, preview, calendar count, calendar, history.
  const readers = [
    status.cardStatus,
    status.lifecycleStatus,
    status.drawerStatus,
    status.detailStatus,
    status.homeStatus,
    status.previewStatus,
    status.calendarCount,
    status.calendarStatus,
    status.historyStatus,
  ]
  const run = 'in-progress'
  // After the raw word, each row needs nine answers in the order of `readers`. "Draft_Completed"
  // shows the role of `other`: no list holds it with an underscore, so the card's `hyphens` turns
  // it into the listed "draft-completed", while the drawer's `loose` leaves "draft_completed",
  // which is unlisted there.
  it.each([
    [undefined, '', '', 'pending', '', '', '', 'pending', '', ''],
    ['PENDING', ...Array.from<string>({ length: 9 }).fill('pending')],
    ['已完成', ...Array.from<string>({ length: 9 }).fill('completed')],
    [' In_Progress ', run, run, run, run, run, ' in_progress ', ' in_progress ', run, run],
    ['assigned', 'assigned', 'pending', 'pending', ...Array.from<string>({ length: 6 }).fill('assigned')],
    ['已接单', '已接单', run, run, '已接单', '已接单', '已接单', '已接单', '已接单', 'accepted'],
    [
      'processing',
      'processing',
      'processing',
      run,
      'processing',
      'processing',
      run,
      'processing',
      'processing',
      run,
    ],
    ['rated', 'rated', 'completed', 'rated', 'rated', 'rated', 'rated', 'rated', 'rated', 'rated'],
    [
      'closed',
      'closed',
      'closed',
      'closed',
      'completed',
      'closed',
      'completed',
      'closed',
      'closed',
      'closed',
    ],
    ['進行中', '進行中', '進行中', '進行中', '進行中', run, '進行中', '進行中', '進行中', '進行中'],
    [
      'Draft_Completed',
      'draft-completed',
      'draft_completed',
      'draft_completed',
      'draft-completed',
      'draft-completed',
      'draft_completed',
      'draft_completed',
      'draft-completed',
      'Draft_Completed',
    ],
  ])('%s', (raw, ...expected) => {
    expect(readers.map(({ read }) => read(raw))).toEqual(expected)
  })

  it('knows which orders an action concerns', () => {
    const tests = [
      status.canStartOrder,
      status.isWaitingChild,
      status.startsByOpening,
      status.isReadOnly,
      status.isChildDone,
      status.isRateable,
      status.isRateableInBatch,
    ]
    // One digit for each test, in the order of `tests`. "completed " gives 0000100 because only
    // `isChildDone` trims, and "COMPLETED" loses the fourth digit because `isReadOnly` compares
    // capitals too.
    const which = (word: string) => tests.map((test) => Number(test(word))).join('')
    expect({
      Pending: which('Pending'),
      to_do: which('to_do'),
      assigned: which('assigned'),
      completed: which('completed'),
      COMPLETED: which('COMPLETED'),
      'completed ': which('completed '),
      rated: which('rated'),
      已派单: which('已派单'),
    }).toEqual({
      Pending: '1110000',
      to_do: '1000000',
      assigned: '0010000',
      completed: '0001111',
      COMPLETED: '0000111',
      'completed ': '0000100',
      rated: '0001101',
      已派单: '0000100',
    })
  })

  it('calls an order draft-completed only while it can still be submitted', () => {
    expect(['in-progress', 'pending', 'odd'].map(draft)).toEqual([true, true, true])
    // `lifecycleStatus` rules out "已评价" and "canceled"; it does not list "Done", "closed" or
    // "complete", which the second list in `isDraftCompleted` stops.
    expect(['Done', 'closed', 'complete', '已评价', 'canceled'].map(draft)).toEqual(Array(5).fill(false))
    expect(status.isDraftCompleted({ status: 'in-progress' })).toBe(false)
  })
})
