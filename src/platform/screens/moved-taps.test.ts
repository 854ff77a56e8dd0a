import { expect, it, vi } from 'vitest'
import { dropMovedTaps } from './moved-taps'

it('drops a tap on what has just moved under the finger, and no other', () => {
  let shifts: object[] = []
  vi.stubGlobal(
    'PerformanceObserver',
    class {
      static supportedEntryTypes = ['layout-shift']
      observe() {}
      takeRecords = () => shifts
    },
  )
  document.body.innerHTML = '<ul><li><button></button></li></ul>'
  const [list, button] = [document.querySelector('ul')!, document.querySelector('button')!]
  const rect = (top: number, height: number) => new DOMRect(0, top, 300, height)
  vi.spyOn(button, 'getBoundingClientRect').mockReturnValue(rect(100, 50))
  let isHeard = false
  button.addEventListener('click', () => (isHeard = true))
  dropMovedTaps()

  let now = 0
  /** The list comes to 80 px from above, and its button with it. Then somebody taps the middle of that. */
  const tapAfter = (ms: number, from: { top: number; height?: number }, hadRecentInput = false) => {
    now += 10_000
    const source = {
      node: list,
      previousRect: rect(from.top, from.height ?? 400),
      currentRect: rect(80, 400),
    }
    shifts = [{ startTime: now, hadRecentInput, sources: [source] }]
    const event = new MouseEvent('click', { bubbles: true, detail: 1, clientX: 50, clientY: 125 })
    vi.spyOn(event, 'timeStamp', 'get').mockReturnValue(now + ms)
    isHeard = false
    button.dispatchEvent(event)
    return isHeard
  }
  expect(tapAfter(100, { top: 20 })).toBe(false)
  expect(tapAfter(100, { top: 0, height: 0 })).toBe(false)
  // It was there already, it has been there for a while, or it came with a tap.
  expect(tapAfter(100, { top: 70 })).toBe(true)
  expect(tapAfter(400, { top: 20 })).toBe(true)
  expect(tapAfter(100, { top: 20 }, true)).toBe(true)
})
