/** The equipment popup of a screen: which equipment it shows, its history, and what its buttons do. */
import { computed, readonly, ref, shallowRef } from 'vue'
import { useEquipmentDeletion } from '@/composables/equipment/delete-equipment'
import { equipmentTarget, useFavorite, type FavoriteOptions } from '@/composables/equipment/favorite'
import { useLatest } from '@/composables/reading/latest'
import { useLoad } from '@/composables/reading/load'
import { usePagedList } from '@/composables/reading/paged-list'
import { useReload } from '@/composables/reading/reload'
import { preview } from '@/platform/device/images'
import { openMap } from '@/platform/device/location'
import * as pages from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import type { Equipment, WorkOrder } from '@/types'
import {
  getEquipment,
  getEquipmentHistorySummary,
  getEquipmentMaintenanceHistory,
  getEquipmentRepairHistory,
  getEquipmentSpareUsageHistory,
} from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { localizedEquipmentName } from '@/records/localized-record'
import { can, requirePermission } from '@/utils/permissions'
import { statusOf } from '@/utils/server/failure'
import { resolveFileUrl } from '@/utils/session/server-address'

export type HistoryTab = 'maintenance' | 'repair' | 'spare'
export type HistoryRow = Record<string, unknown>

export interface EquipmentPopupOptions {
  /** False leaves out new inspections, editing and deletion. */
  full?: boolean
  /** An order of the history opens above the popup; else it takes the popup's place. */
  rowKeepsPopup?: boolean
  /** The names that a favourite keeps. */
  names?: 'localized' | 'asSent'
  /** Open the form, and the screen that fills in components; the popup is closed by then. */
  edit?(equipment_id: string): unknown
  generate?(equipment_id: string): unknown
  closed?(): void
  deleted?(equipment: Equipment): unknown
}

interface PopupHost {
  /** Shows an order or a group of the history. */
  openOrder(row: WorkOrder): unknown
  reportFault(equipment: Equipment): unknown
  star?: FavoriteOptions
}

const requests = {
  maintenance: getEquipmentMaintenanceHistory,
  repair: getEquipmentRepairHistory,
  spare: getEquipmentSpareUsageHistory,
}

/** The full record beside what a list or a map knew already. */
const joined = (listed: Equipment, full: Equipment): Equipment => ({
  ...listed,
  ...full,
  health_score: full.health_score ?? listed.health_score,
  gps_latitude: full.gps_latitude ?? listed.gps_latitude,
  gps_longitude: full.gps_longitude ?? listed.gps_longitude,
  image_url: full.image_url ?? listed.image_url,
})

export function useEquipmentPopup(options: EquipmentPopupOptions, host: PopupHost) {
  const {
    full = true,
    edit = (equipment_id) => pages.push('equipment-edit', { equipment_id }),
    generate = (equipment_id) => pages.push('equipment-generate', { equipment_id }),
  } = options

  const id = ref('')
  /** It stands open for an equipment that is still being looked for. */
  const seeks = ref(false)
  const search = useLatest()
  /** The equipment above the shown component, the nearest last. */
  const above = shallowRef<Equipment[]>([])

  const about = () => id.value
  const record = useLoad(
    async (listed: Equipment) => {
      const reply = await getEquipment(listed.equipment_id).catch((error: unknown) => {
        // Who may only see the lists keeps what they have shown.
        if (statusOf(error) === 403) return null
        throw error
      })
      return reply?.equipment_id ? joined(listed, reply) : listed
    },
    { about },
  )
  const equipment = computed(() => (id.value && record.value.value) || null)
  const star = useFavorite(() => equipmentTarget(equipment.value, options.names), host.star)

  // ── History ─────────────────────────────────────────────────────────────────────────────────────────────────

  const summary = useLoad(async () => (await getEquipmentHistorySummary(id.value)) ?? {}, { about })
  const historyOf = (tab: HistoryTab) =>
    usePagedList<HistoryRow>({
      about,
      load: (page) => requests[tab](id.value, { page, page_size: 10 }),
    })
  const history = {
    maintenance: historyOf('maintenance'),
    repair: historyOf('repair'),
    spare: historyOf('spare'),
  }

  /** A tab that has its rows is not asked for again. */
  async function showTab(tab: HistoryTab): Promise<void> {
    const { rows, loading, load } = history[tab]
    if (!id.value) return
    await Promise.all([
      !summary.value.value && !summary.loading.value && summary.load(),
      !rows.value.length && !loading.value && load(),
    ])
  }

  function clearHistory(): void {
    summary.clear()
    for (const tab of Object.values(history)) tab.clear()
  }

  // ── The shown equipment ─────────────────────────────────────────────────────────────────────────────────────

  /** Shows at once what is known, and fills in the rest as it comes. */
  async function present(listed: Equipment): Promise<void> {
    search.drop()
    seeks.value = false
    clearHistory()
    id.value = listed.equipment_id
    record.set(listed)
    await Promise.all([complete(listed), showTab('maintenance')])
  }
  async function complete(listed: Equipment): Promise<void> {
    await record.renew(listed)
    if (id.value !== listed.equipment_id || record.value.value) return
    // It was deleted since the list was read.
    toast(translate('equipment.notFound', { name: localizedEquipmentName(listed) || listed.equipment_id }))
    if (above.value.length) await showParent()
    else close()
  }

  useReload(
    {
      load() {},
      renew() {
        if (!equipment.value) return
        void complete(equipment.value)
        void summary.renew()
        for (const tab of Object.values(history)) if (tab.rows.value.length) void tab.renew()
      },
    },
    { lists: ['work-orders'], id: about, onReturn: true },
  )

  async function show(listed: Equipment): Promise<void> {
    above.value = []
    await present(listed)
  }

  /** Opens at once. Whoever closes it or opens another one has ended the search. `none` tells that there is none. */
  async function seek(find: () => Promise<Equipment | null>, none?: string): Promise<void> {
    close()
    const isCurrent = search.start()
    seeks.value = true
    const found = await find().catch((error: unknown) => {
      writeLog('warn', 'composables/overlay-host', '[Overlay] equipment not found:', error)
    })
    if (!search.isLast(isCurrent)) return
    if (found && isCurrent()) {
      await show(found)
      return
    }
    close()
    toast((found === null && none) || translate('common.loadFailed'))
  }

  function close(): void {
    search.drop()
    seeks.value = false
    id.value = ''
    above.value = []
    record.clear()
    clearHistory()
    options.closed?.()
  }

  async function showChild(child: Equipment): Promise<void> {
    const parent = equipment.value
    const equipment_id = String(child.equipment_id || child.id || '').trim()
    if (!equipment_id || !parent) return
    above.value = [...above.value, parent]
    await present({ ...child, equipment_id })
  }

  async function showParent(): Promise<void> {
    const parent = above.value.at(-1)
    if (!parent) return
    above.value = above.value.slice(0, -1)
    await present(parent)
  }

  // ── Ways out ────────────────────────────────────────────────────────────────────────────────────────────────

  /** Leaves for another screen with the shown equipment; the popup closes first. */
  function leaveFor(right: string, refusal: string, open: (shown: Equipment) => unknown): void {
    const shown = equipment.value
    if (!requirePermission(right, refusal)) return
    if (!shown?.equipment_id) {
      toast(translate('equipment.invalidEquipmentId'))
      return
    }
    close()
    open(shown)
  }

  const deletion = useEquipmentDeletion({
    async done(deleted) {
      if (equipment.value?.equipment_id === deleted.equipment_id) close()
      await options.deleted?.(deleted)
    },
  })

  return {
    visible: computed(() => seeks.value || id.value !== ''),
    seeks: readonly(seeks),
    equipment,
    favorite: star.state,
    toggleFavorite: star.toggle,
    hasParent: computed(() => above.value.length > 0),
    /** Read afresh: the rights may have changed since the popup opened. */
    rights: () => ({
      inspect: full && can('workorder:create'),
      edit: full && can('equipment:update'),
      delete: full && deletion.allowed(),
      generate: can('equipment:generate_components'),
    }),
    /** Counts and dates of each tab; undefined until the server has told them. */
    summary: summary.value,
    history,
    showTab,
    show,
    seek,
    close,
    showChild,
    showParent,

    openRow(row: HistoryRow): void {
      if (!row.work_order_id) return
      if (!options.rowKeepsPopup) close()
      host.openOrder({ ...row, title: row.title || row.work_order_title } as WorkOrder)
    },
    openMap(): void {
      const { gps_latitude: latitude, gps_longitude: longitude } = equipment.value ?? {}
      if (!latitude || !longitude) {
        toast(translate('equipment.noGpsCoordinates'))
        return
      }
      openMap({
        latitude: Number(latitude),
        longitude: Number(longitude),
        name: localizedEquipmentName(equipment.value) || translate('equipment.position'),
      })
    },
    openImage(): void {
      const image = equipment.value?.image_url
      if (image) preview([resolveFileUrl(image)])
      else toast(translate('equipment.noImage'))
    },
    edit: () =>
      leaveFor('equipment:update', 'equipment.noUpdatePermission', ({ equipment_id }) => edit(equipment_id)),
    generate: () =>
      leaveFor('equipment:generate_components', 'equipment.noGeneratePermission', ({ equipment_id }) =>
        generate(equipment_id),
      ),
    inspect: () =>
      leaveFor('workorder:create', 'common.noPermission', (shown) =>
        pages.push('inspection-create', {
          equipment_id: shown.equipment_id,
          equipment_name: localizedEquipmentName(shown),
        }),
      ),
    remove: () => deletion.remove(equipment.value),

    repair(): void {
      if (equipment.value) host.reportFault(equipment.value)
    },
  }
}
