/*
 * Runs useStudy inside a mounted test screen, with the server and the document viewer replaced by
 * fakes, and checks which seconds count as study time. The clock moves only through sleep, while
 * cover and uncover play a screen that comes in front and goes again.
 */
import { defineComponent, h } from 'vue'
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { mountScreen, type TestScreen } from '@/platform/test-screen'
import { apiRequest } from '@/utils/api'
import { setLocale } from '@/utils/i18n'
import { openSource } from '@/components/sop-viewer/documents'
import { useStudy, type Study } from './study'

vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), apiRequest: vi.fn() }))
vi.mock('@/components/sop-viewer/documents', () => ({ openSource: vi.fn(), readDocument: vi.fn() }))
beforeAll(() => setLocale('zh-CN'))

/**
 * Without a content_type no article is loaded, and the media_url is what lets openLessonMedia get
 * as far as openSource.
 */
const lessons = ['L-1', 'L-2'].map((lesson_id) => ({ lesson_id, course_id: 'C', media_url: '/a.pdf' }))
let study: Study
let screen: TestScreen
/** Browsers stop the timers of a page that sleeps, but its clock goes on. */
let clock = 0
const sleep = (seconds: number) => (clock += seconds * 1000)

beforeEach(async () => {
  vi.spyOn(performance, 'now').mockImplementation(() => clock)
  vi.mocked(apiRequest).mockImplementation(async (path) => (path.endsWith('/lessons') ? lessons : []))
  const view = defineComponent(() => {
    study = useStudy(() => {})
    return () => h('div')
  })
  screen = mountScreen(view, 'my-training')
  study.openStudy({ course_id: 'C', course_name: 'Course' })
  // The lessons must have arrived here, since their watcher is what opens L-1.
  await flushPromises()
})
afterEach(() => screen.close())

it('counts the time that a lesson is open, and all of it while its own material is in front', async () => {
  expect(study.studyCurrent.value?.lesson_id).toBe('L-1')
  screen.cover()
  sleep(600)
  screen.uncover()
  expect(study.getStudyDwellDisplay.value).toBe(0)

  study.selectStudyLesson(lessons[1]!)
  expect(study.getStudyDwellDisplay.value).toBe(0)
  vi.mocked(openSource).mockImplementation(async () => {
    // A slow line.
    sleep(20)
    // The opening is still running, so this cover is taken as the lesson's own material.
    screen.cover()
  })
  await study.openLessonMedia()
  sleep(600)
  screen.uncover()
  // The 20 s before the cover count as one late tick, 1.5 s, and the 600 s behind the material
  // count in full: 601.5, shown as 601.
  expect(study.getStudyDwellDisplay.value).toBe(601)
  sleep(600)
  screen.cover()
  // Back in front, a gap of 600 s is again cut to 1.5 s, which makes 603.
  expect(study.metrics.value?.dwell).toBe(603)
})
