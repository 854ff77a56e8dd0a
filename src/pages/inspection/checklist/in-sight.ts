import type { Off } from '@/types'

/** Keeps an element in view while somebody writes in it: a keyboard comes up, and a warning makes it longer. */
export function keepInSight(element: HTMLElement): Off {
  const sizes = new ResizeObserver(() => element.scrollIntoView({ block: 'nearest' }))
  sizes.observe(element)
  const area = element.closest('.scroll-area')
  if (area) sizes.observe(area)
  return () => sizes.disconnect()
}

/** Brings an element to the middle. What is drawn on the way there may push it off again: it is looked at once more. */
export function bringIntoView(element: HTMLElement): void {
  const show = () => element.scrollIntoView({ block: 'center' })
  show()
  requestAnimationFrame(() => {
    show()
    requestAnimationFrame(show)
  })
}
