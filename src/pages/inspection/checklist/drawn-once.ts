import type { Directive } from 'vue'
import { system } from '@/platform/device/system'

/** Elements whose contents the browser leaves out while they are out of sight. */
const waiting = new Set<HTMLElement>()
let isDrawing = false

function drawNext(): void {
  const [element] = waiting
  isDrawing = element !== undefined
  if (!element) return
  waiting.delete(element)
  system.whenIdle(() => {
    element.style.contentVisibility = 'visible'
    const done = () => {
      element.style.contentVisibility = ''
      drawNext()
    }
    requestAnimationFrame(() => requestAnimationFrame(done))
  })
}
function draw(element: HTMLElement): void {
  waiting.add(element)
  if (!isDrawing) drawNext()
}

/**
 * Has each drawn once while nobody waits, and again when the value changes. The browser remembers its height, and a long
 * list keeps its length while one scrolls.
 */
export const vDrawnOnce: Directive<HTMLElement, unknown> = {
  mounted: draw,
  updated: (element, { value, oldValue }) => {
    if (value !== oldValue) draw(element)
  },
  unmounted: (element) => void waiting.delete(element),
}
