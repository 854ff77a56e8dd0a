/** An exam: an attempt with its questions and answers, until the server has graded it. */
import { computed, ref, shallowRef } from 'vue'
import { useLatest } from '@/composables/reading/latest'
import { useBusy } from '@/composables/screen/busy'
import { useTimer } from '@/composables/screen/timers'
import { useDraft } from '@/composables/writing/drafts'
import { serverNow } from '@/platform/network/server-clock'
import { toast } from '@/platform/messages/toast'
import type { TrainingRecord } from '@/records/training'
import type { Off } from '@/types'
import { apiRequest } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { path } from '@/utils/server/address'
import { failureText, mayHaveArrived } from '@/utils/server/failure'
import { firstText, readRecord } from '@/utils/server/replies'
import { resolveTrainingLocale, t } from './texts'

/**
 * The kind of a question may come in qtype or in question_type. Of an option only the key is
 * certain; its text is looked for in several fields.
 */
export interface QuizQuestion {
  question_id: string
  qtype?: string
  question_type?: string
  options?: ({ key: string } & Record<string, unknown>)[]
}

/**
 * Without expire_at the attempt has no countdown. Only the status graded ends it here; any other
 * one leaves it open for answers.
 */
export interface QuizAttempt {
  attempt_id: string
  status?: string
  expire_at?: string | null
  questions?: QuizQuestion[]
  is_passed?: boolean
  score?: number
  total_score?: number
}

/**
 * An empty qtype counts as missing, too, and gives way to question_type.
 */
export const getAttemptQuestionType = ({ qtype, question_type }: QuizQuestion): string =>
  qtype || question_type || ''
export function getAttemptQuestionTypeLabel(question: QuizQuestion): string {
  // A kind that isn't listed, or none at all, is labelled as single choice.
  const key = { multiple: 'typeMultiple', boolean: 'typeBoolean' }[getAttemptQuestionType(question)]
  return t(`attempt.${key ?? 'typeSingle'}`)
}
export const getAttemptQuestionText = (question: QuizQuestion): string =>
  firstText(question, ['stem', 'question_text', 'title', 'name'])
export const getAttemptOptionText = (option: object): string =>
  firstText(option, ['text', 'label', 'content', 'value'])

/** Whole seconds until then, by the server's clock: a phone's own may be minutes off. */
export const secondsLeft = (expireAt: string, now = serverNow()): number =>
  Math.max(0, Math.floor((Date.parse(expireAt) - now) / 1000))

export function formattedExamCountdown(seconds: number | null): string {
  if (seconds === null) return ''
  // NaN, as from a date that can't be parsed, becomes 0. Minutes aren't turned into hours: 75
  // gives 1:15, and 3600 gives 60:00.
  const whole = Math.max(0, seconds || 0)
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}

/** What a tap on an option makes of the answer. */
export function withAnswer(chosen: readonly string[], key: string, multiple: boolean): string[] {
  // Tapping the chosen option again leaves it chosen: a single answer can be changed but not taken
  // back.
  if (!multiple) return [key]
  // With A and C chosen, a tap on A leaves C, and a tap on B gives A, C, B: the order is that of
  // the taps.
  return chosen.includes(key) ? chosen.filter((one) => one !== key) : [...chosen, key]
}

/** `changed` is called when the server may have graded an attempt. */
export function useExam(changed: () => unknown) {
  // Replaced as a whole, never changed inside. submitAttempt relies on this: a different object
  // means that another attempt, or none, is open.
  const currentAttempt = shallowRef<QuizAttempt>()
  const attemptAnswers = ref<Record<string, string[]>>({})
  // Null means that no countdown runs; 0 means that the time is over.
  const examCountdown = ref<number | null>(null)
  /** When an option was tapped last. */
  let answeredAt = 0
  /** The quiz and the language of the last start, for another try. */
  let lastQuizContext = { quiz_id: '', locale: '' }

  const isGraded = computed(() => currentAttempt.value?.status === 'graded')
  // An answer that was ticked and unticked leaves an empty list behind, which doesn't count.
  const isUnsaved = computed(
    () =>
      Boolean(currentAttempt.value) &&
      !isGraded.value &&
      Object.values(attemptAnswers.value).some((keys) => keys.length),
  )

  const timer = useTimer()
  let stop: Off | undefined
  function clearExamTimer(): void {
    stop?.()
    stop = undefined
  }
  // Computed anew from the end at each tick, not counted down, so ticks that come late or not at
  // all do no harm. At 0 the timer is stopped before submitting; otherwise each further tick would
  // submit again.
  function follow(expireAt: string): void {
    examCountdown.value = secondsLeft(expireAt)
    if (examCountdown.value !== 0) return
    clearExamTimer()
    void submitAttempt()
  }

  function begin(attempt: QuizAttempt, quiz: typeof lastQuizContext, answers: Record<string, string[]> = {}) {
    lastQuizContext = quiz
    // The timer of the attempt before would go on to submit this one at the wrong time.
    clearExamTimer()
    attemptAnswers.value = answers
    examCountdown.value = null
    currentAttempt.value = attempt
    const { expire_at } = attempt
    if (expire_at) {
      // The timer is set before the first call of follow, which may find the time over and must
      // then be able to stop it. The attempt and its answers are in place by then, as
      // submitAttempt reads them.
      stop = timer.every(1000, () => follow(expire_at))
      follow(expire_at)
    }
  }
  /** An exam that the phone has closed goes on. Its time may have ended meanwhile: then it is handed in. */
  const draft = useDraft({
    type: 'exam',
    read: () => ({
      attempt: currentAttempt.value!,
      quiz: lastQuizContext,
      answers: attemptAnswers.value,
      answeredAt,
    }),
    show(kept) {
      // Set before begin, which may submit at once: submitAttempt compares this time with that of
      // the stored draft.
      answeredAt = kept.answeredAt
      begin(kept.attempt, kept.quiz, kept.answers)
    },
    isStarted: () => isUnsaved.value,
  })

  /** Whoever has left meanwhile isn't led back, and who has chosen another exam gets that. */
  const latest = useLatest()
  // Another try makes a claim of its own by the default. startAttemptForRecord passes its claim
  // on, so that lookup and start count as one choice.
  async function start(quiz_id: string, locale: string, isWanted = latest.start()): Promise<void> {
    try {
      const data = { quiz_id, locale }
      const reply = await apiRequest('/api/v1/training/attempts/start', { method: 'POST', data })
      if (!isWanted()) return
      const attempt = readRecord<QuizAttempt>(reply)
      // One that begins isn't over, whatever a phone thinks whose clock is ahead of a server that hides its own.
      const isOver = attempt.expire_at && secondsLeft(attempt.expire_at) === 0
      // The request's data is also what restartAttempt needs later. Without the null, follow would
      // hand in an empty exam at once.
      begin(isOver ? { ...attempt, expire_at: null } : attempt, data)
    } catch (error) {
      if (isWanted()) toast(failureText(error, t('attempt.startFail')))
    }
  }

  /** The course whose exam is looked up. */
  const startingCourse = ref('')
  async function startAttemptForRecord({ course_id }: TrainingRecord): Promise<void> {
    // A second tap on the same course is ignored during the lookup; one on another course goes on
    // and outdates the first.
    if (!course_id || startingCourse.value === course_id) return
    startingCourse.value = course_id
    const isWanted = latest.start()
    try {
      // A resumed draft ends it here, so the server isn't asked for a second attempt.
      if (await draft.open(course_id)) return
      const reply = await apiRequest(path`/api/v1/training/courses/${course_id}/quiz`)
      if (!isWanted()) return
      const quiz = readRecord<{ quiz_id?: string; is_active?: boolean } | null>(reply)
      // Only an explicit false closes a quiz; without is_active it counts as open.
      if (quiz?.quiz_id && quiz.is_active !== false) {
        await start(quiz.quiz_id, resolveTrainingLocale(), isWanted)
      } else toast(t('attempt.noQuiz'))
    } catch (error) {
      if (!isWanted()) return
      const status = { 404: t('attempt.noQuiz') }
      toast(failureText(error, t('attempt.startFail'), { status }))
    } finally {
      // Another course may have taken the place meanwhile, and its mark must stay.
      if (startingCourse.value === course_id) startingCourse.value = ''
    }
  }

  const submitting = useBusy()
  const submitAttempt = () =>
    submitting.run(async () => {
      const attempt = currentAttempt.value
      if (!attempt || isGraded.value) return
      // Its time ends in each tab that has it open, and what was answered last counts.
      const kept = (await draft.stored())?.data
      // The draft has to be strictly newer and of the same attempt. With equal times the answers
      // on the screen are used.
      if (kept && kept.answeredAt > answeredAt && kept.attempt.attempt_id === attempt.attempt_id)
        attemptAnswers.value = kept.answers
      // Every question is listed, an unanswered one with an empty list.
      const answers = (attempt.questions ?? []).map(({ question_id }) => ({
        question_id,
        chosen_keys: attemptAnswers.value[question_id] ?? [],
      }))
      try {
        const reply = await apiRequest(path`/api/v1/training/attempts/${attempt.attempt_id}/submit`, {
          method: 'POST',
          data: { answers },
        })
        // Called before the check below, as the attempt was handed in even if the exam has been
        // closed since.
        changed()
        if (currentAttempt.value !== attempt) return
        clearExamTimer()
        examCountdown.value = null
        // The reply comes second, so its fields win, while the questions stay if it has none.
        currentAttempt.value = { questions: attempt.questions, ...readRecord<QuizAttempt>(reply) }
        if (isGraded.value) void draft.drop()
      } catch (error) {
        // The attempt, its answers and the draft are left alone on any failure, so it can be
        // submitted again.
        const isUnsure = mayHaveArrived(error)
        if (isUnsure) changed()
        const fallback = translate('common.loadFailed')
        toast(isUnsure ? t('attempt.unsure') : failureText(error, fallback), {
          duration: isUnsure ? 4000 : undefined,
        })
      }
    })

  const restarting = useBusy()

  return {
    currentAttempt,
    isGraded,
    isUnsaved,
    examCountdown,
    restarting: restarting.busy,
    startingCourse,
    submitting: submitting.busy,
    startAttemptForRecord: submitting.whenFree(startAttemptForRecord),
    submitAttempt,
    /** The result stays until the next attempt is there. */
    restartAttempt: () => restarting.run(() => start(lastQuizContext.quiz_id, lastQuizContext.locale)),
    closeExam(): void {
      // A lookup or start still on its way would otherwise open an exam after this one was closed.
      latest.drop()
      void draft.drop()
      clearExamTimer()
      currentAttempt.value = undefined
      attemptAnswers.value = {}
      examCountdown.value = null
    },
    isOptionSelected: (question: string, key: string) =>
      attemptAnswers.value[question]?.includes(key) ?? false,
    toggleAnswer(question: string, key: string, multiple: boolean): void {
      if (isGraded.value) return
      // The time isn't reactive, the answers are: set first, it is already right for whatever
      // reacts to the answer.
      answeredAt = Date.now()
      attemptAnswers.value[question] = withAnswer(attemptAnswers.value[question] ?? [], key, multiple)
    },
  }
}

export type Exam = ReturnType<typeof useExam>
