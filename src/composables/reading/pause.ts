import { getCurrentScope, onScopeDispose, readonly, ref, type Ref } from 'vue'

interface Pause {
  /** Something was typed that hasn't been acted on. */
  waiting: Readonly<Ref<boolean>>
  /** With each letter: `act` follows when no other comes. */
  begin(): void
  /** Acts at once, as the search key of the keyboard asks. */
  skip(): void
  cancel(): void
}

/** Waits until the user pauses while typing: one request for the word, not one for each letter. */
export function usePause(act: () => unknown, ms = 300): Pause {
  const waiting = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined

  function cancel(): void {
    clearTimeout(timer)
    waiting.value = false
  }
  function skip(): void {
    cancel()
    void act()
  }
  if (getCurrentScope()) onScopeDispose(cancel)

  return {
    waiting: readonly(waiting),
    begin() {
      cancel()
      waiting.value = true
      timer = setTimeout(skip, ms)
    },
    skip,
    cancel,
  }
}
