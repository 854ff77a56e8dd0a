import { getCurrentScope, onScopeDispose, readonly, ref, shallowRef, type Ref, type ShallowRef } from 'vue'
import * as bus from '@/platform/bus'
import * as store from '@/platform/store'
import { writeLog } from '@/utils/log'
import { useLatest } from './latest'

export interface Options<T> {
  options: Readonly<ShallowRef<T[]>>
  loading: Readonly<Ref<boolean>>
  /** Loads the list unless it is there. A failed or empty list is asked for again. */
  ensure(): Promise<T[]>
}

/** A list to choose from, loaded once for a screen and tenant. `fallback` is asked when `load` fails. */
export function useOptions<T>(
  load: () => Promise<T[]>,
  { fallback }: { fallback?: () => Promise<T[]> } = {},
): Options<T> {
  const options = shallowRef<T[]>([])
  const loading = ref(false)
  const latest = useLatest()
  let tenant: string | undefined
  let running: Promise<T[]> | null = null

  async function fetchOptions(): Promise<T[]> {
    const isCurrent = latest.start()
    loading.value = true
    let found: T[] = []
    try {
      found = await load().catch((error: unknown) => {
        if (!fallback) throw error
        return fallback()
      })
    } catch (error) {
      writeLog('warn', 'composables/options', '[Options] not loaded:', error)
    }
    if (!isCurrent()) return options.value
    options.value = found
    loading.value = false
    running = null
    return found
  }

  function forget() {
    latest.drop()
    options.value = []
    loading.value = false
    running = null
  }

  function followTenant() {
    const current = store.get('kalvio_tenant_id')
    // The screen may have asked for the new tenant's list before this listener heard of the change.
    if (current === tenant) return
    tenant = current
    forget()
  }

  if (getCurrentScope()) onScopeDispose(bus.on('tenant-changed', followTenant))

  return {
    options,
    loading: readonly(loading),
    async ensure() {
      followTenant()
      if (options.value.length > 0) return options.value
      running ??= fetchOptions()
      return running
    },
  }
}
