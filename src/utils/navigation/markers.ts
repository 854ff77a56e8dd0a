/** Notes that one screen leaves for another: refresh markers, and values that are read once. */
import * as store from '@/platform/storage/store'
import type { RefreshMarker, Stored } from '@/types'

/** Notes that something has changed. Answers the time written. */
export function touch(...markers: RefreshMarker[]): number {
  const now = Date.now()
  for (const marker of markers) store.set(marker, now)
  return now
}

type OneShotKey =
  | 'workorders_view_mode'
  | 'dispatch_view_mode'
  | 'kalvio_workorders_notice'
  | 'kalvio_pending_grouped_workorder_target'
  | 'kalvio_pending_notification_target'
  | 'kalvio.equipmentMap.filters'

export const putOnce = <K extends OneShotKey>(key: K, value: Stored[K]): boolean => store.set(key, value)

/** Reads the value and removes it. What `accept` refuses stays stored and isn't answered. */
export function takeOnce<K extends OneShotKey>(
  key: K,
  accept: (value: Stored[K]) => boolean = () => true,
): Stored[K] | undefined {
  const value = store.get(key)
  if (value === undefined || !accept(value)) return undefined
  store.remove(key)
  return value
}
