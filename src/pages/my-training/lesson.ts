/** What a lesson is, and what it takes to complete it. */
import { asText } from '@/utils/text/as-text'
import { escapeHtml } from '@/utils/text/escape-html'
import { t } from './texts'

export interface TrainingLesson {
  lesson_id: string
  course_id: string
  title?: string
  content_type?: string
  knowledge_id?: string
  /** Null for a film alone. */
  inline_content?: string | null
  media_url?: string
  min_dwell_seconds?: number
  min_scroll_pct?: number
  min_video_pct?: number
}

export interface StudyMetrics {
  dwell: number
  read: number
  watched: number
  completed: boolean
}

interface Threshold {
  /** Keys of the texts that name it, and what is missing of it. */
  name: string
  need: string
  value: number
  least: number
  unit: string
}

const isVideo = ({ content_type }: TrainingLesson) => content_type === 'video'

function thresholds(lesson: TrainingLesson, { dwell, read, watched }: StudyMetrics): Threshold[] {
  const least = (value: unknown) => Number(value) || 0
  const share = isVideo(lesson)
    ? { name: 'minVideo', need: 'videoNeed', value: watched, least: least(lesson.min_video_pct) }
    : { name: 'minScroll', need: 'scrollNeed', value: read, least: least(lesson.min_scroll_pct) }
  const time = { name: 'minDwell', need: 'dwellNeed', value: dwell, least: least(lesson.min_dwell_seconds) }
  return [
    { ...time, unit: 's' },
    { ...share, unit: '%' },
  ]
}

const isMissing = ({ value, least }: Threshold) => value < least

export const canMarkStudyLessonCompleted = (lesson: TrainingLesson, metrics: StudyMetrics): boolean =>
  metrics.completed || !thresholds(lesson, metrics).some(isMissing)

export const getStudyNeedMessages = (lesson: TrainingLesson, metrics: StudyMetrics): string[] =>
  thresholds(lesson, metrics)
    .filter(isMissing)
    .map(({ need, value, least, unit }) => `${t(`lesson.${need}`)} ${least - value}${unit}`)

/** The lines that tell how far it is, for what the lesson asks for at all. */
export function thresholdLines(lesson: TrainingLesson, metrics: StudyMetrics) {
  const lines = thresholds(lesson, metrics).filter(({ least }) => least > 0)
  // A video may ask for its text to be read, too; it doesn't decide.
  if (isVideo(lesson) && !lesson.min_video_pct && lesson.min_scroll_pct) {
    const least = lesson.min_scroll_pct
    lines.push({ name: 'minScroll', need: 'scrollNeed', value: metrics.read, least, unit: '%' })
  }
  return lines.map(({ name, value, least, unit }) => ({
    label: t(`lesson.${name}`),
    text: `${value}/${least}${unit}`,
    value,
    least,
  }))
}

/** A text with a tag in it is a web page; any other one keeps its lines. */
export function renderStudyContentHtml(source: unknown): string {
  const text = asText(source)
  return /<\/?[a-z][^]*>/i.test(text) ? text : escapeHtml(text).replaceAll('\n', '<br>')
}

export const articleFields = ['content', 'body', 'knowledge_content', 'summary', 'description']

/** How much of a scrolled text was seen, in percent. */
export function readPercent({ top, shown, height }: { top: number; shown: number; height: number }): number {
  if (!shown || !height) return 0
  if (height - shown - top <= 40) return 100
  return Math.min(100, Math.round(((top + shown) / height) * 100))
}
