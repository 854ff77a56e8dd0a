import { nextTick, readonly, ref } from 'vue'

const isUp = ref(false)
/** Somebody writes, and the keyboard takes its part of the screen. */
export const isKeyboardUp = readonly(isUp)

const isLow = ref(false)
/** Somebody writes on a phone on its side: the bars around its content give way to the field. */
export const isLittleLeft = readonly(isLow)

/** The body is what the keyboard leaves of the screen, and everything stands in it: screens, sheets, questions. */
export function makeRoomForKeyboard(): void {
  const { body, documentElement } = document
  const view = visualViewport!
  let [width, highest, last] = [0, 0, 0]

  function measure() {
    const height = documentElement.clientHeight
    // Most browsers make the window lower. Safari lays the keyboard over it, and moves what is left up and down. Who
    // zooms in sees less of the page, too, but all of the screen.
    const covered = Math.max(0, Math.round(height - view.height * view.scale))
    const above = Math.min(view.offsetTop, covered)
    body.style.inset = `${above}px 0 ${covered - above}px`
    body.style.setProperty('--safe-bottom', covered ? '0px' : '')

    const left = height - covered
    const writing = document.activeElement?.closest<HTMLElement>('input, textarea')
    highest = innerWidth === width ? Math.max(highest, left) : left
    // A second app beside this one takes its part, too.
    isUp.value = Boolean(writing) && left < 0.78 * highest
    isLow.value = Boolean(writing) && left < 240
    // Once the bars have made room.
    if (writing && left < last) void nextTick(() => keepInSight(writing))
    ;[width, last] = [innerWidth, left]
  }
  measure()
  addEventListener('resize', measure)
  view.addEventListener('resize', measure)
  view.addEventListener('scroll', measure)
  // The tap that ends the writing has to hit what was there.
  addEventListener('focusout', () => void setTimeout(measure, 300))
}

/** The field in which somebody writes, with its message. */
function keepInSight(writing: HTMLElement) {
  const field = writing.closest('.field')
  // An open list brings itself into view.
  if (field?.querySelector('[aria-expanded=true]')) return
  // What doesn't fit as a whole shows at least where the text goes.
  for (const part of [field, writing]) part?.scrollIntoView({ block: 'nearest' })
}
