/**
 * What has been studied of each lesson. The server counts; what it hasn't heard of stays here, with its lesson, and on
 * the phone. Each second is told once: after a log without an answer, the server's own progress says whether it arrived.
 */
import { reactive } from 'vue'
import { share } from '@/composables/reading/known'
import { storeDraft } from '@/composables/writing/drafts'
import { apiRequest } from '@/utils/api'
import { writeLog } from '@/utils/log'
import { OfflineStorage } from '@/utils/offline-storage'
import { path } from '@/utils/server/address'
import { mayHaveArrived } from '@/utils/server/failure'
import { readList, readRecord } from '@/utils/server/replies'
import { currentOwner, isAtWork } from '@/utils/session/owner'
import type { TrainingLesson } from './lesson'
import { resolveTrainingLocale } from './texts'

export interface LessonProgress {
  lesson_id: string
  dwell_seconds: number
  scroll_pct: number
  video_pct: number
  completed: boolean
}

interface Counted {
  course_id: string
  /** How long it was open, of which the server doesn't know. */
  ms: number
  scroll: number
  video: number
  /** A log that nobody has answered, and the seconds that the server had counted before. */
  unsure?: { seconds: number; before: number }
}

const draftId = 'training_progress'
const number = (value: unknown) => Number(value) || 0

function createProgress() {
  const owner = currentOwner()
  const place = { id: draftId, owner }
  const known = reactive(new Map<string, LessonProgress>())
  const counted = reactive(new Map<string, Counted>())
  /** The course of each lesson. */
  const courses = new Map<string, string>()

  function countOf(id: string, course_id: string): Counted {
    courses.set(id, course_id)
    if (!counted.has(id)) counted.set(id, { course_id, ms: 0, scroll: 0, video: 0 })
    return counted.get(id)!
  }

  const hasNews = ([id, { ms, scroll, video }]: [string, Counted]) =>
    ms >= 1000 || scroll > (known.get(id)?.scroll_pct ?? 0) || video > (known.get(id)?.video_pct ?? 0)
  const news = () => [...counted].filter(hasNews)

  /** What the server hasn't counted outlives a closed app. */
  async function keep(): Promise<void> {
    await restored
    const lessons = news()
    await storeDraft('training', place, lessons.length ? { lessons } : null)
  }
  async function restore(): Promise<void> {
    const draft = await OfflineStorage.getDraft<{ lessons: [string, Counted][] }>(draftId, owner)
    for (const [id, old] of draft?.data.lessons ?? []) {
      const count = countOf(id, old.course_id)
      count.ms += old.ms
      count.scroll = Math.max(count.scroll, old.scroll)
      count.video = Math.max(count.video, old.video)
      count.unsure ??= old.unsure
    }
  }
  const restored = restore().catch((error: unknown) =>
    writeLog('warn', 'pages/my-training', '[Training] progress not read:', error),
  )

  function arrived(count: Counted): void {
    count.ms -= (count.unsure?.seconds ?? 0) * 1000
    count.unsure = undefined
  }

  /** Replies may overtake each other; what the server has counted only grows. */
  function apply(entry: Partial<LessonProgress>): LessonProgress | undefined {
    const { lesson_id } = entry
    if (!lesson_id) return undefined
    const before = known.get(lesson_id)
    const next = {
      lesson_id,
      dwell_seconds: Math.max(number(entry.dwell_seconds), before?.dwell_seconds ?? 0),
      scroll_pct: Math.max(number(entry.scroll_pct), before?.scroll_pct ?? 0),
      video_pct: Math.max(number(entry.video_pct), before?.video_pct ?? 0),
      completed: Boolean(entry.completed) || Boolean(before?.completed),
    }
    const count = counted.get(lesson_id)
    if (count?.unsure && next.dwell_seconds > count.unsure.before) arrived(count)
    known.set(lesson_id, next)
    return next
  }

  async function readCourse(courseId: string): Promise<void> {
    const before = new Map(known)
    const reply = await apiRequest(path`/api/v1/training/my/courses/${courseId}/progress`)
    // A course may have begun anew: the server then lists less, or nothing. What a log has brought meanwhile is newer.
    for (const [id, entry] of before) {
      if (courses.get(id) === courseId && known.get(id) === entry) known.delete(id)
    }
    for (const entry of readList<Partial<LessonProgress>>(reply)) {
      if (apply(entry)) courses.set(entry.lesson_id!, courseId)
    }
  }

  async function post(id: string, count: Counted): Promise<LessonProgress | undefined> {
    const before = known.get(id)
    // Without the server's own count nobody could tell later whether these seconds have arrived: the first log asks.
    const seconds = before ? Math.floor(count.ms / 1000) : 0
    count.unsure = { seconds, before: before?.dwell_seconds ?? 0 }
    await keep()
    const data = {
      course_id: count.course_id,
      lesson_id: id,
      locale: resolveTrainingLocale(),
      dwell_seconds: seconds,
      scroll_pct: count.scroll,
      video_pct: count.video,
    }
    try {
      const reply = await apiRequest('/api/v1/training/view-logs', { method: 'POST', data })
      const entry = readRecord<Partial<LessonProgress> | null>(reply)
      if (!entry?.lesson_id) return undefined
      arrived(count)
      // It holds whole, unless it was overtaken: less than before means that the course has begun anew.
      if (known.get(id) === before) known.delete(id)
      const next = apply(entry)
      return !before && count.ms >= 1000 ? await post(id, count) : next
    } catch (error) {
      if (!mayHaveArrived(error)) count.unsure = undefined
      throw error
    }
  }

  async function log(id: string): Promise<LessonProgress | undefined> {
    await restored
    const count = counted.get(id)
    if (!count || !isAtWork(owner)) return undefined
    try {
      if (count.unsure) {
        await readCourse(count.course_id)
        count.unsure = undefined
      }
      return await post(id, count)
    } catch (error) {
      writeLog('warn', 'pages/my-training', '[Training] view log not sent:', error)
      return undefined
    } finally {
      void keep()
    }
  }

  const running = new Map<string, Promise<LessonProgress | undefined>>()
  const waiting = new Map<string, Promise<LessonProgress | undefined>>()
  function start(id: string) {
    const flight = log(id).finally(() => running.delete(id))
    running.set(id, flight)
    return flight
  }

  /** One log of a lesson at a time: the next one takes all that was counted meanwhile. */
  function send(id: string): Promise<LessonProgress | undefined> {
    const current = running.get(id)
    if (!current) return start(id)
    if (!waiting.has(id)) {
      const next = current.then(() => {
        waiting.delete(id)
        return start(id)
      })
      waiting.set(id, next)
    }
    return waiting.get(id)!
  }

  return {
    /** As the server has it. */
    known,
    /** The lesson's merged values: what the server has counted, and what it hasn't heard yet. */
    of({ lesson_id }: TrainingLesson): { dwell: number; read: number; watched: number; completed: boolean } {
      const server = known.get(lesson_id)
      const count = counted.get(lesson_id)
      return {
        dwell: (server?.dwell_seconds ?? 0) + Math.floor((count?.ms ?? 0) / 1000),
        read: Math.max(server?.scroll_pct ?? 0, count?.scroll ?? 0),
        watched: Math.max(server?.video_pct ?? 0, count?.video ?? 0),
        completed: server?.completed ?? false,
      }
    },
    /** What the server has of it counts there: a course that begins anew has to be read anew. */
    choose({ lesson_id, course_id }: TrainingLesson) {
      const count = countOf(lesson_id, course_id)
      const { scroll_pct = 0, video_pct = 0 } = known.get(lesson_id) ?? {}
      if (count.scroll <= scroll_pct) count.scroll = 0
      if (count.video <= video_pct) count.video = 0
    },
    add({ lesson_id, course_id }: TrainingLesson, studied: { ms?: number; scroll?: number; video?: number }) {
      const count = countOf(lesson_id, course_id)
      count.ms += studied.ms ?? 0
      count.scroll = Math.max(count.scroll, studied.scroll ?? 0)
      count.video = Math.max(count.video, studied.video ?? 0)
    },
    readCourse,
    send: ({ lesson_id }: TrainingLesson) => send(lesson_id),
    /** All that the server hasn't heard of. Answers whether it has heard of some now. */
    async sendRest(): Promise<boolean> {
      await restored
      const logs = await Promise.all(news().map(([id]) => send(id)))
      return logs.some(Boolean)
    },
    keep,
  }
}

/** One for each user and tenant: it outlives the screen. */
export const studyProgress = () => share('study progress', createProgress)
