import { computed, nextTick, onScopeDispose, useId, watch, type ComputedRef, type Ref } from 'vue'
import { useExclusiveOpen, type ExclusiveOpen } from '@/composables/exclusive-open'

export interface DropdownProps {
  /** Shared with other fields, of which at most one is open. */
  group?: ExclusiveOpen
  /** The field's name in its group. */
  name?: string
  /** Taps elsewhere leave it open. */
  stay?: boolean
  closeOnScroll?: boolean
}

export interface Dropdown {
  isOpen: ComputedRef<boolean>
  toggle(): void
  close(): void
}

/** What floats below or above a field: opened by it, closed by a tap elsewhere. */
export function useDropdown(
  root: Readonly<Ref<HTMLElement | null>>,
  panel: Readonly<Ref<HTMLElement | null>>,
  props: DropdownProps,
): Dropdown {
  const own = useExclusiveOpen()
  const id = useId()
  const group = () => props.group ?? own
  const name = () => props.name ?? id
  const isOpen = computed(() => group().open.value === name())

  function close() {
    if (isOpen.value) group().close()
  }
  const isInside = (event: Event) => event.composedPath().includes(root.value!)
  function tapped(event: Event) {
    if (!props.stay && !isInside(event)) close()
  }
  function scrolled(event: Event) {
    if (props.closeOnScroll && !isInside(event)) close()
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

  watch(isOpen, async (open) => {
    listen(false)
    if (!open) return keepFocus()
    await nextTick()
    panel.value?.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'nearest' })
    panel.value?.scrollIntoView({ block: 'nearest' })
    // Not before the way into view is done, which is a scroll as well.
    setTimeout(() => isOpen.value && listen(true))
  })
  onScopeDispose(() => {
    listen(false)
    close()
  })

  return { isOpen, toggle: () => group().toggle(name()), close }
}
