/** Training: courses with lessons, what was studied of them, and exams. */
import { Hono } from 'hono'
import { now } from '../data/clock'
import {
  lessonsOf,
  quizzes,
  trainingOf,
  type Attempt,
  type Lesson,
  type Progress,
  type Question,
} from '../data/training'
import { find, isRecord, need, notFound, readBody, Refusal, textOf, type Ask, type Env } from '../http'

/**
 * The records and progress of the person asking. Handlers reach them only through here, so no user
 * id is taken from a request.
 */
const own = (ask: Ask) => trainingOf(ask.var.company).of(ask.var.person.user_id)
/**
 * Also serves as the check that the course is assigned: without a record for it, the lookup
 * refuses the request.
 */
const recordOf = (ask: Ask, course: string) => find(own(ask).records, 'course_id', course, '课程')
/**
 * Turns any input into a whole number from 0 to most: 42.9 becomes 42, -5 and unreadable text
 * become 0, and 130 with a limit of 100 becomes 100.
 */
const amount = (value: unknown, most = Infinity) =>
  Math.min(most, Math.max(0, Math.floor(Number(value) || 0)))

/**
 * The time spent has to suffice for every kind of lesson; then a video is judged by the share
 * watched and the rest by how far it was scrolled. A minimum that isn't set counts as 0.
 */
function isStudied(lesson: Lesson, { dwell_seconds, scroll_pct, video_pct }: Omit<Progress, 'completed'>) {
  if (dwell_seconds < (lesson.min_dwell_seconds ?? 0)) return false
  return lesson.content_type === 'video'
    ? video_pct >= (lesson.min_video_pct ?? 0)
    : scroll_pct >= (lesson.min_scroll_pct ?? 0)
}

/**
 * An option's position decides its key, so the first is A. Eight options is the limit, as a ninth
 * would have no key.
 */
const letters = 'ABCDEFGH'
/**
 * The order has to match the arrays of texts in the questions, which are read by this index.
 */
const languages = ['zh', 'en', 'ja']

/** An attempt as its user sees it: never with the answers. */
function shown({ attempt_id, course, locale, expire_at, result }: Attempt) {
  // en-US is cut to en and gives 1. An unknown language gives -1, which is raised to 0, the first
  // text.
  const language = Math.max(0, languages.indexOf(locale.slice(0, 2)))
  // Picks the fields by name, which is what keeps right out of the answer. The ids count from 1,
  // and grade builds them the same way.
  const question = ({ type, stem, options }: Question, index: number) => ({
    question_id: `Q-${index + 1}`,
    qtype: type,
    stem: stem[language],
    options: options.map((texts, at) => ({ key: letters[at], text: texts[language] })),
  })
  return {
    attempt_id,
    status: result ? 'graded' : 'in_progress',
    expire_at,
    questions: quizzes[course]!.questions.map(question),
    ...result,
  }
}

const percent = 100
const passMark = 60

function grade(course: string, answers: unknown) {
  // Answers that aren't a list count as none given, which leads to a score of 0 and not to an
  // error.
  const given = Array.isArray(answers) ? answers.filter(isRecord) : []
  const { questions } = quizzes[course]!
  const isRight = ({ right }: Question, index: number) => {
    // The order of choosing doesn't matter: C and A are sorted and joined to AC. This needs right
    // to hold its letters in sorted order too.
    const keys = given.find((one) => one.question_id === `Q-${index + 1}`)?.chosen_keys
    return Array.isArray(keys) && keys.toSorted().join('') === right
  }
  // Three right answers out of five give 60, which just passes. The score is rounded before it is
  // compared with the mark.
  const score = Math.round((questions.filter(isRight).length / questions.length) * percent)
  return { score, total_score: percent, is_passed: score >= passMark }
}

export const training = () =>
  new Hono<Env>()
    .use(async (ask, next) => {
      need(ask, 'training:record:my_view')
      await next()
    })
    .get('/records/my', (ask) => ask.json({ items: own(ask).records }))
    .get('/courses/:id/lessons', (ask) => ask.json({ items: lessonsOf(ask.req.param('id')) }))
    .get('/my/courses/:id/progress', (ask) => {
      const { progress } = own(ask)
      // Lessons never opened have no progress and are filtered out below; the others keep the
      // order of the course.
      const studied = lessonsOf(ask.req.param('id')).map(({ lesson_id }) => progress.get(lesson_id))
      return ask.json({ items: studied.filter(Boolean) })
    })
    .post('/view-logs', async (ask) => {
      const { course_id, lesson_id, dwell_seconds, scroll_pct, video_pct } = await readBody(ask)
      const course = textOf(course_id)
      const lessons = lessonsOf(course)
      // The lesson must belong to the named course, and the next line needs a record for that
      // course. Both come before progress is touched.
      const lesson = find(lessons, 'lesson_id', textOf(lesson_id), '课时')
      const record = recordOf(ask, course)
      const { progress } = own(ask)
      const before = progress.get(lesson.lesson_id)
      // Time adds up while percentages keep their highest value: 40 seconds at 30 percent,
      // followed by 25 seconds at 20 percent, become 65 seconds at 30 percent.
      const counted = {
        lesson_id: lesson.lesson_id,
        dwell_seconds: (before?.dwell_seconds ?? 0) + amount(dwell_seconds),
        scroll_pct: Math.max(before?.scroll_pct ?? 0, amount(scroll_pct, percent)),
        video_pct: Math.max(before?.video_pct ?? 0, amount(video_pct, percent)),
      }
      // Once completed, a lesson stays completed.
      const after = { ...counted, completed: Boolean(before?.completed) || isStudied(lesson, counted) }
      progress.set(lesson.lesson_id, after)
      if (record.status === 'assigned') record.status = 'in_progress'
      const isDone = lessons.every((one) => progress.get(one.lesson_id)?.completed)
      // With a quiz the course stays in progress here, because only a passed attempt completes it.
      if (isDone && !record.course_has_quiz) record.status = 'completed'
      return ask.json({ data: after })
    })
    .get('/courses/:id/quiz', (ask) => {
      const course = ask.req.param('id')
      // Checks own keys only, so an id such as toString isn't taken for a quiz through the
      // object's prototype.
      if (!Object.hasOwn(quizzes, course)) throw notFound('考试')
      const { is_active = true } = quizzes[course]!
      return ask.json({ data: { quiz_id: `QZ-${course}`, is_active } })
    })
    .post('/attempts/start', async (ask) => {
      const { quiz_id, locale } = await readBody(ask)
      // Undoes the prefix given out with the quiz: QZ-C1 becomes C1.
      const course = textOf(quiz_id).replace('QZ-', '')
      if (!Object.hasOwn(quizzes, course)) throw notFound('考试')
      // Called for its refusal alone, so that nobody starts an attempt at a course they have no
      // record for.
      recordOf(ask, course)
      const { limit } = quizzes[course]!
      const { attempts } = trainingOf(ask.var.company)
      // Attempts are only ever added here, so the count gives a fresh number. The limit is in
      // seconds; without one, expire_at is left out.
      const attempt: Attempt = {
        attempt_id: `AT-${attempts.length + 1}`,
        course,
        user: ask.var.person.user_id,
        locale: textOf(locale),
        ...(limit && { expire_at: new Date(Date.now() + limit * 1000).toISOString() }),
      }
      attempts.push(attempt)
      return ask.json({ data: shown(attempt) }, 201)
    })
    .post('/attempts/:id/submit', async (ask) => {
      // Narrowed to the user's own attempts first, so another person's attempt isn't found.
      const mine = trainingOf(ask.var.company).attempts.filter((one) => one.user === ask.var.person.user_id)
      const attempt = find(mine, 'attempt_id', ask.req.param('id'), '试卷')
      const { answers } = await readBody(ask)
      // Graded once: answers sent with a second submission are ignored.
      if (!attempt.result) {
        attempt.result = grade(attempt.course, answers)
        const record = recordOf(ask, attempt.course)
        const { score, is_passed } = attempt.result
        // Who has passed once stays qualified.
        if (is_passed || record.status !== 'completed') {
          Object.assign(record, { score, status: is_passed ? 'completed' : 'failed' })
        }
      }
      // Submitted again after a lost reply, it is told what came of it.
      return ask.json({ data: shown(attempt) })
    })
    .post('/feedbacks', async (ask) => {
      const { course_id, rating, suggestion, ...rest } = await readBody(ask)
      recordOf(ask, textOf(course_id))
      if (!(Number(rating) >= 1 && Number(rating) <= 5) || textOf(suggestion).length > 300) {
        throw new Refusal(422, 'training.feedback_invalid', '反馈内容不正确')
      }
      const { user_id } = ask.var.person
      // The body's extra fields come first, so they can't override the user or the time set here.
      const feedback = { ...rest, course_id, rating, suggestion, user_id, created_at: now() }
      trainingOf(ask.var.company).feedbacks.push(feedback)
      return ask.json(feedback, 201)
    })
