/*
 * Drives useAdjusting from start() to submit() with a stubbed server: apiRequest delivers the
 * shift as it stands there, and a spy on MobileAuth.put catches what is sent. One test has the
 * times changed by somebody else in between, the other loses the reply to a write that has
 * arrived.
 */
import { beforeAll, expect, it, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import { shownToast } from '@/platform/messages/toast'
import { apiRequest } from '@/utils/api'
import { setLocale } from '@/utils/i18n'
import { MobileAuth } from '@/utils/mobile-auth'
import { useAdjusting } from './adjusting'
import type { Shifts } from './shifts'

vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), apiRequest: vi.fn() }))
vi.mock('@/utils/permissions', () => ({ can: () => true, requirePermission: () => true }))

beforeAll(() => setLocale('en'))
const shifts = { renew: async () => {}, change: () => {} } as unknown as Shifts

it('asks before times that somebody else has given a shift meanwhile are replaced', async () => {
  const put = vi.spyOn(MobileAuth, 'put').mockResolvedValue(null)
  const times = (start: string, end: string) => ({
    start_datetime: `2026-03-05T${start}:00`,
    end_datetime: `2026-03-05T${end}:00`,
  })
  const shift = { schedule_id: 'S-1', schedule_date: '2026-03-05', ...times('08:02', '16:00') }
  const adjusting = useAdjusting(shifts)
  const save = async (now: object, answer?: boolean) => {
    // lastCall must come from this save alone, or a refused one would show the times of the save
    // before.
    put.mockClear()
    vi.mocked(apiRequest).mockResolvedValue([{ ...shift, ...now }])
    adjusting.start(shift)
    adjusting.open.value!.end = '17:00'
    const saving = adjusting.submit()
    // Not awaited yet: submit() goes on only once the question below is answered.
    if (answer !== undefined) {
      await vi.waitUntil(() => openQuestion.value)
      expect(openQuestion.value!.message).toContain('09:00 - 16:00')
      await openQuestion.value!.answer(answer)
    }
    await saving
    return put.mock.lastCall?.[1]
  }
  // 08:02 opens as 08:00, so the unchanged shift on the server raises no question.
  expect(await save({})).toEqual(times('08:00', '17:00'))
  const theirs = times('09:00', '16:00')
  expect(await save(theirs, false)).toBeUndefined()
  expect(await save(theirs, true)).toEqual(times('08:00', '17:00'))
})

it('knows times that have arrived without a reply, in whatever zone the server writes them', async () => {
  // The same instant written nine hours ahead: 08:00 in UTC becomes 17:00+09:00.
  const inZone = (time: string) =>
    new Date(Date.parse(time) + 9 * 3_600_000).toISOString().replace('Z', '+09:00')
  let shift = { schedule_id: 'S-1', schedule_date: '2026-03-05', start_datetime: '', end_datetime: '' }
  vi.mocked(apiRequest).mockImplementation(async () => [shift])
  vi.spyOn(MobileAuth, 'put').mockImplementation(async (_, times) => {
    const { start_datetime, end_datetime } = times as typeof shift
    // Stored before the error is thrown, so reading the shift again finds the new times.
    shift = { ...shift, start_datetime: inZone(start_datetime), end_datetime: inZone(end_datetime) }
    throw new Error('no answer')
  })
  const adjusting = useAdjusting(shifts)
  adjusting.start(shift)
  await adjusting.submit()
  expect(shownToast.value?.text).toBe('Shift time adjusted')
})
