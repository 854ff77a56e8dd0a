import { computed, proxyRefs, ref, shallowRef, watch, type Ref } from 'vue'
import type { Count } from './count'
import type { CountLine } from './lines'

/** What is entered for the opened line. Both stay while the sheet leaves, and whatever a reload brings. */
export function useCountForm<L extends CountLine, F extends object>(count: Count<L>, start: (line: L) => F) {
  const line = shallowRef<L>()
  const form = ref() as Ref<F | undefined>
  watch(
    () => count.opened,
    (opened) => {
      if (!opened) return
      line.value = opened.line
      form.value = start(opened.line)
    },
  )
  return proxyRefs({
    line,
    form,
    isChanged: computed(
      () => Boolean(line.value) && JSON.stringify(form.value) !== JSON.stringify(start(line.value!)),
    ),
  })
}
