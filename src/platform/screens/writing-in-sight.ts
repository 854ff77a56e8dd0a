/** When a keyboard takes its part of the window, the field in which somebody writes stays in sight, with its message. */
export function keepWritingInSight(): void {
  let height = innerHeight
  addEventListener('resize', () => {
    const isLower = innerHeight < height
    height = innerHeight
    const writing = document.activeElement
    if (!isLower || !writing?.matches('input, textarea')) return
    const field = writing.closest('.field')
    // An open list brings itself into view.
    if (field?.querySelector('[aria-expanded=true]')) return
    // What doesn't fit as a whole shows at least where the text goes.
    for (const part of [field, writing]) part?.scrollIntoView({ block: 'nearest' })
  })
}
