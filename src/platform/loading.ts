/** "Please wait": blocks taps until every caller has closed its own. Drawn by `app/overlays`. */
import { computed, shallowRef } from 'vue'
import type { Off } from '@/types'
import { whenTopCloses } from './pages'

const open = shallowRef<{ text: string }[]>([])

/** The latest open text; null when nothing loads. */
export const loadingText = computed(() => open.value.at(-1)?.text ?? null)

/** Ends at the latest with the screen that opened it. */
export function loading(text: string): Off {
  const entry = { text }
  const close = () => {
    forget()
    open.value = open.value.filter((other) => other !== entry)
  }
  const forget = whenTopCloses(close)
  open.value = [...open.value, entry]
  return close
}
