/** The drawer in which a fault is reported, from an equipment or before one is chosen. */
import { readonly, ref, shallowRef } from 'vue'
import type { Equipment } from '@/types'

export function useFaultReport(sent: () => unknown) {
  const visible = ref(false)
  const equipment = shallowRef<Equipment | null>(null)

  function close(): void {
    visible.value = false
    equipment.value = null
  }
  return {
    visible: readonly(visible),
    /** Chosen already when the drawer opens. */
    equipment,
    open(about: Equipment | null = null): void {
      equipment.value = about
      visible.value = true
    },
    close,
    sent(): void {
      close()
      void sent()
    },
  }
}
