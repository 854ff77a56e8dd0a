import { getCurrentScope, onScopeDispose } from 'vue'
import * as store from '@/platform/storage/store'

/** Whether the reply of one start may still be used. */
type IsCurrent = () => boolean

interface Latest {
  start(): IsCurrent
  /** Whether nothing has been started since. Busy flags end by it, for a change of tenant starts nothing by itself. */
  isLast(start: IsCurrent): boolean
  /** Overtakes whatever runs: the drawer was closed, the search emptied, the scan ended. */
  drop(): void
}

/**
 * Tells the reply of one kind of load whether a newer start, another tenant or the end of its owner has overtaken it.
 * An overtaken reply writes nothing and shows nothing.
 */
export function useLatest(): Latest {
  let last: IsCurrent | null = null
  const drop = () => {
    last = null
  }
  if (getCurrentScope()) onScopeDispose(drop)
  return {
    start() {
      const tenant = store.get('kalvio_tenant_id')
      const isCurrent = () => last === isCurrent && tenant === store.get('kalvio_tenant_id')
      last = isCurrent
      return isCurrent
    },
    isLast: (start) => last === start,
    drop,
  }
}
