import { nextTick, shallowRef, type Ref } from 'vue'

/** A sheet follows the finger that pulls it down by its head, and closes when let go far enough or fast enough. */
export function useDragDown(canClose: () => boolean, close: () => void) {
  const offset: Ref<number> = shallowRef(0)
  let start: { y: number; time: number } | null = null

  function end(event: PointerEvent) {
    if (!start) return
    const speed = offset.value / Math.max(1, event.timeStamp - start.time)
    const isMeant = event.type === 'pointerup' && (offset.value > 120 || (offset.value > 24 && speed > 0.5))
    start = null
    offset.value = 0
    // A leaving sheet keeps the place that it was drawn at last, from which it slides on.
    if (isMeant) void nextTick(close)
  }

  return {
    offset,
    handlers: {
      pointerdown(event: PointerEvent) {
        if (!event.isPrimary || !canClose() || (event.target as Element).closest('button, a, input')) return
        start = { y: event.clientY, time: event.timeStamp }
        ;(event.currentTarget as Element).setPointerCapture(event.pointerId)
      },
      pointermove(event: PointerEvent) {
        if (start) offset.value = Math.max(0, event.clientY - start.y)
      },
      pointerup: end,
      pointercancel: end,
    },
  }
}
