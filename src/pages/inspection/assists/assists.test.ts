import { expect, it, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import { start } from '@/platform/device/recorder'
import { failure } from '@/platform/failures'
import { shownToast } from '@/platform/messages/toast'
import { apiRequest } from '@/utils/api'
import { readChecklistItem } from '../checklist/reading'
import { useMeterReading } from './meter'
import { fillIn, useSpeech } from './speech'

// Vitest hoists `vi.mock` calls above the imports, so the modules under test get these
// replacements although they are imported first.
vi.mock('@/platform/device/images', () => ({ pick: async () => ['local://1/meter.jpg'] }))
vi.mock('@/platform/device/recorder', () => ({
  start: vi.fn(async () => {}),
  stop: async () => 'local://1/note.wav',
}))
// Only `read` is replaced; the module's other exports stay real.
vi.mock('@/platform/device/files', async (original) => ({
  ...(await original<object>()),
  read: async () => 'AAAA',
}))
vi.mock('@/utils/api', () => ({ apiRequest: vi.fn(), submitOcrCorrection: vi.fn(async () => ({})) }))

/**
 * Builds a new object on each call, so two items with the same data can still be told apart by
 * identity.
 */
const numeric = () => readChecklistItem({ item_id: '1', type: 'numeric', max: 5 })

it('takes the number out of what was said, and adds words to a text that somebody has written', () => {
  const item = numeric()
  fillIn(item, '温度 -3.5 度')
  // Text without a digit must leave the '-3.5' from the line before in place.
  fillIn(item, '没有数字')
  expect(item.result_value).toBe('-3.5')
  const text = readChecklistItem({ item_id: '2', type: 'text', result_value: '正常' })
  // '正常' counts as an automatic text and is replaced; the next piece is appended, as by then the
  // text is somebody's own.
  fillIn(text, '有异响')
  fillIn(text, '，已处理')
  expect(text.result_value).toBe('有异响，已处理')
})

it('never fills in an item whose reading came after it was closed', async () => {
  const { state, openOCRForItem, choose, apply, close } = useMeterReading()
  let answer!: (reply: unknown) => void
  vi.mocked(apiRequest).mockReturnValueOnce(new Promise((resolve) => (answer = resolve as never)))
  openOCRForItem(numeric())
  const choosing = choose('camera')
  // `choose` awaits the picker and the file before it sends, so closing earlier would not test a
  // reply that is under way.
  await vi.waitFor(() => expect(apiRequest).toHaveBeenCalledOnce())
  close()
  const item = numeric()
  openOCRForItem(item)
  answer({ recognized_value: 0 })
  await choosing
  expect([state.text, state.status]).toEqual(['', 'idle'])

  // The same reading of 0 now arrives for the open item, which also shows that a measured 0 is
  // kept as '0' and not taken for an empty text.
  vi.mocked(apiRequest).mockResolvedValueOnce({ recognized_value: 0 })
  await choose('camera')
  apply()
  expect([item.result_value, state.item]).toEqual(['0', null])
})

it('shows what was said for an item that was closed meanwhile, and listens for the next one at once', async () => {
  vi.useFakeTimers()
  const { state, openVoiceForItem, press, release, close } = useSpeech()
  let answer!: (reply: unknown) => void
  vi.mocked(apiRequest).mockReturnValueOnce(new Promise((resolve) => (answer = resolve as never)))
  const [first, next] = [numeric(), numeric()]
  openVoiceForItem(first)
  press()
  // 200 ms is beyond the 150 ms that a press needs, so recording has started by the time of
  // `release`.
  await vi.advanceTimersByTimeAsync(200)
  release()
  close()
  openVoiceForItem(next)
  expect(state.status).toBe('idle')
  // Longer than anybody waits for it.
  await vi.advanceTimersByTimeAsync(31_000)
  answer({ text: '23.5' })
  // Advancing by 0 moves no clock but lets the waiting promise callbacks run.
  await vi.advanceTimersByTimeAsync(0)
  expect(openQuestion.value?.message).toBe('23.5')
  // Compared with a new item, so the test doesn't depend on which value an unanswered item starts
  // with.
  expect([first.result_value, next.result_value]).toEqual([numeric().result_value, numeric().result_value])
  vi.useRealTimers()
})

it('says that a refused microphone has to be allowed', async () => {
  vi.useFakeTimers()
  // Rejects only the first `start`; later calls fall back to the mock that succeeds.
  vi.mocked(start).mockRejectedValueOnce(failure('denied'))
  const { openVoiceForItem, press } = useSpeech()
  openVoiceForItem(numeric())
  press()
  await vi.advanceTimersByTimeAsync(200)
  expect(shownToast.value?.text).toBe(failure('denied').message)
  vi.useRealTimers()
})
