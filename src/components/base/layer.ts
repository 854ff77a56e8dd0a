/** What all layers above a screen have in common: the rest is out of reach, and the focus returns to where it was. */
import {
  computed,
  inject,
  nextTick,
  onScopeDispose,
  onUpdated,
  queuePostFlushCb,
  shallowReactive,
  watch,
  type ComputedRef,
  type InjectionKey,
  type Ref,
} from 'vue'
import { coverWithSheet, screenKey, stack, type Screen } from '@/platform/screens/pages'

/** Whether the sheet around a button can't be left yet. */
export const heldKey: InjectionKey<Readonly<Ref<boolean>>> = Symbol('held')

/** From the lowest to the uppermost, as `--layer-…` of the tokens. */
const levels = ['popup', 'drawer', 'sheet', 'source', 'signature', 'dialog', 'full-view'] as const
export type Level = (typeof levels)[number]

/**
 * The open layers. Fingers, keys and screen readers reach the uppermost alone, and the messages: what is covered is
 * `inert`. `aria-modal` would do that for some readers only, and for Safari's take the messages away, too. Nobody asks for
 * one of them: Vue keeps what `has` and `get` were asked for, and with it the whole closed layer.
 */
const layers = shallowReactive(new Map<HTMLElement, Level>())
const fromLowest = ([one, level]: [HTMLElement, Level], [other, otherLevel]: [HTMLElement, Level]) =>
  levels.indexOf(level) - levels.indexOf(otherLevel) ||
  (one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1)
const uppermost = computed(() => [...layers].sort(fromLowest).at(-1)?.[0])
export const isScreenCovered = computed(() => uppermost.value !== undefined)

/** What had the focus when a layer opened. */
const openers = new WeakMap<Element, Element | null>()
/** Where the focus belongs when the layer around an element has closed. */
export const openerOf = (element: Element) => openers.get(element.closest('[role=dialog]')!)

/**
 * Moves the focus into the panel when it opens or its screen is uncovered, and back when it closes. Answers whether
 * another layer lies above.
 */
export function useLayer(
  panel: Readonly<Ref<HTMLElement | null>>,
  open: () => boolean,
  onTop: Readonly<Ref<boolean>>,
  level: () => Level,
): ComputedRef<boolean> {
  watch(
    () => (open() && onTop.value ? panel.value : null),
    (element, _, onCleanup) => {
      if (!element) return
      layers.set(element, level())
      onCleanup(() => layers.delete(element))
    },
  )
  let before: Element | null = null
  function giveBack() {
    const opener = before
    before = null
    // It is out of reach until the views have followed.
    queuePostFlushCb(() => {
      if (opener instanceof HTMLElement && opener.isConnected) opener.focus({ preventScroll: true })
    })
  }
  watch(
    open,
    async (isOpen) => {
      if (!isOpen) return giveBack()
      before = document.activeElement
      await nextTick()
      if (panel.value) openers.set(panel.value, before)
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
  return computed(() => [...layers.keys()].includes(panel.value!) && uppermost.value !== panel.value)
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
