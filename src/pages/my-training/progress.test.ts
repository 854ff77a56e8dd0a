/*
 * Checks studyProgress against a mocked apiRequest. The first test runs many logs over a line that
 * loses requests and replies, and compares the server's total with the time studied; the second
 * lets a course begin anew while its progress is still being read.
 */
import { expect, it, vi } from 'vitest'
import { apiRequest } from '@/utils/api'
import { studyProgress } from './progress'

vi.mock('@/utils/api', () => ({ apiRequest: vi.fn() }))

const lesson = { lesson_id: 'L-1', course_id: 'C-1' }

/** Counts as the real one does. Each request meets the line as it is just then. */
function createServer(lineAtNext: () => 'fine' | 'no reply' | 'never arrives') {
  // It starts at 30 seconds, which the client has to learn before its own sums can be right.
  const total = { lesson_id: 'L-1', dwell_seconds: 30, scroll_pct: 0, video_pct: 0, completed: false }
  vi.mocked(apiRequest).mockImplementation(async (path, { method, data } = {}) => {
    const line = lineAtNext()
    // Thrown before anything is counted, whereas no reply fails after counting. The client sees
    // the same error in both cases.
    if (line === 'never arrives') throw new Error('no answer')
    const log = data as { dwell_seconds: number; scroll_pct: number }
    if (method === 'POST') {
      total.dwell_seconds += log.dwell_seconds
      total.scroll_pct = Math.max(total.scroll_pct, log.scroll_pct)
    }
    if (line === 'no reply') throw new Error('no answer')
    return String(path).includes('/progress') ? [{ ...total }] : { data: { ...total } }
  })
  return total
}

it('tells the server each second once, whatever gets lost on the way', async () => {
  let seed = 7
  // The fixed seed gives the same sequence in each run, so a failure can be repeated. The first
  // step makes 117649 of 7, a chance of about 0.00005, and so a first count of 1 ms.
  const chance = () => (seed = (seed * 16_807) % 2_147_483_647) / 2_147_483_647
  let isFine = false
  const server = createServer(() => {
    if (isFine) return 'fine'
    return (['fine', 'no reply', 'never arrives'] as const)[Math.floor(chance() * 3)]!
  })
  const progress = studyProgress()
  let studied = 0
  const count = (ms: number) => {
    progress.add(lesson, { ms, scroll: 40 })
    studied += ms
  }
  const study = async () => {
    count(Math.floor(chance() * 20_000))
    const first = progress.send(lesson)
    // The next one is wanted while that is on its way.
    count(500)
    // The second send waits for the first and takes along the 500 ms added meanwhile.
    await Promise.all([first, progress.send(lesson)])
  }
  for (let i = 0; i < 200; i++) {
    await study()
  }
  isFine = true
  await progress.sendRest()
  await progress.send(lesson)
  // Only whole seconds are told; a rest below 1000 ms stays with the client.
  expect(server.dwell_seconds).toBe(30 + Math.floor(studied / 1000))
  expect(server.scroll_pct).toBe(40)
  expect(progress.of(lesson)).toMatchObject({ dwell: server.dwell_seconds, read: 40 })
})

it('forgets what was studied of a course that has begun anew', async () => {
  const entry = (lesson_id: string) => ({ lesson_id, dwell_seconds: 60, scroll_pct: 90, completed: true })
  const progress = studyProgress()
  const read = async (course: string, entries: object[]) => {
    vi.mocked(apiRequest).mockResolvedValue(entries)
    await progress.readCourse(course)
  }
  const chosen = { lesson_id: 'L-3', course_id: 'C-2' }
  progress.add(chosen, { scroll: 90 })
  await read('C-2', [entry('L-2'), entry('L-3')])
  await read('C-3', [entry('L-4')])
  // The server already has the 90 percent, so the local value is set to 0. Otherwise it would
  // still show after the course has begun anew.
  progress.choose(chosen)
  // The lesson that opens first may be answered before its course.
  let answer = (_: unknown) => {}
  const late = new Promise((resolve) => (answer = resolve))
  const fresh = { lesson_id: 'L-3', dwell_seconds: 0, completed: false }
  // Only the log passes a method and is answered at once; the reading of the course waits for
  // answer.
  vi.mocked(apiRequest).mockImplementation((_, { method } = {}) => (method ? Promise.resolve(fresh) : late))
  const reading = progress.readCourse('C-2')
  await progress.send(chosen)
  // L-3 isn't in this list, yet it stays: the log has replaced its entry since the reading began.
  answer([{ ...entry('L-2'), dwell_seconds: 5, completed: false }])
  await reading
  const of = (lesson_id: string) => Object.values(progress.of({ lesson_id, course_id: '' }))
  // Each row is dwell, read, watched and completed. L-4 belongs to another course and keeps its 60
  // seconds.
  expect(['L-2', 'L-3', 'L-4'].map(of)).toEqual([
    [5, 90, 0, false],
    [0, 0, 0, false],
    [60, 90, 0, true],
  ])
})
