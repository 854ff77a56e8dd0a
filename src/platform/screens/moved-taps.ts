import { controlOf } from './double-taps'

/**
 * What comes late may push other things aside: a new row on top, a strip below the header. Nobody reacts to that within
 * this time: the tap was meant for what stood there before, and must not open what has just moved under the finger.
 */
const within = 300

interface LayoutShift extends PerformanceEntry {
  /** Somebody has just tapped or typed: it was to be expected. */
  hadRecentInput: boolean
  sources: readonly { node: Node | null; previousRect: DOMRectReadOnly; currentRect: DOMRectReadOnly }[]
}

export function dropMovedTaps(): void {
  // Safari doesn't tell what has moved.
  if (!PerformanceObserver.supportedEntryTypes?.includes('layout-shift')) return
  let latest: readonly LayoutShift[] = []
  const note = (entries: PerformanceEntryList) => {
    latest = [...latest, ...(entries as LayoutShift[])].slice(-10)
  }
  const observer = new PerformanceObserver((list) => note(list.getEntries()))
  observer.observe({ type: 'layout-shift' })

  addEventListener(
    'click',
    (event) => {
      const { target, timeStamp, clientX: x, clientY: y } = event
      // Keys and scripts click without a place.
      if (!event.detail || !(target instanceof Element)) return
      note(observer.takeRecords())
      const moves = latest
        .filter(({ startTime, hadRecentInput }) => !hadRecentInput && timeStamp - startTime < within)
        .flatMap(({ sources }) => sources.find(({ node }) => node?.contains(target)) ?? [])
      if (!moves.length) return
      let { left, top, width, height } = controlOf(target)!.getBoundingClientRect()
      for (const { previousRect: before, currentRect: now } of moves) {
        left += before.left - now.left
        // What was out of sight has no place.
        top += before.height ? before.top - now.top : Infinity
      }
      if (x >= left && x <= left + width && y >= top && y <= top + height) return
      event.preventDefault()
      event.stopPropagation()
    },
    true,
  )
}
