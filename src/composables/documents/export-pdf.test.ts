/*
 * Checks which toast a failed PDF export ends in. The download is mocked to reject and `translate`
 * to return its key, so the expected words are the keys themselves.
 */
import { expect, it, vi } from 'vitest'
import { toast } from '@/platform/messages/toast'
import { downloadWithRetry } from '@/utils/api'
import { RequestError } from '@/utils/server/request-error'
import { usePdfExport } from './export-pdf'

vi.mock('@/platform/messages/toast', () => ({ toast: vi.fn() }))
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), downloadWithRetry: vi.fn() }))
vi.mock('@/utils/i18n', async (original) => ({
  ...(await original<object>()),
  translate: (key: string) => key,
}))

const texts = { 403: 'refused', 404: 'notReady', other: 'failed' }

// 503 has no entry in `texts` and undefined stands for a failure without a status, so both end in
// `other`.
it.each([
  [403, 'refused'],
  [404, 'notReady'],
  [503, 'failed'],
  [undefined, 'failed'],
])('tells a failed export (%s) in the words of its screen', async (status, told) => {
  vi.mocked(downloadWithRetry).mockRejectedValue(new RequestError(`Download failed: HTTP ${status}`, status))
  await usePdfExport(() => true).run({ path: '/report', title: 'Report', texts })
  expect(toast).toHaveBeenLastCalledWith(told)
})
