import { computed, getCurrentScope, onScopeDispose, shallowRef, type ComputedRef } from 'vue'
import * as bus from '@/platform/bus'
import * as store from '@/platform/storage/store'
import { statusOf } from '@/utils/server/failure'
import { known } from './known'
import { useLoad } from './load'

export interface Options<T> {
  options: ComputedRef<T[]>
  /** On its way, and nothing to show until then. */
  loading: ComputedRef<boolean>
  /** Nobody could ask: an empty list doesn't mean that there is nothing. */
  failed: ComputedRef<boolean>
  /** The server doesn't show the list to this user. */
  refused: ComputedRef<boolean>
  /** Loads the list unless it is there. A failed or empty list is asked for again. */
  ensure(): Promise<T[]>
}

/** How old a shared list may be when a screen opens: its figures, such as the stock, change. */
const sharedAge = 600_000

/**
 * A list to choose from, loaded once for a screen and tenant. Screens that name the same one in `shared` share it: what they
 * show of it may be older, and is then read again behind it.
 */
export function useOptions<T>(load: () => Promise<T[]>, { shared }: { shared?: string } = {}): Options<T> {
  const find = () => (shared ? known(shared, load) : useLoad(load))
  let tenant = store.get('kalvio_tenant_id')
  const list = shallowRef(find())

  function followTenant() {
    const current = store.get('kalvio_tenant_id')
    // The screen may have asked for the new tenant's list before this listener heard of the change.
    if (current === tenant) return
    tenant = current
    list.value = find()
  }
  if (getCurrentScope()) onScopeDispose(bus.on('tenant-changed', followTenant))

  const options = computed(() => list.value.value.value ?? [])
  return {
    options,
    loading: computed(() => list.value.loading.value && options.value.length === 0),
    failed: computed(() => list.value.failed.value && options.value.length === 0),
    refused: computed(() => statusOf(list.value.error.value) === 403),
    async ensure() {
      followTenant()
      const { value, read } = list.value
      if (!value.value?.length) return (await read()) ?? []
      if (shared) void read(sharedAge)
      return value.value
    },
  }
}
