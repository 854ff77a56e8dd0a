/** What the equipment screen and its views know of each other. */
import type { ComputedRef } from 'vue'
import type { Reloadable } from '@/composables/reading/reload'
import type { Equipment } from '@/types'
import type { EquipmentFilters } from './filters'

/** All records, each once. */
export const united = (own: readonly Equipment[], others: readonly Equipment[]): Equipment[] => {
  const ids = new Set(own.map((record) => record.equipment_id))
  return [...own, ...others.filter((record) => !ids.has(record.equipment_id))]
}

/** Handed to map and floor plan. */
export interface EquipmentScreen {
  /** Read them with `filterParams` for a request; a change of place, customer or scope loads the shown view anew. */
  filters: Readonly<EquipmentFilters>
  /** The chosen place as people call it, or "all places". */
  placeName: ComputedRef<string>
  /** Whether a record passes keyword, status and customer. Views load without the keyword and leave out the others. */
  passes(record: Equipment): boolean
  /** What the search found on the server, for views that don't know of it. Empty without a keyword. */
  found: ComputedRef<Equipment[]>
  /** Opens the popup. */
  open(record: Equipment): void
  /** Opens the form of a new one, where the user may add any. */
  add?: () => void
}

/**
 * What a view's composable gives the screen. `load` when the user enters the view, chooses a place, a customer or the
 * scope, or asks again, never while another view is shown; `renew` when the data may have changed.
 */
export interface EquipmentView extends Reloadable {
  /** Forgets what it has read: it belongs to another tenant, or to a choice that was changed in another view. */
  reset?(): void
  /** It has been deleted: it goes at once, whether or not the view can be read again. */
  drop?(record: Equipment): void
  /**
   * Shows an equipment that another screen named, once the view has loaded or failed to. Answers false when it has no
   * place there: then the popup opens.
   */
  focus?(record: Equipment): boolean
}
