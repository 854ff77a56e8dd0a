/** What all layers above a screen have in common: the focus stays inside, and returns to where it was. */
import {
  computed,
  inject,
  nextTick,
  onScopeDispose,
  onUpdated,
  watch,
  type ComputedRef,
  type InjectionKey,
  type Ref,
} from 'vue'
import { coverWithSheet, screenKey, stack, type Screen } from '@/platform/screens/pages'

/** Whether the sheet around a button can't be left yet. */
export const heldKey: InjectionKey<Readonly<Ref<boolean>>> = Symbol('held')

const focusable =
  'a[href], button:not(:disabled), input:not(:disabled), textarea:not(:disabled), select:not(:disabled), [tabindex="0"]'

/** The focus goes round inside the panel. */
export function keepFocusInside(panel: HTMLElement, event: KeyboardEvent): void {
  const targets = [...panel.querySelectorAll<HTMLElement>(focusable)].filter((target) => target.tabIndex >= 0)
  const current = document.activeElement
  const edge = event.shiftKey ? targets[0] : targets.at(-1)
  if (targets.length && current !== edge && !(event.shiftKey && current === panel)) return
  event.preventDefault()
  const next = event.shiftKey ? targets.at(-1) : targets[0]
  ;(next ?? panel).focus()
}

/** Moves the focus into the panel when it opens or its screen is uncovered, and back when it closes. */
export function useLayerFocus(
  panel: Readonly<Ref<HTMLElement | null>>,
  open: () => boolean,
  onTop: Readonly<Ref<boolean>>,
): void {
  let before: Element | null = null
  function giveBack() {
    if (before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true })
    before = null
  }
  watch(
    open,
    async (isOpen) => {
      if (!isOpen) return giveBack()
      before = document.activeElement
      await nextTick()
      const first = panel.value?.querySelector<HTMLElement>('[autofocus]') ?? panel.value
      first?.focus({ preventScroll: true })
    },
    { immediate: true },
  )
  watch(onTop, async (isOnTop) => {
    await nextTick()
    if (isOnTop && open()) panel.value?.focus({ preventScroll: true })
  })
  // What had the focus may be gone with what the panel showed before.
  onUpdated(() => {
    if (open() && onTop.value && document.activeElement === document.body) {
      panel.value?.focus({ preventScroll: true })
    }
  })
  onScopeDispose(() => open() && giveBack())
}

/** Layers stand in the body, so they hide by themselves when their screen is covered. */
export function useOnTop(owner: () => Screen | undefined): ComputedRef<boolean> {
  const own = inject(screenKey, undefined)
  return computed(() => {
    const screen = owner() ?? own
    return !screen || stack.value.at(-1) === screen || !stack.value.includes(screen)
  })
}

/** The back key closes what is open above the screen before the screen itself. */
export function useBackCloses(
  open: () => boolean,
  close: () => void,
  owner: () => Screen | undefined = () => undefined,
  isLowest = false,
): void {
  const own = inject(screenKey, undefined)
  watch(
    open,
    (isOpen, _, onCleanup) => {
      if (isOpen) onCleanup(coverWithSheet(owner() ?? own, close, isLowest))
    },
    { immediate: true },
  )
}
