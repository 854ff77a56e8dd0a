/*
 * Checks what completing a count announces and that it is sent to the server only once. The first
 * test goes from line results to the preview and its sentences. The second leads one completion
 * through a changed count, a lost answer and a late confirmation; its steps build on each other,
 * so their order matters.
 */
import { expect, test, vi } from 'vitest'
import type { Count } from '@/components/count-screen/count'
import { completeCount, getOpenCounts } from '@/utils/api'
import { ensureTexts } from '@/utils/i18n'
import { RequestError } from '@/utils/server/request-error'
import { completeNotice, previewOf, useCompletion } from './completion'
import type { PartLine } from './line'

vi.mock('@/utils/api', () => ({ completeCount: vi.fn(), getOpenCounts: vi.fn() }))

const linesWith = (...results: (string | undefined)[]): PartLine[] =>
  results.map((result, index) => ({ id: String(index), spare_part_id: 'P', result }))

test('what completing does is told by the results alone', async () => {
  const preview = previewOf(
    linesWith(undefined, 'pending', '', 'surplus', 'surplus', 'matched', 'not_counted'),
  )
  // undefined, 'pending' and '' are the three pending ones; 'matched' and 'not_counted' add to the
  // total only.
  expect(preview).toEqual({ total: 7, pending: 3, surplus: 2, deficit: 0 })
  await ensureTexts()
  expect(completeNotice(preview)).toBe(
    '有 3 条明细未录入，完成后将标记为“默认一致（未盘）”。 系统将生成 2 条盘盈入库事务、0 条盘亏出库事务。',
  )
  expect(completeNotice({ ...preview, pending: 0, surplus: 0 })).toBe('当前已盘明细没有盘盈盘亏差异。')
})

test('a count is completed as it was announced, and once', async () => {
  const readAgain = vi.fn(async () => linesWith('matched'))
  const [fail, forget] = [vi.fn(), vi.fn()]
  const count = { taskId: 'T', kind: {}, t: String, readAgain, fail, forget } as unknown as Count<PartLine>
  const completion = useCompletion(count)
  await completion.open()

  // Somebody else has counted since.
  readAgain.mockResolvedValue(linesWith('deficit'))
  await completion.complete()
  // The lines read again hold one deficit where none was announced, so the preview is replaced and
  // nothing is sent.
  expect([completion.preview?.deficit, vi.mocked(completeCount).mock.calls.length]).toEqual([1, 0])

  // Neither the answer comes, nor can anybody look.
  vi.mocked(completeCount).mockRejectedValue(new RequestError('lost'))
  vi.mocked(getOpenCounts).mockRejectedValueOnce(new RequestError('lost'))
  await completion.complete()
  // The preview now agrees, so the request goes out, but its outcome stays unknown: the dialog
  // remains open.
  expect([completion.isOpen, fail.mock.calls.length]).toEqual([true, 1])

  vi.mocked(getOpenCounts).mockResolvedValue({ items: [] })
  await completion.complete()
  expect([completion.isOpen, forget.mock.calls]).toEqual([false, [['T']]])
  // The last try found T missing from the open counts and took it as completed, without a second
  // request.
  expect(completeCount).toHaveBeenCalledTimes(1)
})
