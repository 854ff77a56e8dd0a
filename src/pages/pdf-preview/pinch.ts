import { shallowRef } from 'vue'
import { clampZoom } from './page-size'

interface Point {
  x: number
  y: number
}

interface Options {
  /** What scrolls, and the pages in it. */
  area: () => HTMLElement
  sheet: () => HTMLElement
  zoom: () => number
  /** Called once, when the fingers lift; `at` is the point between them. */
  zoomTo: (zoom: number, at: Point) => void
}

const middleOf = ([one, other]: TouchList): Point => ({
  x: (one!.clientX + other!.clientX) / 2,
  y: (one!.clientY + other!.clientY) / 2,
})
const distanceOf = ([one, other]: TouchList) =>
  Math.hypot(one!.clientX - other!.clientX, one!.clientY - other!.clientY)

/** Two fingers zoom. Until they lift the pages are only stretched, and what lies between the fingers stays there. */
export function usePinch({ area, sheet, zoom, zoomTo }: Options) {
  const preview = shallowRef<{ transform: string; transformOrigin: string }>()
  let pinch: { distance: number; at: Point; top: number; left: number; origin: string } | null = null
  let aimed = { zoom: 1, at: { x: 0, y: 0 } }

  function start({ touches }: TouchEvent) {
    if (touches.length !== 2) return
    const at = middleOf(touches)
    const { left, top } = sheet().getBoundingClientRect()
    pinch = {
      distance: distanceOf(touches),
      at,
      top: area().scrollTop,
      left: area().scrollLeft,
      origin: `${at.x - left}px ${at.y - top}px`,
    }
    aimed = { zoom: zoom(), at }
  }

  function move(event: TouchEvent) {
    if (!pinch?.distance || event.touches.length !== 2) return
    // A scroll that one finger began can't be stopped any more; it is taken back below.
    if (event.cancelable) event.preventDefault()
    const at = middleOf(event.touches)
    aimed = { at, zoom: clampZoom((zoom() * distanceOf(event.touches)) / pinch.distance) }
    const x = at.x - pinch.at.x + area().scrollLeft - pinch.left
    const y = at.y - pinch.at.y + area().scrollTop - pinch.top
    preview.value = {
      transform: `translate(${x}px, ${y}px) scale(${aimed.zoom / zoom()})`,
      transformOrigin: pinch.origin,
    }
  }

  function end({ touches }: TouchEvent) {
    if (!pinch || touches.length > 1) return
    pinch = null
    zoomTo(aimed.zoom, aimed.at)
    preview.value = undefined
  }

  return { preview, handlers: { touchstart: start, touchmove: move, touchend: end, touchcancel: end } }
}
