import { readonly, ref, type Ref } from 'vue'
import { useBus } from '@/platform/bus'

/** The key of a form: another tenant begins it anew. What was entered for one must not end up in another. */
export function useTenantKey(): Readonly<Ref<number>> {
  const key = ref(0)
  useBus('tenant-changed', () => (key.value += 1))
  return readonly(key)
}
