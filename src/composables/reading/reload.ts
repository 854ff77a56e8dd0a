import { onScopeDispose, type Ref } from 'vue'
import { usePage } from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import { system } from '@/platform/device/system'
import type { RefreshMarker } from '@/types'
import { useBus } from '../screen/timers'

/** What `useLoad` and `usePagedList` answer; a screen with several of them hands in functions that call all. */
export interface Reloadable {
  load(): unknown
  renew(): unknown
  failed?: Readonly<Ref<boolean>>
}

export interface ReloadOptions {
  /** What other screens write when they have changed the data. */
  markers?: readonly RefreshMarker[]
  /** Each return to the screen, or only one after so many milliseconds. */
  onReturn?: boolean | number
}

/**
 * Reads a screen's data again by itself: for another tenant, when another screen has changed it, on return to the
 * screen, and when the network is back after a failure. The first load stays the screen's own. A screen that has
 * followed a change already, such as its own, calls `adopt` with its marker, or with none after loading everything.
 */
export function useReload(
  data: Reloadable,
  { markers = [], onReturn = false }: ReloadOptions = {},
): { adopt(...own: RefreshMarker[]): void } {
  const seen = new Map<RefreshMarker, number | undefined>()
  const adopt = (...own: RefreshMarker[]) => {
    for (const marker of own.length ? own : markers) seen.set(marker, store.get(marker))
  }
  adopt()
  let tenant = store.get('kalvio_tenant_id')
  let loadedAt = Date.now()
  const page = usePage()
  // A part of the screen that comes later misses the first show, and the next one is a return.
  let isNew = !page.isShowing()
  /** It was due while there was no network. */
  let isMissed = false
  const again = (how: 'load' | 'renew') => {
    adopt()
    isMissed = !system.online()
    tenant = store.get('kalvio_tenant_id')
    loadedAt = Date.now()
    void data[how]()
  }

  page.onShow(() => {
    const isChanged = markers.some((marker) => store.get(marker) !== seen.get(marker))
    const age = Date.now() - loadedAt
    const isDue = !isNew && (typeof onReturn === 'number' ? age >= onReturn : onReturn || data.failed?.value)
    isNew = false
    if (tenant !== store.get('kalvio_tenant_id')) again('load')
    else if (isChanged || isDue) again('renew')
  })
  // A covered screen follows when it is shown again: nobody could tell whose failure it reports.
  useBus('tenant-changed', () => page.isTop() && again('load'))
  onScopeDispose(
    system.onNetwork((online) => {
      if (online && (isMissed || data.failed?.value)) again('renew')
    }),
  )
  return { adopt }
}
