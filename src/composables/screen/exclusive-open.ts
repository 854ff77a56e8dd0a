import { readonly, ref, type Ref } from 'vue'

/** Lists and calendars of which at most one is open. */
export interface ExclusiveOpen {
  /** The name of the open one, or ''. */
  open: Readonly<Ref<string>>
  toggle(name: string): void
  close(): void
}

export function useExclusiveOpen(): ExclusiveOpen {
  const open = ref('')
  return {
    open: readonly(open),
    toggle(name) {
      open.value = open.value === name ? '' : name
    },
    close() {
      open.value = ''
    },
  }
}
