/**
 * What changes on the server, by the names that stand in its addresses: those of lists ("work-orders"), and ids. Each
 * write tells it when it has ended, however it did, and so does each notice: whatever shows it reads it again by itself
 * (`useReload`). Only what changes in several steps, such as an order with its photos, is told once more at their end.
 */
import { reactive } from 'vue'
import * as bus from '@/platform/bus'
import * as store from '@/platform/storage/store'
import type { RefreshMarker, ServerList } from '@/types'
import { touch } from './navigation/markers'

/** By these other tabs hear of it. */
const markers: readonly [RefreshMarker, ServerList[]][] = [
  ['kalvio_home_refresh_version', ['work-orders', 'cross-tenant']],
  ['kalvio_workorders_refresh_version', ['work-orders', 'cross-tenant', 'approvals']],
  ['kalvio_equipment_refresh_version', ['equipment']],
]
for (const [marker, lists] of markers) store.onChange(marker, () => bus.emit('records-changed', lists))

export function tellChanged(...names: string[]): void {
  touch(...markers.flatMap(([marker, lists]) => (lists.some((list) => names.includes(list)) ? marker : [])))
  bus.emit('records-changed', names)
}

const saving = reactive(new Set<string>())

/** A save of this record, from its form to its last photo. Forms with a draft are sent by it: `send` of `useDraft`. */
export function whileSaving<T>(id: string, save: () => Promise<T>): Promise<T> {
  saving.add(id)
  return save().finally(() => {
    saving.delete(id)
    tellChanged(id)
  })
}
/** Whoever acts on the record now would act on what it was before. */
export const isBeingSaved = (id: string): boolean => saving.has(id)
