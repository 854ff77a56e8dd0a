import { usePage } from '@/platform/pages'
import * as store from '@/platform/store'
import type { RefreshMarker } from '@/types'

/**
 * Tells the screen, when it is shown, which of the markers another screen has written since. A screen that has
 * followed a change already, such as its own, calls `adopt` with its marker, or with none after loading everything.
 */
export function useMarkers(
  markers: readonly RefreshMarker[],
  whenChanged: (changed: RefreshMarker[]) => void,
): { adopt(...own: RefreshMarker[]): void } {
  const seen = new Map<RefreshMarker, number | undefined>()
  const adopt = (...own: RefreshMarker[]) => {
    for (const marker of own.length ? own : markers) seen.set(marker, store.get(marker))
  }
  adopt()
  usePage().onShow(() => {
    const changed = markers.filter((marker) => store.get(marker) !== seen.get(marker))
    adopt()
    if (changed.length) whenChanged(changed)
  })
  return { adopt }
}
