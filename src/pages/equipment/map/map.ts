/** The equipment that has a position, for the map. */
import type { EquipmentScreen, EquipmentView } from '../view'

export function useEquipmentMap(_screen: EquipmentScreen): EquipmentView {
  return { load: () => {}, renew: () => {} }
}
