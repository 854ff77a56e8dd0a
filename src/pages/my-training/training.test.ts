/*
 * Checks the plain functions behind the training pages: what a record offers by its status and
 * expiry date, how records fall into tabs, when a lesson may be completed, and how answers and the
 * time of an exam are handled. The record and countdown checks pass in a fixed moment, so their
 * results don't depend on the day they run.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { canExamRecord, canStudyRecord, isExpired, isExpiringSoon } from '@/records/training'
import { setLocale } from '@/utils/i18n'
import { formattedExamCountdown, secondsLeft, withAnswer } from './exam'
import {
  canMarkStudyLessonCompleted,
  getStudyNeedMessages,
  readPercent,
  renderStudyContentHtml,
  thresholdLines,
} from './lesson'
import { normalizeTrainingTab, trainingFilteredRecords } from './tabs'

// The expected messages below are the Chinese ones.
beforeAll(() => setLocale('zh-CN'))

const now = Date.parse('2026-03-01T00:00:00Z')
const inDays = (days: number) => new Date(now + days * 86_400_000).toISOString()

// The third column is the state, the fourth what is offered. Exactly 30 days ahead is still
// 'soon', and one millisecond more (2,592,000,001) is not. A date that can't be parsed counts like
// none, and a completed record is never 'soon' here, though its exam stays on offer.
it.each([
  ['assigned', inDays(-1), 'expired', ''],
  ['assigned', inDays(30), 'soon', 'study exam'],
  ['assigned', new Date(now + 2_592_000_001).toISOString(), '', 'study exam'],
  ['assigned', 'never', '', 'study exam'],
  ['failed', null, '', 'study exam'],
  ['completed', inDays(10), '', 'exam'],
  ['archived', inDays(-10), '', ''],
  ['expired', inDays(10), 'expired', ''],
])('a record that is %s until %s', (status, expiry_date, state, offers) => {
  const record = { status, expiry_date, course_has_quiz: true }
  expect(isExpired(record, now)).toBe(state === 'expired')
  expect(isExpiringSoon(record, now)).toBe(state === 'soon')
  const offered = [canStudyRecord(record, now) && 'study', canExamRecord(record, now) && 'exam']
  expect(offered.filter(Boolean).join(' ')).toBe(offers)
})

it('sorts records into tabs, which a route may name', () => {
  const records = ['assigned', 'failed', 'in_progress', 'expired', 'completed'].map((status) => ({ status }))
  const counts = (['all', 'assigned', 'in_progress', 'completed', 'archived'] as const).map(
    (tab) => trainingFilteredRecords(records, tab).length,
  )
  // The failed record counts as in progress, which makes two; the expired one is found under 'all'
  // alone.
  expect(counts).toEqual([5, 1, 2, 1, 0])
  expect(['pending', ' completed ', 'expired', '', undefined].map(normalizeTrainingTab)).toEqual([
    'assigned',
    'completed',
    'all',
    'all',
    'all',
  ])
})

describe('a lesson', () => {
  // Against the lesson below this lacks 60 - 55 = 5 seconds and 90 - 40 = 50 percent.
  const seen = { dwell: 55, read: 40, watched: 0, completed: false }
  const lesson = { lesson_id: 'L', course_id: 'C', min_dwell_seconds: 60, min_scroll_pct: 90 }

  it('tells what is missing until it may be completed', () => {
    expect(getStudyNeedMessages(lesson, seen)).toEqual(['还需停留 5s', '还需阅读 50%'])
    expect(canMarkStudyLessonCompleted(lesson, seen)).toBe(false)
    // Once completed, a lesson stays so, whatever the counts say.
    expect(canMarkStudyLessonCompleted(lesson, { ...seen, completed: true })).toBe(true)
    // A lesson that sets no minimum can be completed at once.
    expect(canMarkStudyLessonCompleted({ lesson_id: 'L', course_id: 'C' }, seen)).toBe(true)
    expect(thresholdLines(lesson, seen).map(({ text }) => text)).toEqual(['55/60s', '40/90%'])
  })
  it('of a video goes by what was watched', () => {
    const video = { ...lesson, content_type: 'video', min_dwell_seconds: 0 }
    // Having read 40 of 90 percent doesn't hold a video back, though that line is still shown.
    expect(canMarkStudyLessonCompleted(video, seen)).toBe(true)
    expect(thresholdLines(video, seen).map(({ text }) => text)).toEqual(['40/90%'])
  })
  it('is a web page when it has a tag, else a text with lines', () => {
    expect(renderStudyContentHtml('<p>a</p>\nb')).toBe('<p>a</p>\nb')
    expect(renderStudyContentHtml(null)).toBe('')
    // A lone "<" makes no tag, so the text is escaped and its line break becomes a br.
    expect(renderStudyContentHtml('a < b\n"c"')).toBe('a &lt; b<br>&quot;c&quot;')
  })
  it('counts as read by how far it was scrolled', () => {
    expect(readPercent({ top: 0, shown: 500, height: 2000 })).toBe(25)
    // 1465 + 500 is 35 short of 2000, yet so close to the end counts as all of it.
    expect(readPercent({ top: 1465, shown: 500, height: 2000 })).toBe(100)
    // A page without height must not divide by zero.
    expect(readPercent({ top: 0, shown: 0, height: 0 })).toBe(0)
  })
})

it('takes answers in the order of the taps, one of them unless several may be right', () => {
  // The second tap on A takes it out again, so C and then B are left.
  const multiple = ['A', 'C', 'A', 'B'].reduce<string[]>((chosen, key) => withAnswer(chosen, key, true), [])
  expect(multiple).toEqual(['C', 'B'])
  expect(withAnswer(['A'], 'B', false)).toEqual(['B'])
})

it('counts an exam down', () => {
  // Minutes don't roll over into hours: 3725 seconds are 62 minutes and 5 seconds.
  expect([null, 754, 3725, Number.NaN].map(formattedExamCountdown)).toEqual(['', '12:34', '62:05', '0:00'])
  // Part seconds are dropped, so 9.9 left shows as 9, and a time gone by gives 0, not a negative
  // number.
  expect(secondsLeft('2026-03-01T00:00:09.900Z', now)).toBe(9)
  expect(secondsLeft('2026-02-01T00:00:00Z', now)).toBe(0)
  expect(secondsLeft('soon', now)).toBeNaN()
})
