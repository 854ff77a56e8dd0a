import { computed, nextTick, onScopeDispose, shallowRef, watch, type ComputedRef, type Ref } from 'vue'
import { useBackCloses } from './layer'

interface DropdownProps {
  /** Taps elsewhere leave it open. */
  stay?: boolean
  closeOnScroll?: boolean
}

interface Dropdown {
  isOpen: ComputedRef<boolean>
  toggle(): void
  close(): void
}

/** The list or calendar that is open: one at a time in the whole app. */
const opened = shallowRef<symbol>()

export function closeDropdown(): void {
  opened.value = undefined
}

/** Room between what floats and the edges of what is visible. */
const margin = 6

function scrollerOf(element: HTMLElement): HTMLElement | null {
  for (let around = element.parentElement; around; around = around.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(around).overflowY)) return around
  }
  return null
}

/** Who types into the field itself goes on seeing it: how far it reaches above what floats below it. */
function typedAbove(panel: HTMLElement, root: HTMLElement | null): number {
  const typed = document.activeElement
  if (!typed?.matches('input') || !root?.contains(typed) || panel.contains(typed)) return 0
  return Math.max(0, panel.getBoundingClientRect().top - typed.getBoundingClientRect().top)
}

/** Brings the panel into what the bars around it leave visible, and keeps it from being taller. */
function reveal(panel: HTMLElement, root: HTMLElement | null): void {
  const scroller = scrollerOf(panel)
  const frame = (scroller ?? document.body).getBoundingClientRect()
  const top = frame.top + margin
  const bottom = frame.bottom - margin
  const above = typedAbove(panel, root)
  panel.style.setProperty('--room', `${bottom - top - above}px`)
  const box = panel.getBoundingClientRect()
  const start = box.top - above
  if (start < top) scroller?.scrollBy(0, start - top)
  else if (box.bottom > bottom) scroller?.scrollBy(0, Math.min(box.bottom - bottom, start - top))
}

/** The chosen entry is the second one in sight: what comes before and after it shows, too. */
function showChosen(panel: HTMLElement): void {
  const entry = panel.querySelector<HTMLElement>('[aria-selected=true]')
  const list = entry && scrollerOf(entry)
  if (!list || !panel.contains(list)) return
  const below = entry.getBoundingClientRect().top - list.getBoundingClientRect().top
  list.scrollTop += below - entry.offsetHeight
}

/** What floats below or above a field: opened by it, closed by a tap elsewhere. */
export function useDropdown(
  root: Readonly<Ref<HTMLElement | null>>,
  panel: Readonly<Ref<HTMLElement | null>>,
  props: DropdownProps = {},
): Dropdown {
  const own = Symbol()
  const isOpen = computed(() => opened.value === own)

  function close() {
    if (isOpen.value) closeDropdown()
  }
  useBackCloses(() => isOpen.value, close)
  const isInside = (event: Event) => event.composedPath().includes(root.value!)
  function tapped(event: Event) {
    if (!props.stay && !isInside(event)) close()
  }
  let settles = 0
  function scrolled(event: Event) {
    if (props.closeOnScroll && event.timeStamp > settles && !isInside(event)) close()
  }
  /** The keyboard has come or gone, or a search has found something. */
  function settle() {
    // The way into view is a scroll as well.
    settles = performance.now() + 300
    if (panel.value) reveal(panel.value, root.value)
  }
  function pressed(event: KeyboardEvent) {
    if (event.key !== 'Escape') return
    // The layer around the field stays.
    event.stopPropagation()
    close()
  }

  /** What had the focus is about to go: without this it would leave the layer around the field. */
  function keepFocus() {
    if (!panel.value?.contains(document.activeElement)) return
    root.value?.querySelector<HTMLElement>('button[aria-expanded]')?.focus({ preventScroll: true })
  }
  function listen(on: boolean) {
    const change = on ? document.addEventListener : document.removeEventListener
    change.call(document, 'pointerup', tapped, true)
    change.call(document, 'scroll', scrolled, true)
    change.call(document, 'keydown', pressed as EventListener, true)
  }
  const sizes = new ResizeObserver(settle)

  watch(isOpen, async (open) => {
    listen(false)
    sizes.disconnect()
    if (!open) return keepFocus()
    await nextTick()
    settle()
    if (panel.value) {
      showChosen(panel.value)
      sizes.observe(panel.value)
      sizes.observe(document.body)
    }
    // Not before the tap that opened it is over.
    setTimeout(() => isOpen.value && listen(true))
  })
  onScopeDispose(() => {
    listen(false)
    sizes.disconnect()
    close()
  })

  function toggle() {
    opened.value = isOpen.value ? undefined : own
  }
  return { isOpen, toggle, close }
}
