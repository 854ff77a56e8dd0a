/** What a tap or a key has opened may move the content: it takes its place within this time. */
const settling = 400
let touched = -settling

function firstInSight(within: Element, edge: number): Element {
  for (const part of within.children) {
    const { top, bottom, height } = part.getBoundingClientRect()
    if (height && bottom > edge) return top >= edge ? part : firstInSight(part, edge)
  }
  return within
}

/**
 * Other browsers keep what is read in its place when something comes above it by itself: a new notice, a late picture.
 * In Safari it would move away under the finger. `follow` is called after each scroll and each change of height.
 */
export function placeKeeper(area: HTMLElement, content: HTMLElement): { follow(): void } {
  if (CSS.supports('overflow-anchor', 'auto')) return { follow() {} }
  for (const type of ['click', 'input', 'keydown']) {
    // Once for all areas: the same listener isn't added twice.
    addEventListener(type, noteTouch, { capture: true, passive: true })
  }
  let first: Element | undefined
  let place = 0
  let scrolled = 0
  const placeOf = (part: Element) => part.getBoundingClientRect().top - area.getBoundingClientRect().top

  return {
    follow() {
      // A covered screen keeps its place by itself.
      if (!area.clientHeight) return
      const isByItself = area.scrollTop === scrolled && performance.now() - touched > settling
      const moved = first?.isConnected && isByItself ? placeOf(first) - place : 0
      // Without a need it would only stop a list that still glides.
      if (Math.abs(moved) >= 1) area.scrollTop += moved
      scrolled = area.scrollTop
      first = scrolled > 0 ? firstInSight(content, area.getBoundingClientRect().top) : undefined
      if (first) place = placeOf(first)
    },
  }
}

function noteTouch(): void {
  touched = performance.now()
}
