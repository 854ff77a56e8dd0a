/** Gloves often tap twice. The second tap must not hit what the first one has just brought under the finger. */
const within = 350
const reach = 16
/** Switched by both taps it would be as before, and "next" would pass one over: these hear only the first. */
const forOneTap =
  '[role=checkbox], [role=switch], [role=radio], [aria-expanded], [aria-pressed], [data-one-tap]'

/** What a tap is meant for. */
export const controlOf = (target: EventTarget | null) =>
  target instanceof Element ? (target.closest('button, a, input, label, [role]') ?? target) : null

let tappedAt = -Infinity
/** Whether what happens now comes at once after a tap: whoever has tapped waits for it. */
export const isAwaited = () => performance.now() - tappedAt < 150

export function dropSecondTaps(): void {
  let last: { at: number; x: number; y: number; control: Element | null } | null = null
  addEventListener(
    'click',
    (event) => {
      // Keys and scripts click without a place.
      if (!event.detail) return
      tappedAt = performance.now()
      const { timeStamp: at, clientX: x, clientY: y } = event
      const control = controlOf(event.target)
      // A click on a label reaches its field at once: that is no second tap.
      const isSecond =
        last && at - last.at > 30 && at - last.at < within && Math.hypot(x - last.x, y - last.y) < reach
      if (isSecond && (control !== last?.control || control?.closest(forOneTap))) {
        event.preventDefault()
        event.stopPropagation()
      } else {
        last = { at, x, y, control }
      }
    },
    true,
  )
}
