/** The floor plan of the chosen place, with its equipment. */
import type { EquipmentScreen, EquipmentView } from '../view'

export function useFloorPlan(_screen: EquipmentScreen): EquipmentView {
  return { load: () => {}, renew: () => {} }
}
