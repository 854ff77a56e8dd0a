/** "Please wait": blocks taps until every caller has closed its own. Drawn by `app/overlays`. */
import { computed, shallowRef, toValue, type MaybeRefOrGetter } from 'vue'
import type { Off } from '@/types'
import { patience } from '../patience'
import { coverWithSheet, whenTopCloses } from '../screens/pages'

interface Waiting {
  text: MaybeRefOrGetter<string>
  /** Given once it has lasted long. */
  leave?: Off
}

const open = shallowRef<Waiting[]>([])

/** The latest open text; null when nothing loads. */
export const loadingText = computed(() => toValue(open.value.at(-1)?.text) ?? null)
/** Ends the latest wait for its user. */
export const leaveLoading = computed(() => open.value.at(-1)?.leave)

/**
 * Ends at the latest with the screen that opened it. After some seconds its user may end it, too, by the back key or a
 * button: what is waited for goes on. With `left`, which stops it, the back key ends it from the first moment on. With
 * `false` nobody leaves it: only for work of the phone itself, which always ends.
 */
export function loading(text: MaybeRefOrGetter<string>, left?: (() => void) | false): Off {
  let entry: Waiting = { text }
  let uncover: Off | undefined
  const close = () => {
    clearTimeout(timer)
    forget()
    uncover?.()
    uncover = undefined
    open.value = open.value.filter((other) => other !== entry)
  }
  const forget = whenTopCloses(close)
  const leave = () => {
    if (left === false) return
    close()
    left?.()
  }
  const cover = () => (uncover ??= coverWithSheet(undefined, leave))
  if (left !== undefined) cover()
  const timer = setTimeout(() => {
    if (left === false) return
    const long = { text, leave }
    open.value = open.value.map((other) => (other === entry ? long : other))
    entry = long
    cover()
  }, patience)
  open.value = [...open.value, entry]
  return close
}
