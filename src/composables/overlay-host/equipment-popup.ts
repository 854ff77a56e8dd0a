/** The equipment popup of a screen: which equipment it shows, its history, and what its buttons do. */
import { computed, readonly, ref, shallowReactive, shallowRef, toRaw } from 'vue'
import { useEquipmentDeletion } from '@/composables/delete-equipment'
import { equipmentTarget, useFavorite } from '@/composables/favorite'
import { useLatest } from '@/composables/latest'
import { usePagedList } from '@/composables/paged-list'
import { useBus, useTimer } from '@/composables/screen'
import { preview } from '@/platform/images'
import { openMap } from '@/platform/location'
import * as pages from '@/platform/pages'
import { toast } from '@/platform/toast'
import type { Equipment, FavoriteState, FavoriteTarget, LocalizedEquipment, WorkOrder } from '@/types'
import {
  getEquipment,
  getEquipmentHistorySummary,
  getEquipmentMaintenanceHistory,
  getEquipmentRepairHistory,
  getEquipmentSpareUsageHistory,
} from '@/utils/api'
import { translate } from '@/utils/i18n'
import { localizeEquipmentRecord } from '@/utils/localized-record'
import { writeLog } from '@/utils/log'
import { can, requirePermission } from '@/utils/permissions'
import { hasMoreRows, readList } from '@/utils/replies'
import { resolveFileUrl } from '@/utils/server-address'

export type HistoryTab = 'maintenance' | 'repair' | 'spare'
export type HistoryRow = Record<string, unknown>

export interface EquipmentPopupOptions {
  /** The record as the popup shows it; by default in the user's language, and again after a change of language. */
  localize?(record: Equipment): LocalizedEquipment
  /** The full record: fetched before the history, beside it, or not at all. */
  detail?: 'first' | 'beside' | 'none'
  /** The history is asked for only after this time. */
  historyDelay?: number
  /** The user may move to components, create inspections, edit and delete. */
  full?: boolean
  /** A component is shown as the tree knows it, not fetched. */
  childFromTree?(child: Equipment, parent: Equipment): Equipment
  /** The popup stays open beneath an order opened from the history. */
  rowKeepsPopup?: boolean
  /** A reported repair takes the place of the popup instead of lying above it. */
  repairHidesPopup?: boolean
  opening?(): void
  closed?(): void
  repaired?(): unknown
  deleted?(): unknown
  starChanged?(target: FavoriteTarget, state: FavoriteState): unknown
  /** Shows an order or a group of the history. */
  openOrder(row: WorkOrder): unknown
}

const pageSize = 10
const requests = {
  maintenance: getEquipmentMaintenanceHistory,
  repair: getEquipmentRepairHistory,
  spare: getEquipmentSpareUsageHistory,
}
const noSummary = () => ({ maintenance_summary: null, repair_summary: null, spare_usage_summary: null })

const warn = (...parts: unknown[]) => writeLog('warn', 'composables/overlay-host', '[Equipment]', ...parts)

export type EquipmentPopup = ReturnType<typeof useEquipmentPopup>

export function useEquipmentPopup(options: EquipmentPopupOptions) {
  const { localize = localizeEquipmentRecord, detail = 'first', historyDelay = 0, full = true } = options

  const visible = ref(false)
  const repairing = ref(false)
  const repairFor = shallowRef<LocalizedEquipment | null>(null)
  /** Changed in place when its full record comes: a new object would close the popup's menus. */
  const equipment = shallowRef<LocalizedEquipment | null>(null)
  /** The equipment above the shown component, the nearest last. */
  const above = shallowRef<LocalizedEquipment[]>([])
  const latest = useLatest()
  const timer = useTimer()

  const star = useFavorite(() => (visible.value ? equipmentTarget(equipment.value) : null), {
    changed: options.starChanged,
  })

  // ── History ─────────────────────────────────────────────────────────────────────────────────────────────────

  const summary = shallowRef<Record<string, unknown>>(noSummary())
  const summaryLoading = ref(false)
  const historyOf = (tab: HistoryTab) =>
    usePagedList<HistoryRow>({
      onFail: 'keep',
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
  const tabs = Object.values(history)

  /** A tab that has its rows is not asked for again. */
  async function showTab(tab: HistoryTab): Promise<void> {
    if (equipment.value?.equipment_id && !history[tab].rows.value.length) await history[tab].reset()
  }

  async function loadHistory(isCurrent: () => boolean): Promise<void> {
    const id = equipment.value?.equipment_id
    if (!id) return
    summaryLoading.value = true
    try {
      const reply = await getEquipmentHistorySummary(id)
      if (isCurrent() && reply) summary.value = { ...noSummary(), ...reply }
    } catch (error) {
      warn('summary not loaded:', error)
    }
    if (!isCurrent()) return
    summaryLoading.value = false
    await showTab('maintenance')
  }

  function clearHistory(): void {
    summary.value = noSummary()
    summaryLoading.value = false
    for (const tab of tabs) tab.clear()
  }

  // ── The shown equipment ─────────────────────────────────────────────────────────────────────────────────────

  async function completeRecord(shown: LocalizedEquipment, isCurrent: () => boolean): Promise<void> {
    try {
      const reply = await getEquipment(shown.equipment_id)
      if (!reply || !isCurrent()) return
      const kept = ['health_score', 'gps_latitude', 'gps_longitude', 'image_url'] as const
      const known = Object.fromEntries(kept.map((field) => [field, reply[field] ?? shown[field] ?? null]))
      Object.assign(shown, localize({ ...reply, ...known }))
    } catch (error) {
      warn('full record not loaded:', error)
    }
  }

  /** Shows the record, then fills in its star, its full record and its history. */
  async function present(record: LocalizedEquipment): Promise<void> {
    const isCurrent = latest.start()
    clearHistory()
    const shown = shallowReactive(record)
    equipment.value = shown
    visible.value = true
    const completed = detail === 'none' ? undefined : completeRecord(shown, isCurrent)
    const starred = star.refresh()
    if (detail === 'first') await Promise.all([completed, starred])
    if (!isCurrent()) return
    if (historyDelay) timer.after(historyDelay, () => void (isCurrent() && loadHistory(isCurrent)))
    else await loadHistory(isCurrent)
  }

  async function show(record: Equipment): Promise<void> {
    options.opening?.()
    above.value = []
    await present(localize(record))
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
    const id = String(child.equipment_id || child.id || '').trim()
    if (!id || !parent) return
    closeRepair()
    const isCurrent = latest.start()
    clearHistory()
    const found = options.childFromTree
      ? options.childFromTree(child, parent)
      : await getEquipment(id).catch((error: unknown) => warn('component not loaded:', error))
    if (!isCurrent()) return
    const record = localize(found?.equipment_id ? found : child)
    if (!record.equipment_id) {
      toast(translate('common.loadFailed'))
      return
    }
    if (parent.equipment_id) above.value = [...above.value, parent]
    await present(record)
  }

  async function showParent(): Promise<void> {
    const parent = above.value.at(-1)
    if (!parent?.equipment_id) return
    closeRepair()
    above.value = above.value.slice(0, -1)
    await present(toRaw(parent))
  }

  if (!options.localize) {
    useBus('locale-changed', () => {
      const shown = equipment.value
      if (shown) Object.assign(shown, localizeEquipmentRecord({ ...shown }))
    })
  }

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
    refreshFavorite: star.refresh,
    hasParent: computed(() => above.value.length > 0),
    full,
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
    imageUrl: resolveFileUrl,

    openRow(row: HistoryRow): void {
      if (!row.work_order_id) return
      if (!options.rowKeepsPopup) close()
      options.openOrder(row as WorkOrder)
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
      leaveFor('equipment:update', 'equipment.noUpdatePermission', ({ equipment_id }) =>
        pages.push('equipment-edit', { equipment_id }),
      ),
    generate: () =>
      leaveFor('equipment:generate_components', 'equipment.noGeneratePermission', ({ equipment_id }) =>
        pages.push('equipment-generate', { equipment_id }),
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
