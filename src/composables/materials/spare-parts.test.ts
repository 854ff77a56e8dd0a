/*
 * Checks how often the whole parts list is read ahead when the first reply is full, with the clock
 * set forward day by day.
 */
import { expect, it, vi } from 'vitest'
import * as api from '@/utils/api'
import { MobileAuth } from '@/utils/mobile-auth'
import { fetchPartsAhead } from './spare-parts'

vi.mock('@/utils/api', () => ({
  getSparePartCategoryOptions: async () => [],
  getSpareParts: vi.fn(),
  getStorageLocationOptions: async () => [],
}))

it('reads the many pages of a large company ahead, but not at the start of each shift', async () => {
  const parts = Array.from({ length: 2000 }, (_, index) => ({ spare_part_id: `P-${index}` }))
  vi.spyOn(MobileAuth, 'get').mockResolvedValue(parts)
  vi.mocked(api.getSpareParts).mockImplementation(async ({ page } = {}) => (page === 1 ? parts : []))
  const now = Date.now()
  const asked = []
  for (const day of [0, 1, 2, 3]) {
    vi.spyOn(Date, 'now').mockReturnValue(now + day * 86_400_000)
    vi.mocked(api.getSpareParts).mockClear()
    await fetchPartsAhead()
    asked.push(vi.mocked(api.getSpareParts).mock.calls.length)
  }
  // A full read takes two requests, page 1 and the empty page 2. The list is good for 6 half days,
  // so day 3 reads it again.
  expect(asked).toEqual([2, 0, 0, 2])
})
