/** A course while it is studied: its lessons, the one that is open, and what is counted of it. */
import { computed, nextTick, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { openSource, readDocument } from '@/components/sop-viewer/documents'
import { useLoad } from '@/composables/reading/load'
import { useBusy } from '@/composables/screen/busy'
import { useTimer } from '@/composables/screen/timers'
import { patience } from '@/platform/patience'
import { usePage } from '@/platform/screens/pages'
import { system } from '@/platform/device/system'
import { toast } from '@/platform/messages/toast'
import type { TrainingRecord } from '@/records/training'
import type { Off } from '@/types'
import { apiRequest, getKnowledge } from '@/utils/api'
import { path } from '@/utils/server/address'
import { statusOf } from '@/utils/server/failure'
import { getCurrentLocale, labelled } from '@/utils/i18n'
import { firstText, readList } from '@/utils/server/replies'
import { resolveFileUrl } from '@/utils/session/server-address'
import { within } from '@/utils/within'
import {
  articleFields,
  canMarkStudyLessonCompleted,
  getStudyNeedMessages,
  renderStudyContentHtml,
  type TrainingLesson,
} from './lesson'
import { studyProgress } from './progress'
import { t } from './texts'

const logEvery = 15_000
/** A tick that comes later than this was held back, by the browser or by a busy phone. */
const longestTick = 1500

interface StudyCourse {
  course_id: string
  name: string
}

/** `counted` is called when the server has heard of a lesson's last seconds: that may have changed the records. */
export function useStudy(counted: () => unknown) {
  const studyCourse = shallowRef<StudyCourse>()
  const courseId = () => studyCourse.value?.course_id ?? ''
  const progress = shallowRef(studyProgress())

  const lessons = useLoad(
    async () =>
      readList<TrainingLesson>(await apiRequest(path`/api/v1/training/courses/${courseId()}/lessons`)),
    { about: courseId, kept: () => `lessons ${courseId()}` },
  )
  const currentId = ref('')
  const studyCurrent = computed(() =>
    lessons.value.value?.find(({ lesson_id }) => lesson_id === currentId.value),
  )

  const articleId = () =>
    (studyCurrent.value?.content_type === 'knowledge' && studyCurrent.value.knowledge_id) || ''
  const article = useLoad(() => getKnowledge(articleId()), {
    about: articleId,
    kept: () => `article ${articleId()}`,
  })
  /** Undefined until it is known what the lesson says. */
  const studyContentHtml = computed(() => {
    if (studyCurrent.value?.content_type !== 'knowledge') {
      return renderStudyContentHtml(studyCurrent.value?.inline_content)
    }
    // An article that was deleted is none; one that couldn't be read may be there.
    if (!articleId() || statusOf(article.error.value) === 404) return ''
    return article.value.value && renderStudyContentHtml(firstText(article.value.value, articleFields))
  })

  // --- Time

  /** How long the lesson has been open since it was chosen. */
  const openFor = ref(0)
  const timer = useTimer()
  let stop: Off | undefined
  let lastTick = 0
  /** Its own material is open in front of it: the time goes on, though the browser may stop the ticks. */
  let isAtMaterial = false
  /** Another screen is in front, another app, or the phone is locked: its ticks may go on. */
  let isAway = false
  let materialOpenedAt = -Infinity

  function count(): void {
    const now = performance.now()
    const passed = now - lastTick
    lastTick = now
    const lesson = studyCurrent.value
    if (!stop || !lesson) return
    if (isAway && !isAtMaterial) return
    const ms = isAtMaterial ? passed : Math.min(passed, longestTick)
    const before = openFor.value
    openFor.value += ms
    progress.value.add(lesson, { ms })
    if (Math.floor(before / logEvery) < Math.floor(openFor.value / logEvery)) void progress.value.send(lesson)
  }
  function startTimer(): void {
    stop?.()
    lastTick = performance.now()
    openFor.value = 0
    stop = timer.every(1000, count)
  }
  function stopTimer(): void {
    count()
    stop?.()
    stop = undefined
  }
  const page = usePage()
  page.onShow(() => {
    count()
    isAway = isAtMaterial = false
  })
  page.onHide(() => {
    count()
    isAway = true
    isAtMaterial = performance.now() - materialOpenedAt < 5000
    void progress.value.keep()
    // The app may be closed next, or opened in another tab: that would tell the same seconds again.
    void progress.value.sendRest()
  })

  // --- Steps

  /** What was counted of the lesson before goes out by itself: nobody waits for it. */
  function selectStudyLesson(lesson: TrainingLesson): void {
    count()
    void progress.value.sendRest()
    currentId.value = lesson.lesson_id
    startTimer()
    if (articleId()) void article.load()
    progress.value.choose(lesson)
    void progress.value.send(lesson)
  }
  watch(lessons.value, (list) => {
    if (studyCourse.value && !studyCurrent.value && list?.[0]) selectStudyLesson(list[0])
  })

  function openStudy({ course_id, course_name }: TrainingRecord): void {
    if (!course_id) return
    progress.value = studyProgress()
    currentId.value = ''
    studyCourse.value = { course_id, name: course_name || course_id }
    progress.value.readCourse(course_id).catch(() => {
      // The first log of each lesson tells the same.
    })
    void lessons.load()
    const first = lessons.value.value?.[0]
    if (first) selectStudyLesson(first)
  }

  function closeStudy(): void {
    stopTimer()
    const last = studyCurrent.value
    studyCourse.value = undefined
    const sent = last ? progress.value.send(last) : Promise.resolve()
    currentId.value = ''
    void sent.finally(counted)
  }
  onScopeDispose(() => {
    if (!studyCourse.value) return
    stopTimer()
    if (studyCurrent.value) void progress.value.send(studyCurrent.value)
  })

  /** What was studied without a network. */
  const sendRest = async () => (await studyProgress().sendRest()) && counted()
  void sendRest()
  onScopeDispose(system.onNetwork((online) => online && void sendRest()))

  const metrics = computed(() => studyCurrent.value && progress.value.of(studyCurrent.value))
  const isReady = computed(
    () => metrics.value !== undefined && canMarkStudyLessonCompleted(studyCurrent.value!, metrics.value),
  )
  function tellMissing(): void {
    const comma = getCurrentLocale() === 'en' ? ', ' : '，'
    const missing = getStudyNeedMessages(studyCurrent.value!, metrics.value!).join(comma)
    toast(missing ? labelled(t('lesson.notYet'), missing) : t('lesson.notYet'))
  }

  const completing = useBusy()
  async function markLessonCompleted(): Promise<void> {
    const lesson = studyCurrent.value
    if (!lesson) return
    count()
    if (!isReady.value) return tellMissing()
    const result = await within(patience, progress.value.send(lesson)).catch(() => undefined)
    if (currentId.value !== lesson.lesson_id) return
    if (!result) return toast(t('lesson.notSent'))
    if (!result.completed) return tellMissing()
    toast(t('lesson.completedTip'), { icon: 'success' })
    const list = lessons.value.value!
    const next = list
      .slice(list.findIndex(({ lesson_id }) => lesson_id === currentId.value) + 1)
      .find((one) => !progress.value.known.get(one.lesson_id)?.completed)
    if (next) selectStudyLesson(next)
  }

  async function openLessonMedia(): Promise<void> {
    const { media_url = '', title, content_type } = studyCurrent.value!
    if (!media_url) return toast(t('lesson.noMediaUrl'))
    // A document comes when it is downloaded, which may take long.
    materialOpenedAt = Infinity
    try {
      await openSource(
        readDocument({ source_type: content_type === 'pdf' ? 'pdf' : '', title, url: media_url }),
      )
    } finally {
      materialOpenedAt = performance.now()
    }
  }

  return {
    studyCourse,
    lessons,
    studyCurrent,
    article,
    studyContentHtml,
    metrics,
    isReady,
    completing: completing.busy,
    getStudyDwellDisplay: computed(() => Math.floor(openFor.value / 1000)),
    getResolvedMediaUrl: computed(() => resolveFileUrl(studyCurrent.value?.media_url)),
    isCompleted: ({ lesson_id }: TrainingLesson) => progress.value.known.get(lesson_id)?.completed ?? false,
    openStudy,
    closeStudy,
    selectStudyLesson,
    markLessonCompleted: () => completing.run(markLessonCompleted),
    openLessonMedia,
    /** How much of the current lesson was read or watched, in percent. */
    async noteRead(percent: () => number) {
      await nextTick()
      if (studyCurrent.value) progress.value.add(studyCurrent.value, { scroll: percent() })
    },
    noteWatched({ currentTime, duration }: { currentTime: number; duration: number }) {
      if (!duration || !Number.isFinite(duration) || !studyCurrent.value) return
      const video = Math.min(100, Math.round((currentTime / duration) * 100))
      progress.value.add(studyCurrent.value, { video })
    },
  }
}

export type Study = ReturnType<typeof useStudy>
