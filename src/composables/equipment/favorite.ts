/** The star on a work order, a group or an equipment. */
import { computed, watch, type ComputedRef } from 'vue'
import { toast } from '@/platform/messages/toast'
import type { Equipment, Events, FavoriteState, FavoriteTarget, WorkOrder } from '@/types'
import { addFavorite, checkFavorite, removeFavorite } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { touch } from '@/utils/navigation/markers'
import { failureText, isRefusal, orGone, statusOf } from '@/utils/server/failure'
import { equipmentPlace, localizedEquipmentName, localizedEquipmentType } from '@/records/localized-record'
import { isGroup, type OrderRecord } from '@/records/orders'
import { useBusy } from '../screen/busy'
import { useLoad } from '../reading/load'
import { useSureWrite } from '../writing/sure-write'
import { emit, useBus } from '@/platform/bus'

/** `nameOf` gives the equipment name to keep with the favourite; by default the name as sent. */
export function orderTarget(
  record: OrderRecord | null,
  nameOf: (order: WorkOrder) => string | undefined = (order) => order.equipment_name,
): FavoriteTarget | null {
  if (!record) return null
  if (isGroup(record) && record.hierarchy_group_id) {
    const orders = record.work_orders ?? []
    return {
      target_type: 'work_order_group',
      target_id: record.hierarchy_group_id,
      target_title: record.hierarchy_plan_name || orders[0]?.title || record.hierarchy_group_id,
      target_metadata: {
        hierarchy_plan_name: record.hierarchy_plan_name || '',
        work_order_count: orders.length,
      },
    }
  }
  const order = record as WorkOrder
  if (!order.work_order_id) return null
  return {
    target_type: 'work_order',
    target_id: order.work_order_id,
    target_title: order.title || order.work_order_id,
    target_metadata: { status: order.status, priority: order.priority, equipment_name: nameOf(order) },
  }
}

/** By default the favourite keeps name and type in the current language. */
export function equipmentTarget(
  record: Equipment | null,
  names: 'localized' | 'asSent' = 'localized',
): FavoriteTarget | null {
  if (!record?.equipment_id) return null
  const isLocalized = names === 'localized'
  const name = isLocalized ? localizedEquipmentName(record) : record.name
  const parent = record.__parent_equipment_id || record.parent_equipment_id || null
  return {
    target_type: 'equipment',
    target_id: record.equipment_id,
    target_title: name || record.equipment_id,
    target_metadata: {
      equipment_id: record.equipment_id,
      name: name || '',
      status: record.status || '',
      location_name: equipmentPlace(record),
      type: (isLocalized ? localizedEquipmentType(record) : record.type) || '',
      is_component: record.is_component ?? 0,
      parent_equipment_id: parent,
      __parent_equipment_id: parent,
      __is_structure_child:
        record.__is_structure_child === true || parent !== null || Number(record.is_component) === 1,
    },
  }
}

/** What the server says of a record. `favorite_id` names the favourite when it is to be removed. */
type FavoriteMark = Pick<FavoriteState, 'is_favorited' | 'favorite_id'>

type Marked = Pick<FavoriteTarget, 'target_type' | 'target_id'>

/** Two stars with the same key are about the same record. */
const keyOf = (target: Marked | null) => (target ? `${target.target_type} ${target.target_id}` : '')

async function readFavorite({ target_type, target_id }: Marked): Promise<FavoriteMark> {
  const reply = await checkFavorite(target_type, target_id)
  return { is_favorited: Boolean(reply?.is_favorited), favorite_id: reply?.favorite_id ?? null }
}

interface FavoriteTexts {
  added: string
  removed: string
}

/** Adds or removes a favourite and tells so; answers what the server says then, or null after a failure. */
function useSwitch(texts?: FavoriteTexts) {
  const write = useSureWrite<FavoriteMark>()
  return async (target: FavoriteTarget, before: FavoriteMark): Promise<FavoriteMark | null> => {
    // Without an id there is nothing to remove: adding it again brings one.
    const id = before.is_favorited && before.favorite_id
    const wanted = !id
    let after: FavoriteMark
    try {
      after = await write(
        `${keyOf(target)} ${wanted}`,
        async () => {
          await (id ? orGone(removeFavorite(id)) : addFavorite(target))
          // Changed it is, whether or not the server can tell its id now.
          return readFavorite(target).catch(() => ({ is_favorited: wanted, favorite_id: null }))
        },
        async () => {
          const now = await readFavorite(target)
          return now.is_favorited === wanted ? now : undefined
        },
      )
    } catch (error) {
      tellFailure(error)
      return null
    }
    const text = wanted
      ? (texts?.added ?? translate('workbench.favorite.added'))
      : (texts?.removed ?? translate('workbench.favorite.removed'))
    toast(text, { icon: 'success' })
    return after
  }
}

function tellFailure(error: unknown): void {
  writeLog('warn', 'composables/equipment/favorite', '[Favorite] not changed:', error)
  const server = isRefusal(statusOf(error))
  toast(failureText(error, translate('common.loadFailed'), { server }))
}

type FavoriteScreen = Events['workbench-favorite-changed']['source']

/** Lets every other star of the record, and the lists of favourites, follow a change. */
function announceFavorite(target: Marked, mark: FavoriteMark, source?: FavoriteScreen): void {
  const { target_type, target_id } = target
  const { is_favorited, favorite_id } = mark
  const version = touch('kalvio_workbench_favorite_refresh_version')
  emit('workbench-favorite-changed', {
    target_type,
    target_id,
    is_favorited,
    favorite_id,
    version,
    source,
  })
}

export interface Favorite {
  /** Follows the shown record by itself, and every other star of that record. */
  state: ComputedRef<FavoriteState>
  /** A second tap while the first one is on its way does nothing. */
  toggle(): Promise<void>
}

export interface FavoriteOptions {
  texts?: FavoriteTexts
  /** The screen's name, by which its list of favourites tells its own changes from others'. */
  source?: FavoriteScreen
}

export function useFavorite(target: () => FavoriteTarget | null, options: FavoriteOptions = {}): Favorite {
  const { texts, source } = options
  const shown = () => keyOf(target())
  const switching = useBusy()
  const change = useSwitch(texts)
  const read = useLoad(async (of: Marked) => ({ of: keyOf(of), mark: await readFavorite(of) }), {
    about: shown,
  })

  watch(
    shown,
    () => {
      const wanted = target()
      if (wanted) void read.load(wanted)
      else read.clear()
    },
    { immediate: true },
  )
  useBus('workbench-favorite-changed', ({ is_favorited, favorite_id, ...changedOne }) => {
    const of = keyOf(changedOne)
    if (of !== shown()) return
    // What is on its way was asked before the change.
    read.clear()
    read.set({ of, mark: { is_favorited, favorite_id } })
  })

  const mark = computed(() => {
    const known = read.value.value
    return known?.of === shown() ? known.mark : undefined
  })

  return {
    state: computed(() => ({
      ...(mark.value ?? { is_favorited: false, favorite_id: null }),
      loading: switching.busy.value || (Boolean(shown()) && read.loading.value),
    })),
    async toggle() {
      const wanted = target()
      if (!wanted) return
      await switching.run(async () => {
        // Whether it is a favourite has to be known: else a tap that means "remove" would add it again.
        const before = mark.value ?? (await readFavorite(wanted).catch(tellFailure))
        const after = before && (await change(wanted, before))
        if (after) announceFavorite(wanted, after, source)
      })
    },
  }
}
