import { computed, ref, watch } from 'vue'
import type { PagedList } from '@/composables/reading/paged-list'

const step = 10

/** Hundreds of rows that are all there are drawn as the user comes to them: all at once, the screen would stand still. */
export function useGradualList<T>(list: PagedList<T>, rows: () => readonly T[], choice: () => unknown) {
  const reach = ref(2 * step)
  watch(choice, () => (reach.value = 2 * step))
  return {
    rows: computed(() => rows().slice(0, reach.value)),
    list: {
      ...list,
      hasMore: computed(() => rows().length > reach.value),
      async more() {
        reach.value += step
      },
    } satisfies PagedList<T>,
  }
}
