import { getCurrentScope, onScopeDispose } from 'vue'
import * as store from '@/platform/store'

/** Whether the reply of one start may still be used. */
export type IsCurrent = () => boolean

export interface Latest {
  start(): IsCurrent
  /** Overtakes whatever runs: the drawer was closed, the search emptied, the scan ended. */
  drop(): void
}

/**
 * Tells the reply of one kind of load whether a newer start, another tenant or the end of its owner has overtaken it.
 * An overtaken reply writes nothing, shows nothing and ends no busy flag.
 */
export function useLatest(): Latest {
  let newest = 0
  const drop = () => {
    newest++
  }
  if (getCurrentScope()) onScopeDispose(drop)
  return {
    start() {
      const mine = ++newest
      const tenant = store.get('kalvio_tenant_id')
      return () => mine === newest && tenant === store.get('kalvio_tenant_id')
    },
    drop,
  }
}
