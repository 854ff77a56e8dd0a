import { computed, onScopeDispose, ref, watch, type ComputedRef, type Ref } from 'vue'
import { patience } from '@/platform/patience'
import { usePage } from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import { system } from '@/platform/device/system'
import type { ServerList } from '@/types'
import { isBeingSaved } from '@/utils/changes'
import { MobileAuth } from '@/utils/mobile-auth'
import { within } from '@/utils/within'
import { useBus } from '@/platform/bus'
import { readChanged } from './load'
import { usePause } from './pause'

/** What `useLoad` and `usePagedList` answer; a screen with several of them hands in functions that call all. */
export interface Reloadable {
  load(): unknown
  renew(): unknown
  failed?: Readonly<Ref<boolean>>
}

export interface ReloadOptions {
  /** What the data is taken from. */
  lists?: readonly ServerList[]
  /** The record that it is about. */
  id?(): string | undefined
  /** Each return to the screen, or only one after so many milliseconds. */
  onReturn?: boolean | number
}

/**
 * Reads a screen's data again by itself: for another tenant, with other rights, when a notice or the end of a write names
 * its lists or its record (`utils/changes`), on return to the screen, and when the network is back after a failure. Many
 * changes at a time are read once. The first load stays the screen's own.
 */
export function useReload(
  data: Reloadable,
  { lists = [], id = () => '', onReturn = false }: ReloadOptions = {},
): {
  /** What is shown may be no longer true, or is just being saved: nobody should act on it. */
  isOld: ComputedRef<boolean>
} {
  let tenant = store.get('kalvio_tenant_id')
  let loadedAt = Date.now()
  const page = usePage()
  // A part of the screen that comes later misses the first show, and the next one is a return.
  let isNew = !page.isShowing()
  /** It was due while there was no network. */
  let isMissed = false
  const isChanged = ref(false)
  /** Also since the last reading has begun. */
  let isNewer = false
  const again = async (how: 'load' | 'renew') => {
    pause.cancel()
    isNewer = false
    isMissed = !system.online()
    tenant = store.get('kalvio_tenant_id')
    const at = (loadedAt = Date.now())
    const read = () => data[how]()
    // Whoever has read what a silent server told before may act on it after a while.
    await within(patience, Promise.resolve(isChanged.value ? readChanged(read) : read())).catch(() => {})
    if (at === loadedAt) isChanged.value = isNewer
  }
  // A covered screen follows when it is shown again: nobody could tell whose failure it reports.
  const pause = usePause(() => page.isShowing() && again('renew'))
  function change(): void {
    isChanged.value = isNewer = true
    pause.begin()
  }

  useBus('records-changed', (names) => {
    if (names.some((name) => name && (name === id() || (lists as readonly string[]).includes(name)))) change()
  })
  watch(() => MobileAuth.getPermissions().toSorted().join(), change)
  page.onShow(() => {
    // Less than none when the phone's clock was ahead then.
    const age = Math.abs(Date.now() - loadedAt)
    const isDue = typeof onReturn === 'number' ? age >= onReturn : onReturn || data.failed?.value
    if (tenant !== store.get('kalvio_tenant_id')) void again('load')
    else if (isChanged.value || (isDue && !isNew)) void again('renew')
    isNew = false
  })
  useBus('tenant-changed', () => page.isTop() && void again('load'))
  onScopeDispose(
    system.onNetwork((online) => {
      if (online && (isMissed || data.failed?.value)) void again('renew')
    }),
  )
  return { isOld: computed(() => isChanged.value || isBeingSaved(id() ?? '')) }
}
