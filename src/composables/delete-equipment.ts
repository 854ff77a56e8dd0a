import type { Ref } from 'vue'
import type { Equipment } from '@/types'

export interface EquipmentDeletionOptions {
  done(equipment: Equipment): unknown
}
export interface EquipmentDeletion {
  allowed(): boolean
  deleting: Readonly<Ref<boolean>>
  /** Asks, deletes and tells what stands in the way. */
  remove(equipment: Equipment): Promise<void>
}
export declare function useEquipmentDeletion(options: EquipmentDeletionOptions): EquipmentDeletion
