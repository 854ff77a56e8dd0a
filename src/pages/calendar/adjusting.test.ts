import { beforeAll, expect, it, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import { apiRequest } from '@/utils/api'
import { setLocale } from '@/utils/i18n'
import { MobileAuth } from '@/utils/mobile-auth'
import { useAdjusting } from './adjusting'
import type { Shifts } from './shifts'

vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), apiRequest: vi.fn() }))
vi.mock('@/utils/permissions', () => ({ can: () => true, requirePermission: () => true }))

beforeAll(() => setLocale('en'))

it('asks before times that somebody else has given a shift meanwhile are replaced', async () => {
  const put = vi.spyOn(MobileAuth, 'put').mockResolvedValue(null)
  const times = (start: string, end: string) => ({
    start_datetime: `2026-03-05T${start}:00`,
    end_datetime: `2026-03-05T${end}:00`,
  })
  const shift = { schedule_id: 'S-1', schedule_date: '2026-03-05', ...times('08:02', '16:00') }
  const adjusting = useAdjusting({ renew: async () => {}, change: () => {} } as unknown as Shifts)
  const save = async (now: object, answer?: boolean) => {
    put.mockClear()
    vi.mocked(apiRequest).mockResolvedValue([{ ...shift, ...now }])
    adjusting.start(shift)
    adjusting.open.value!.end = '17:00'
    const saving = adjusting.submit()
    if (answer !== undefined) {
      await vi.waitUntil(() => openQuestion.value)
      expect(openQuestion.value!.message).toContain('09:00 - 16:00')
      await openQuestion.value!.answer(answer)
    }
    await saving
    return put.mock.lastCall?.[1]
  }
  expect(await save({})).toEqual(times('08:00', '17:00'))
  const theirs = times('09:00', '16:00')
  expect(await save(theirs, false)).toBeUndefined()
  expect(await save(theirs, true)).toEqual(times('08:00', '17:00'))
})
