import { usePage } from '@/platform/pages'
import * as store from '@/platform/store'
import type { RefreshMarker } from '@/types'

/**
 * Tells the screen, when it is shown, which of the markers another screen has written since. A screen that wrote one
 * itself calls `adopt`, or it would load again for its own change.
 */
export function useMarkers(
  markers: readonly RefreshMarker[],
  whenChanged: (changed: RefreshMarker[]) => void,
): { adopt(): void } {
  const seen = new Map<RefreshMarker, number | undefined>()
  const adopt = () => markers.forEach((marker) => seen.set(marker, store.get(marker)))
  adopt()
  usePage().onShow(() => {
    const changed = markers.filter((marker) => store.get(marker) !== seen.get(marker))
    adopt()
    if (changed.length) whenChanged(changed)
  })
  return { adopt }
}
