/** The equipment popup of a screen: which equipment it shows, its history, and what its buttons do. */
import { computed, readonly, ref, shallowReactive, shallowRef } from 'vue'
import { useEquipmentDeletion } from '@/composables/delete-equipment'
import { equipmentTarget, useFavorite, type FavoriteOptions } from '@/composables/favorite'
import { useLatest } from '@/composables/latest'
import { usePagedList } from '@/composables/paged-list'
import { useBus } from '@/composables/screen'
import { preview } from '@/platform/images'
import { openMap } from '@/platform/location'
import * as pages from '@/platform/pages'
import { toast } from '@/platform/toast'
import type { Equipment, LocalizedEquipment, WorkOrder } from '@/types'
import {
  getEquipment,
  getEquipmentHistorySummary,
  getEquipmentMaintenanceHistory,
  getEquipmentRepairHistory,
  getEquipmentSpareUsageHistory,
} from '@/utils/api'
import { translate } from '@/utils/i18n'
import { localizeEquipmentRecord } from '@/records/localized-record'
import { writeLog } from '@/utils/log'
import { can, requirePermission } from '@/utils/permissions'
import { hasMoreRows, readList } from '@/utils/replies'
import { resolveFileUrl } from '@/utils/server-address'

export type HistoryTab = 'maintenance' | 'repair' | 'spare'
export type HistoryRow = Record<string, unknown>

export interface EquipmentPopupOptions {
  /** False leaves out new inspections, editing and deletion. */
  full?: boolean
  /** An order of the history opens above the popup; else it takes the popup's place. */
  rowKeepsPopup?: boolean
  /** So does a reported fault take it, which else lies above. */
  repairHidesPopup?: boolean
  /** Open the form, and the screen that fills in components; the popup is closed by then. */
  edit?(equipment_id: string): unknown
  generate?(equipment_id: string): unknown
  closed?(): void
  repaired?(): unknown
  deleted?(): unknown
}

const pageSize = 10
const requests = {
  maintenance: getEquipmentMaintenanceHistory,
  repair: getEquipmentRepairHistory,
  spare: getEquipmentSpareUsageHistory,
}

const warn = (...parts: unknown[]) => writeLog('warn', 'composables/overlay-host', '[Equipment]', ...parts)

export function useEquipmentPopup(
  options: EquipmentPopupOptions,
  /** Shows an order or a group of the history. */
  openOrder: (row: WorkOrder) => unknown,
  starOptions?: FavoriteOptions,
) {
  const {
    full = true,
    edit = (equipment_id) => pages.push('equipment-edit', { equipment_id }),
    generate = (equipment_id) => pages.push('equipment-generate', { equipment_id }),
  } = options

  const visible = ref(false)
  const repairing = ref(false)
  const repairFor = shallowRef<LocalizedEquipment | null>(null)
  /** Changed in place when its full record comes: a new object would close the popup's menus. */
  const equipment = shallowRef<LocalizedEquipment | null>(null)
  /** The equipment above the shown component, the nearest last. */
  const above = shallowRef<LocalizedEquipment[]>([])
  const latest = useLatest()

  const star = useFavorite(() => (visible.value ? equipmentTarget(equipment.value) : null), starOptions)

  // ── History ─────────────────────────────────────────────────────────────────────────────────────────────────

  /** Counts and dates of each tab; empty until the server has told them. */
  const summary = shallowRef<Record<string, unknown>>({})
  const summaryLoading = ref(false)
  const historyOf = (tab: HistoryTab) =>
    usePagedList<HistoryRow>({
      about: () => equipment.value?.equipment_id,
      async load(page) {
        const id = equipment.value?.equipment_id
        if (!id) return { rows: [], more: false }
        const reply = await requests[tab](id, { page, page_size: pageSize })
        const rows = readList<HistoryRow>(reply)
        return { rows, more: hasMoreRows(reply, rows, page, pageSize) }
      },
      failed(error) {
        warn('history not loaded:', error)
        return null
      },
    })
  const history = {
    maintenance: historyOf('maintenance'),
    repair: historyOf('repair'),
    spare: historyOf('spare'),
  }

  /** A tab that has its rows is not asked for again. */
  async function showTab(tab: HistoryTab): Promise<void> {
    const { rows, loading, load } = history[tab]
    if (equipment.value?.equipment_id && !rows.value.length && !loading.value) await load()
  }

  async function loadSummary(id: string, isCurrent: () => boolean): Promise<void> {
    summaryLoading.value = true
    const reply = await getEquipmentHistorySummary(id).catch((error) => warn('summary not loaded:', error))
    if (!latest.isLast(isCurrent)) return
    summaryLoading.value = false
    if (isCurrent()) summary.value = { ...reply }
  }

  function clearHistory(): void {
    summary.value = {}
    summaryLoading.value = false
    for (const tab of Object.values(history)) tab.clear()
  }

  // ── The shown equipment ─────────────────────────────────────────────────────────────────────────────────────

  async function completeRecord(shown: LocalizedEquipment, isCurrent: () => boolean): Promise<void> {
    try {
      const reply = await getEquipment(shown.equipment_id)
      if (!reply?.equipment_id || !isCurrent()) return
      const kept = ['health_score', 'gps_latitude', 'gps_longitude', 'image_url'] as const
      const known = Object.fromEntries(kept.map((field) => [field, reply[field] ?? shown[field] ?? null]))
      Object.assign(shown, localizeEquipmentRecord({ ...reply, ...known }))
    } catch (error) {
      warn('full record not loaded:', error)
    }
  }

  /** Shows at once what is known, and fills in the rest as it comes. */
  async function present(record: LocalizedEquipment): Promise<void> {
    const isCurrent = latest.start()
    clearHistory()
    const shown = shallowReactive(record)
    equipment.value = shown
    visible.value = true
    await Promise.all([
      completeRecord(shown, isCurrent),
      star.refresh(),
      loadSummary(shown.equipment_id, isCurrent),
      showTab('maintenance'),
    ])
  }

  async function show(record: Equipment): Promise<void> {
    above.value = []
    await present(localizeEquipmentRecord(record))
  }

  function closeRepair(): void {
    repairing.value = false
    repairFor.value = null
  }

  function close(): void {
    latest.drop()
    visible.value = false
    equipment.value = null
    above.value = []
    clearHistory()
    void star.refresh()
    options.closed?.()
  }

  async function showChild(child: Equipment): Promise<void> {
    const parent = equipment.value
    const equipment_id = String(child.equipment_id || child.id || '').trim()
    if (!equipment_id || !parent) return
    above.value = [...above.value, parent]
    await present(localizeEquipmentRecord({ ...child, equipment_id }))
  }

  async function showParent(): Promise<void> {
    const parent = above.value.at(-1)
    if (!parent) return
    above.value = above.value.slice(0, -1)
    await present(parent)
  }

  useBus('locale-changed', () => {
    const shown = equipment.value
    if (shown) Object.assign(shown, localizeEquipmentRecord({ ...shown }))
  })

  // ── Ways out ────────────────────────────────────────────────────────────────────────────────────────────────

  /** Leaves for another screen with the shown equipment; the popup closes first. */
  function leaveFor(right: string, refusal: string, open: (shown: LocalizedEquipment) => unknown): void {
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
      await options.deleted?.()
    },
  })

  return {
    visible: readonly(visible),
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
    summary,
    summaryLoading: readonly(summaryLoading),
    history,
    showTab,
    show,
    close,
    showChild,
    showParent,

    openRow(row: HistoryRow): void {
      if (!row.work_order_id) return
      if (!options.rowKeepsPopup) close()
      openOrder(row as WorkOrder)
    },
    openMap(): void {
      const { gps_latitude: latitude, gps_longitude: longitude, name } = equipment.value ?? {}
      if (!latitude || !longitude) {
        toast(translate('equipment.noGpsCoordinates'))
        return
      }
      openMap({
        latitude: Number(latitude),
        longitude: Number(longitude),
        name: name || '设备位置',
        zoom: 18,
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
      leaveFor('workorder:create', 'common.noPermission', ({ equipment_id, name }) =>
        pages.push('inspection-create', { equipment_id, equipment_name: name ?? '' }),
      ),
    remove: () => deletion.remove(equipment.value),

    repairing: readonly(repairing),
    repairFor,
    /** Reports a fault without an equipment chosen yet. */
    report(): void {
      repairFor.value = null
      repairing.value = true
    },
    repair(): void {
      const shown = equipment.value
      if (!shown?.equipment_id) {
        toast(translate('common.loadFailed'))
        return
      }
      repairFor.value = shown
      repairing.value = true
      if (options.repairHidesPopup) close()
    },
    closeRepair,
    async repaired(): Promise<void> {
      closeRepair()
      if (visible.value) close()
      await options.repaired?.()
    },
  }
}
