/*
 * Checks useExam, and one failure of useFeedback, against a mocked apiRequest that answers by the
 * last part of the path. Before each test the stored drafts are cleared, the clock is faked and an
 * exam is started for course C in an effect scope, so a test begins with attempt A-1 open and
 * unanswered. Tests then swap entries of replies, move the fake clock and look at the requests,
 * the toast and the exam's state.
 */
import { effectScope, nextTick } from 'vue'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { noteServerTime } from '@/platform/network/server-clock'
import { hideToast, shownToast } from '@/platform/messages/toast'
import { apiRequest } from '@/utils/api'
import { setLocale } from '@/utils/i18n'
import { OfflineStorage } from '@/utils/offline-storage'
import { RequestError } from '@/utils/server/request-error'
import { useExam } from './exam'
import { useFeedback } from './feedback'

vi.mock('@/utils/api', () => ({ apiRequest: vi.fn() }))
beforeAll(() => setLocale('zh-CN'))

const started = {
  attempt_id: 'A-1',
  status: 'in_progress',
  questions: [{ question_id: 'Q-1', qtype: 'multiple', options: [] }, { question_id: 'Q-2' }],
}
const graded = { attempt_id: 'A-1', status: 'graded', is_passed: false, score: 1, total_score: 2 }

let replies: Record<string, () => unknown>
const submissions = () => vi.mocked(apiRequest).mock.calls.filter(([path]) => path.endsWith('/submit'))
const changed = vi.fn()
let exam: ReturnType<typeof useExam>
let end: () => void

beforeEach(async () => {
  // A draft left by the test before would be resumed by startAttemptForRecord, and no quiz or
  // start request would be made.
  await OfflineStorage.clearAll()
  // The phone says 08:00 and the server 07:55, so an exam that expires at 07:56 has 60 seconds
  // left, although by the phone's own clock it ended four minutes ago.
  vi.useFakeTimers({ now: Date.parse('2026-03-01T08:00:00Z') })
  // The phone is five minutes ahead.
  noteServerTime('Sun, 01 Mar 2026 07:55:00 GMT')
  replies = {
    quiz: () => ({ data: { quiz_id: 'QZ' } }),
    start: () => ({ data: { ...started, expire_at: '2026-03-01T07:56:00Z' } }),
    submit: () => ({ data: graded }),
  }
  vi.mocked(apiRequest).mockReset()
  // The entry is looked up when the request is made, so a test can replace it at any time before.
  // One that throws becomes a rejected promise, as the function is async.
  vi.mocked(apiRequest).mockImplementation(async (path) => replies[path.split('/').at(-1)!]!())
  changed.mockReset()
  hideToast()
  const scope = effectScope()
  // The scope takes the place of a component: stopping it disposes of the effects that were set up
  // inside.
  exam = scope.run(() => useExam(changed))!
  end = () => scope.stop()
  await exam.startAttemptForRecord({ course_id: 'C' })
})
afterEach(() => {
  end()
  vi.useRealTimers()
})

it("ends by the server's clock, and is submitted once with what was answered", async () => {
  for (const key of ['A', 'C']) exam.toggleAnswer('Q-1', key, true)
  // Of the 60 seconds about two are left here. The next step goes well past the end, which would
  // show a second submission if the timer still ran.
  await vi.advanceTimersByTimeAsync(58_000)
  expect(submissions()).toHaveLength(0)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(submissions().map(([, options]) => options?.data)).toEqual([
    {
      answers: [
        { question_id: 'Q-1', chosen_keys: ['A', 'C'] },
        { question_id: 'Q-2', chosen_keys: [] },
      ],
    },
  ])
  expect(changed).toHaveBeenCalledOnce()
  // A graded attempt takes no more answers, so this tap has to be without effect.
  exam.toggleAnswer('Q-2', 'A', false)
  expect(exam.isOptionSelected('Q-2', 'A')).toBe(false)
  // The graded reply has no questions; they are carried over from the attempt that was submitted.
  expect(exam.currentAttempt.value).toMatchObject({ is_passed: false, questions: started.questions })
})

it.each([
  ['no reply', {}],
  ["a gateway's reply", { status: 504 }],
])('keeps the answers when %s comes: it may have been graded', async (_, failure) => {
  exam.toggleAnswer('Q-2', 'B', false)
  replies.submit = () => {
    throw Object.assign(new Error('no answer'), failure)
  }
  // The second call comes while the first is still running, and must not send a request of its
  // own.
  await Promise.all([exam.submitAttempt(), exam.submitAttempt()])
  expect(submissions()).toHaveLength(1)
  expect(changed).toHaveBeenCalledOnce()
  expect(shownToast.value?.text).toContain('答案已保留')
  expect(exam.isOptionSelected('Q-2', 'B')).toBe(true)
  // The attempt and its answers are still there, so handing in again needs no new start.
  replies.submit = () => ({ data: graded })
  await exam.submitAttempt()
  expect(exam.isGraded.value).toBe(true)
})

it('begins no other attempt while one is being handed in: its empty answers took the place of those', async () => {
  exam.toggleAnswer('Q-2', 'B', false)
  let answer = (_: unknown) => {}
  const reply = new Promise((resolve) => (answer = resolve))
  replies.submit = () => reply
  // Not awaited: the reply is held back until answer is called, which keeps the submission running
  // during the next start.
  const handingIn = exam.submitAttempt()
  replies.start = () => ({ data: { ...started, attempt_id: 'A-2' } })
  await exam.startAttemptForRecord({ course_id: 'C' })
  expect(shownToast.value?.text).toBe('提交中...')
  expect(exam.isOptionSelected('Q-2', 'B')).toBe(true)
  answer({ data: graded })
  await handingIn
  expect(exam.currentAttempt.value).toMatchObject({ attempt_id: 'A-1', status: 'graded' })
})

it('leaves the result on the screen when another try cannot start', async () => {
  await exam.submitAttempt()
  replies.start = () => {
    throw Object.assign(new Error('HTTP 503'), { status: 503 })
  }
  // The start fails before begin is reached, and only begin replaces the attempt on the screen.
  await exam.restartAttempt()
  expect(exam.currentAttempt.value?.status).toBe('graded')
  expect(shownToast.value?.text).toBe('开始考试失败')
})

it('opens the exam that was chosen last, though an earlier one is still looked up', async () => {
  exam.closeExam()
  let answer = (_: unknown) => {}
  replies.quiz = () => new Promise((resolve) => (answer = resolve))
  const first = exam.startAttemptForRecord({ course_id: 'C' })
  // This record comes without a data wrapper, unlike the default reply; both forms are read.
  replies.quiz = () => ({ quiz_id: 'QZ-2' })
  await exam.startAttemptForRecord({ course_id: 'D' })
  expect(exam.currentAttempt.value).toBeDefined()
  answer({ is_active: false })
  await first
  expect(vi.mocked(apiRequest).mock.lastCall?.[1]?.data).toMatchObject({ quiz_id: 'QZ-2' })
  expect(shownToast.value).toBeNull()
})

it("doesn't take an exam that begins for over, however far the phone's clock is ahead", async () => {
  exam.closeExam()
  // 07:54 is a minute before the server's 07:55, so no seconds are left when the attempt arrives.
  // It then runs without a countdown instead of being handed in empty.
  replies.start = () => ({ data: { ...started, expire_at: '2026-03-01T07:54:00Z' } })
  await exam.startAttemptForRecord({ course_id: 'C' })
  await vi.advanceTimersByTimeAsync(5000)
  expect([exam.examCountdown.value, submissions()]).toEqual([null, []])
})

it('goes on with an exam that the phone has closed, and hands it in when its time has ended', async () => {
  const starts = () => vi.mocked(apiRequest).mock.calls.filter(([path]) => path.endsWith('/start')).length
  // Stops the old scope and opens the same course in a new one, as if the app had been closed
  // between.
  const openAgain = async () => {
    end()
    const scope = effectScope()
    exam = scope.run(() => useExam(changed))!
    end = () => scope.stop()
    await exam.startAttemptForRecord({ course_id: 'C' })
  }
  exam.toggleAnswer('Q-2', 'B', false)
  // Watchers run on the next tick; the tap has to reach them before the scope is stopped.
  await nextTick()
  await openAgain()
  // The one start is that of beforeEach: the exam came back from its draft.
  expect([exam.isOptionSelected('Q-2', 'B'), starts()]).toEqual([true, 1])
  // Moves the clock without firing timers, so the end is first noticed when the exam is opened
  // again.
  vi.setSystemTime(Date.now() + 60_000)
  await openAgain()
  // Opening doesn't wait for the submission that it sets off.
  await vi.waitUntil(() => exam.isGraded.value)
  expect(submissions()[0]![1]?.data).toMatchObject({ answers: [{}, { chosen_keys: ['B'] }] })
  expect(starts()).toBe(1)
})

it('is submitted with the answers that were given last, whichever tab comes first when its time ends', async () => {
  exam.toggleAnswer('Q-2', 'A', false)
  await vi.advanceTimersByTimeAsync(2000)
  const scope = effectScope()
  const idleTab = scope.run(() => useExam(changed))!
  // The second tab resumes the stored draft, so it holds answer A and the time of that tap.
  await idleTab.startAttemptForRecord({ course_id: 'C' })
  exam.toggleAnswer('Q-2', 'B', false)
  await vi.advanceTimersByTimeAsync(2000)
  // This tab still shows A, but the stored draft has a later tap and wins.
  await idleTab.submitAttempt()
  expect(submissions()[0]![1]?.data).toMatchObject({ answers: [{}, { chosen_keys: ['B'] }] })
  scope.stop()
})

it('is handed in with an answer that was given while the phone was still storing the one before', async () => {
  exam.toggleAnswer('Q-1', 'A', true)
  await nextTick()
  // The synchronous form fires the timers without waiting for promises, so storing answer A may
  // still be going on when B is tapped.
  vi.advanceTimersByTime(2000)
  exam.toggleAnswer('Q-2', 'B', false)
  vi.setSystemTime(Date.now() + 50)
  await exam.submitAttempt()
  expect(submissions()[0]![1]?.data).toMatchObject({
    answers: [{ chosen_keys: ['A'] }, { chosen_keys: ['B'] }],
  })
})

it('says that feedback may have arrived when only something in front of the server answered', async () => {
  const scope = effectScope()
  const feedback = scope.run(useFeedback)!
  feedback.openFeedback({ course_id: 'C' })
  // The key is the last part of the feedback path, which the default replies don't have.
  replies.feedbacks = () => {
    throw new RequestError('HTTP 504', 504)
  }
  await feedback.submitFeedback()
  expect(shownToast.value!.text).toContain('可能已经提交')
  scope.stop()
})
