/** "Please wait": blocks taps until every caller has closed its own. Drawn by `app/overlays`. */
import { computed, shallowRef } from 'vue'
import type { Off } from '@/types'

const open = shallowRef<{ text: string }[]>([])

/** The latest open text; null when nothing loads. */
export const loadingText = computed(() => open.value.at(-1)?.text ?? null)

export function loading(text: string): Off {
  const entry = { text }
  open.value = [...open.value, entry]
  return () => {
    open.value = open.value.filter((other) => other !== entry)
  }
}
