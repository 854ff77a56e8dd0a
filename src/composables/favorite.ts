import type { Ref } from 'vue'
import type { Equipment, FavoriteState, FavoriteTarget, HierarchyGroup, WorkOrder } from '@/types'

export declare const noFavorite: Readonly<FavoriteState>
export declare function orderTarget(record: WorkOrder | HierarchyGroup): FavoriteTarget | null
export declare function equipmentTarget(record: Equipment): FavoriteTarget | null

export interface Favorite {
  state: Ref<FavoriteState>
  /** Reads the state from the server. */
  refresh(): Promise<void>
  toggle(): Promise<void>
}
export interface FavoriteOptions {
  /** After a change that the server confirmed. */
  changed?(target: FavoriteTarget, state: FavoriteState): unknown
}
export declare function useFavorite(target: () => FavoriteTarget | null, options?: FavoriteOptions): Favorite
