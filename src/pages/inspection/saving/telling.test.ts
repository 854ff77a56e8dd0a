/*
 * Lets fake time run past the three seconds after which tellSaved speaks up, and on to a failure
 * after sixty.
 */
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { hideToast, shownToast } from '@/platform/messages/toast'
import { RequestError } from '@/utils/api'
import { ensureTexts, translate as t } from '@/utils/i18n'
import { tellSaved } from './telling'

beforeAll(() => ensureTexts())
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  ['no answer', new RequestError('timeout'), undefined],
  ['a refusal', new RequestError('no right', 403), 'no right'],
])('tells a save while the server is silent, and then only what is news: %s', async (_, error, news) => {
  const sending = new Promise<never>((_resolve, reject) => setTimeout(() => reject(error), 60_000))
  const told = tellSaved(sending, false)
  await vi.advanceTimersByTimeAsync(3000)
  expect(shownToast.value?.text).toBe(t('inspection.draftSavedLocal'))
  // With the first message still showing, the last check couldn't tell silence from a repeat.
  hideToast()
  // Together with the 3000 ms above this reaches the rejection at 60000 ms.
  await vi.advanceTimersByTimeAsync(57_000)
  await told
  if (news) expect(shownToast.value?.text).toContain(news)
  else expect(shownToast.value).toBeNull()
})
