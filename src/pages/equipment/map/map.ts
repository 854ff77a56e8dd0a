/** The equipment that has a position, for the map. */
import { computed, ref, shallowRef, watch } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { useLoad } from '@/composables/reading/load'
import type { MapTarget } from '@/components/map-view/view'
import { fix, type Position } from '@/platform/device/location'
import { toast } from '@/platform/messages/toast'
import type { Equipment } from '@/types'
import { getGISEquipments } from '@/utils/api'
import { failureText } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { filterParams } from '../filters'
import { united, type EquipmentScreen, type EquipmentView } from '../view'
import { closestZoom, featureEquipment, fewMachines, overviewOf, positionOf } from './layout'

/**
 * Rows flow from `source` through the filters into `shown`; what the map looks at is kept apart in
 * `target`. First rows, a selection, a changed keyword or the phone's position may each set the
 * target, and `isPlaced` and `isMoved` decide which of them may do so unasked.
 */
export function useEquipmentMap(screen: EquipmentScreen) {
  // The keyword isn't part of this: it narrows the rows on the device, without another request.
  const asked = () => JSON.stringify(filterParams(screen.filters))
  const source = useLoad(
    async () => {
      const { features } = await getGISEquipments(filterParams(screen.filters))
      return (features ?? []).map(featureEquipment).filter(positionOf)
    },
    {
      about: asked,
      kept: () => `equipment on the map ${asked()}`,
      failed: (error) => writeLog('error', 'pages/equipment', '[Equipment] 加载地图设备失败:', error),
    },
  )
  // Rows that the search found may be missing from the map's own, so both are joined before the
  // filters apply.
  const shown = computed(() =>
    united(source.value.value ?? [], screen.found.value.filter(positionOf)).filter(screen.passes),
  )

  const target = shallowRef<MapTarget>({ center: { latitude: 31.2304, longitude: 121.4737 }, zoom: 14 })
  const selected = shallowRef<Equipment | null>(null)
  const isListOpen = ref(false)
  /** Something has its place on the map: the position of the phone doesn't move it by itself any more. */
  let isPlaced = false
  // Set by the user's own move and taken back by `load`; until then arriving rows leave the map
  // alone.
  let isMoved = false

  // False for none and for 501, true for 1 to 500.
  const isShort = () => shown.value.length > 0 && shown.value.length <= fewMachines

  function show(next: MapTarget): void {
    target.value = next
    isPlaced = true
  }
  function showOverview(): void {
    // Both sources of `shown` are filtered by position, so `positionOf` isn't null here. With no
    // rows the map stays where it is.
    const overview = overviewOf(shown.value.map((record) => positionOf(record)!))
    if (overview) show(overview)
  }
  function select(record: Equipment): void {
    const center = positionOf(record)
    selected.value = record
    if (center) show({ center, zoom: closestZoom })
    isListOpen.value = false
  }

  // Has to be synchronous: `focus` sets the rows and then selects. Run later, the overview would
  // replace the selected position and open the list again.
  watch(
    source.value,
    (found, before) => {
      // It may lie outside of what is asked for now.
      if (!found) selected.value = null
      // Newer rows of the same place leave the map as it is, with what was picked.
      if (!found || isMoved || before) return
      isListOpen.value = isShort()
      showOverview()
    },
    { flush: 'sync' },
  )
  watch(
    () => [screen.filters.keyword, screen.filters.status],
    () => {
      // Rows that no longer pass leave `shown`, and the selection must not outlast them.
      if (selected.value && !screen.passes(selected.value)) selected.value = null
      showOverview()
    },
  )

  const own = shallowRef<Position | null>(null)
  const locating = useBusy()
  const locate = (isAsked: boolean) =>
    locating.run(async () => {
      try {
        own.value = await fix()
        // Doesn't go through `show`, so `isPlaced` stays as it is and an overview may still
        // follow.
        if (isAsked || !(isPlaced || isMoved)) target.value = { center: own.value }
      } catch (error) {
        writeLog('warn', 'pages/equipment', '[Equipment] 无法获取位置，使用默认位置', error)
        if (isAsked) toast(failureText(error, t('equipment.noPosition')))
      }
    })

  return {
    async load() {
      // Before the request, not after it, so that a move made while waiting counts.
      isMoved = false
      await source.load()
    },
    renew: source.renew,
    failed: source.failed,
    reset() {
      source.clear()
      // The watcher clears this only when the rows change; without rows it wouldn't run.
      selected.value = null
      isListOpen.value = false
    },
    drop({ equipment_id }) {
      // Without rows nothing is set: an empty list would say that there is no equipment, not that
      // it isn't known.
      const left = source.value.value?.filter((record) => record.equipment_id !== equipment_id)
      if (left) source.set(left)
    },
    focus(record) {
      // Alone on the map it would read as if there were no others.
      if (source.failed.value && !source.value.value) return false
      if (!positionOf(record)) {
        toast(t('equipment.mapNoGpsSubtitle'))
        return false
      }
      const known = source.value.value ?? []
      // Added once only, and to the rows themselves, so it remains on the map after another one is
      // selected.
      if (!known.some(({ equipment_id }) => equipment_id === record.equipment_id)) {
        source.set([...known, record])
      }
      select(record)
      return true
    },

    /** On the map, as far as the filters let it pass. */
    shown,
    loading: source.loading,
    /** Nothing is known, and the server couldn't be asked. */
    isUnknown: computed(() => source.failed.value && !source.value.value && !shown.value.length),
    older: source.older,
    hasAny: computed(() => Boolean(source.value.value?.length)),
    target,
    selected,
    isListOpen,
    select,
    moved() {
      isMoved = true
    },
    // Asked for by the user, so it moves the map even after `moved`.
    showAll() {
      selected.value = null
      isListOpen.value = isShort()
      showOverview()
    },
    own,
    locating: locating.busy,
    locate,
  } satisfies EquipmentView & Record<string, unknown>
}
