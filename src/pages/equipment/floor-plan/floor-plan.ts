/** The floor plan of the chosen place, with its equipment. */
import { computed, ref } from 'vue'
import { useLoad } from '@/composables/reading/load'
import type { Equipment } from '@/types'
import { path, query } from '@/utils/server/address'
import { apiRequest } from '@/utils/api'
import { writeLog } from '@/utils/log'
import { firstText, isRecord, readList, type Row } from '@/utils/server/replies'
import { resolveFileUrl } from '@/utils/session/server-address'
import type { EquipmentScreen, EquipmentView } from '../view'

interface PlacedEquipment extends Equipment {
  /** Percent of the plan's width and height. */
  floorplan_x: number
  floorplan_y: number
}

/** What the plan knows of an equipment may stand beside its record or in it. */
export function plannedEquipment(entry: Row): Equipment {
  const record = isRecord(entry.equipment) ? entry.equipment : {}
  return {
    ...entry,
    ...record,
    status: firstText(entry, ['status', 'equipment_status', 'equipment.status']),
    equipment_id: firstText(entry, ['equipment_id', 'id', 'equipment.equipment_id']),
  }
}

/** 0 is a place at the edge. */
export const isPlaced = (record: Equipment): record is PlacedEquipment =>
  [record.floorplan_x, record.floorplan_y].every((part) => part !== undefined && part !== null) &&
  record.has_position !== false

interface Plan {
  /** '' when nobody has drawn one. */
  picture: string
  equipment: PlacedEquipment[]
}

async function readPlan(place: string, include_components: boolean): Promise<Plan> {
  const reply = await apiRequest<{ has_floor_plan?: boolean; floor_plan?: { image_url?: string } | null }>(
    path`/api/v1/locations/${place}/floor-plan` + query({ include_components }),
  )
  const picture = reply.has_floor_plan ? firstText(reply, ['floor_plan.image_url']) : ''
  return {
    picture: picture && resolveFileUrl(picture),
    equipment: readList<Row>(reply, ['equipments']).map(plannedEquipment).filter(isPlaced),
  }
}

export function useFloorPlan(screen: EquipmentScreen) {
  const { filters } = screen
  const hasPlace = computed(() => filters.locationId !== 'all')
  const asked = () => `${filters.locationId} ${filters.includeComponents}`
  const source = useLoad(() => readPlan(filters.locationId, filters.includeComponents), {
    about: asked,
    kept: () => `floor plan ${asked()}`,
    failed: (error) => writeLog('error', 'pages/equipment', '[Equipment] 加载平面图失败:', error),
  })

  const highlighted = ref('')
  /** Another one is looked at as a whole again; another customer leaves the view where it is. */
  const view = ref('')

  async function read(how: 'load' | 'renew'): Promise<void> {
    if (hasPlace.value) await source[how]()
    else source.clear()
  }
  return {
    load() {
      view.value = asked()
      return read('load')
    },
    renew: () => read('renew'),
    failed: source.failed,
    reset() {
      source.clear()
      highlighted.value = ''
    },
    drop({ equipment_id }) {
      const plan = source.value.value
      if (!plan) return
      source.set({ ...plan, equipment: plan.equipment.filter((one) => one.equipment_id !== equipment_id) })
    },

    hasPlace,
    /** Undefined as long as it isn't known. */
    plan: source.value,
    loading: source.loading,
    older: source.older,
    located: computed(() => (source.value.value?.equipment ?? []).filter(screen.passes)),
    view,
    highlighted,
    open(record: Equipment) {
      highlighted.value = record.equipment_id
      screen.open(record)
    },
  } satisfies EquipmentView & Record<string, unknown>
}
