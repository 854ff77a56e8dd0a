/** Finds an equipment by the words of a scan, an alert, a favourite or a route. */
import type { Equipment } from '@/types'

export interface FindOptions {
  exact(record: Equipment, word: string): boolean
  /** Takes the only hit of a search when none matches exactly. */
  firstHit: boolean
  read?(id: string): Promise<Equipment>
  search?(word: string): Promise<Equipment[]>
}

export declare function findEquipment(
  words: readonly string[],
  options: FindOptions,
): Promise<Equipment | null>
