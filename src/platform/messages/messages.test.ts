/*
 * Checks waits, notices and toasts through the refs that they set. That state belongs to the
 * modules and outlives a test, so each test ends with nothing shown. Time moves only when a test
 * advances it. The loading tests first put a screen on `stack`, because a wait ends with the
 * screen on top.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { leaveLoading, loading, loadingText } from './loading'
import { closeNotice, showNotice, shownNotice } from './notice'
import { newScreen, stack, tell } from '../screens/pages'
import { shownToast, toast } from './toast'

beforeEach(() => void vi.useFakeTimers())

it('shows one toast, as long as the latest one asks for', () => {
  toast('first')
  vi.advanceTimersByTime(1500)
  // Asked for at 1500 ms, it stands until 4500. The first one's timer, due at 2000, must be
  // cleared, or it would take this one away.
  toast('second', { duration: 3000 })
  vi.advanceTimersByTime(2900)
  expect(shownToast.value?.text).toBe('second')
  vi.advanceTimersByTime(200)
  expect(shownToast.value).toBeNull()
})

// The text is 61 wide and stands 2000 + 120 × (61 − 14) = 7640 ms, which a duration of 3000 can't
// shorten. Three times the text would need 22,280 ms and meets the limit of 12,000.
it.each([undefined, 3000])('leaves a long message as long as it takes to read: %s', (duration) => {
  const reason = '库存不足：轴承 6308 只剩 2 件，请减少数量或者换一个仓库后再试'
  toast(reason, { duration })
  vi.advanceTimersByTime(7000)
  expect(shownToast.value).not.toBeNull()
  vi.advanceTimersByTime(1000)
  expect(shownToast.value).toBeNull()
  toast(reason.repeat(3), { duration })
  vi.advanceTimersByTime(11_900)
  expect(shownToast.value).not.toBeNull()
  vi.advanceTimersByTime(200)
  expect(shownToast.value).toBeNull()
})

// Untouched, the text (41 wide) would stand 5240 ms, so here it is the second click that ends it.
it.each([
  [undefined, 2000],
  [3000, 3000],
])('takes a long message away when its reader goes on, but not at once: %s', (duration, end) => {
  toast('No connection. Please check your network.', { duration })
  vi.advanceTimersByTime(end - 100)
  document.body.click()
  expect(shownToast.value).not.toBeNull()
  vi.advanceTimersByTime(200)
  document.body.click()
  expect(shownToast.value).toBeNull()
})

it('loads until every caller is done or its screen has closed', () => {
  const screen = newScreen('index')
  stack.value = [screen]
  const endFirst = loading('first')
  const endSecond = loading('second')
  expect(loadingText.value).toBe('second')
  endSecond()
  // A second call finds no entry of its own left, so it can't end the first wait.
  endSecond()
  expect(loadingText.value).toBe('first')
  loading('forgotten')
  endFirst()
  tell(screen, 'unload')
  expect(loadingText.value).toBeNull()
})

it('lets nobody wait for ever: after some seconds its user may go on', () => {
  const screen = newScreen('index')
  stack.value = [screen]
  const left = vi.fn()
  const end = loading('document', left)
  vi.advanceTimersByTime(7999)
  // Given `left`, the sheet is there from the start; only `leaveLoading` waits for the 8000 ms.
  expect(leaveLoading.value).toBeUndefined()
  vi.advanceTimersByTime(1)
  // As the back key does it.
  for (const close of screen.sheets) close()
  expect([loadingText.value, left.mock.calls.length]).toEqual([null, 1])
  end()
  expect([left.mock.calls.length, screen.sheets.size]).toEqual([1, 0])

  // Nothing may go on without what the phone itself still works on.
  const endWork = loading('photos', false)
  vi.advanceTimersByTime(60_000)
  // The sheet's `leave` returns at once when `left` is `false`, so the wait stays until `endWork`.
  for (const close of screen.sheets) close()
  expect([loadingText.value, leaveLoading.value]).toEqual(['photos', undefined])
  endWork()
  expect([loadingText.value, screen.sheets.size]).toEqual([null, 0])
})

it('closes a notice after a tap or its time', () => {
  const texts = { title: 'a', detail: '', tag: '', action: '', type: 'success' } as const
  const tapped = vi.fn(() => expect(shownNotice.value).toBeNull())
  expect(showNotice(texts, tapped)).toBe(true)
  shownNotice.value!.onTap()
  expect(tapped).toHaveBeenCalledOnce()
  showNotice(texts, tapped)
  vi.advanceTimersByTime(4200)
  expect(shownNotice.value).toBeNull()
  closeNotice()
})
