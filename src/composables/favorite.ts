/** The star on a work order, a group or an equipment. */
import { ref, type Ref } from 'vue'
import { emit } from '@/platform/bus'
import { toast } from '@/platform/toast'
import type { Equipment, Events, FavoriteState, FavoriteTarget, WorkOrder } from '@/types'
import { addFavorite, checkFavorite, removeFavorite } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { touch } from '@/utils/markers'
import { isGroup, type OrderRecord } from '@/records/orders'
import { useLatest } from './latest'
import { useBus } from './screen'

export const noFavorite = (): FavoriteState => ({ is_favorited: false, favorite_id: null, loading: false })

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

export function equipmentTarget(record: Equipment | null): FavoriteTarget | null {
  if (!record?.equipment_id) return null
  const parent = record.__parent_equipment_id || record.parent_equipment_id || null
  return {
    target_type: 'equipment',
    target_id: record.equipment_id,
    target_title: record.name || record.equipment_id,
    target_metadata: {
      equipment_id: record.equipment_id,
      name: record.name || '',
      status: record.status || '',
      location_name: record.location_name || record.location || '',
      type: record.type || '',
      is_component: record.is_component ?? 0,
      parent_equipment_id: parent,
      __parent_equipment_id: parent,
      __is_structure_child:
        record.__is_structure_child === true || parent !== null || Number(record.is_component) === 1,
    },
  }
}

/** What the server says; not a favourite when it can't be asked. */
export async function readFavorite(target: FavoriteTarget): Promise<FavoriteState> {
  try {
    const reply = await checkFavorite(target.target_type, target.target_id)
    return {
      is_favorited: Boolean(reply?.is_favorited),
      favorite_id: reply?.favorite_id ?? null,
      loading: false,
    }
  } catch (error) {
    writeLog('warn', 'composables/favorite', '[Favorite] not read:', error)
    return noFavorite()
  }
}

export interface FavoriteTexts {
  added: string
  removed: string
}

/** Adds or removes the favourite and tells so; answers what the server says then, or null after a failure. */
export async function switchFavorite(
  target: FavoriteTarget,
  state: FavoriteState,
  texts?: FavoriteTexts,
): Promise<FavoriteState | null> {
  try {
    // Without an id there is nothing to remove: adding it again brings one.
    const id = state.is_favorited && state.favorite_id
    await (id ? removeFavorite(id) : addFavorite(target))
    const text = id
      ? (texts?.removed ?? translate('workbench.favorite.removed'))
      : (texts?.added ?? translate('workbench.favorite.added'))
    toast(text, { icon: 'success' })
  } catch (error) {
    writeLog('warn', 'composables/favorite', '[Favorite] not changed:', error)
    toast(translate('common.loadFailed'))
    return null
  }
  return readFavorite(target)
}

type FavoriteScreen = Events['workbench-favorite-changed']['source']

/** Lets the other screens that show favourites follow a change made on this one. */
export function announceFavorite(source: FavoriteScreen, target: FavoriteTarget, state: FavoriteState): void {
  const { target_type, target_id } = target
  const { is_favorited, favorite_id } = state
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
  state: Ref<FavoriteState>
  /** Reads the state of the record that is shown now. */
  refresh(): Promise<void>
  /** Does nothing while the state is on its way. */
  toggle(): Promise<void>
}

export interface FavoriteOptions {
  texts?: FavoriteTexts
  /** After a change, also when another record is shown by then. */
  changed?(target: FavoriteTarget, state: FavoriteState): unknown
  /** The name under which the screen tells the others of its changes, and hears of theirs. */
  source?: FavoriteScreen
}

export function useFavorite(target: () => FavoriteTarget | null, options: FavoriteOptions = {}): Favorite {
  const { texts, changed, source } = options
  const state = ref(noFavorite())
  const latest = useLatest()
  /** The record that the state is about. */
  let known: FavoriteTarget | null = null

  const isSame = (one: FavoriteTarget | null, other: Pick<FavoriteTarget, 'target_type' | 'target_id'>) =>
    one?.target_type === other.target_type && one.target_id === other.target_id

  if (source) {
    useBus('workbench-favorite-changed', (change) => {
      if (change.source === source || !isSame(target(), change)) return
      latest.drop()
      const { is_favorited, favorite_id } = change
      state.value = { is_favorited, favorite_id, loading: false }
    })
  }

  return {
    state,
    async refresh() {
      const wanted = target()
      const isCurrent = latest.start()
      const before = wanted && isSame(known, wanted) ? state.value : noFavorite()
      known = wanted
      state.value = { ...before, loading: Boolean(wanted) }
      if (!wanted) return
      const read = await readFavorite(wanted)
      if (latest.isLast(isCurrent)) state.value = isCurrent() ? read : noFavorite()
    },
    async toggle() {
      const wanted = target()
      if (!wanted || state.value.loading) return
      const before = state.value
      const isCurrent = latest.start()
      state.value = { ...before, loading: true }
      const after = await switchFavorite(wanted, before, texts)
      if (latest.isLast(isCurrent)) state.value = isCurrent() ? (after ?? before) : noFavorite()
      if (!after) return
      await changed?.(wanted, after)
      if (source) announceFavorite(source, wanted, after)
    },
  }
}
