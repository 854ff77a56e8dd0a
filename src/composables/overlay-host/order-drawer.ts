/** The order drawer of a screen: which order or group it shows, and what its buttons do. */
import { computed, readonly, ref, shallowRef } from 'vue'
import { resolveRecordId, resubmit, withdraw } from '@/composables/approvals'
import { useBusy } from '@/composables/busy'
import { useFavorite, orderTarget } from '@/composables/favorite'
import { useLatest } from '@/composables/latest'
import { canViewSop, useSop } from '@/composables/sop'
import * as pages from '@/platform/pages'
import { toast } from '@/platform/toast'
import type { FavoriteState, FavoriteTarget, HierarchyGroup, WorkOrder } from '@/types'
import { translate } from '@/utils/i18n'
import { localizedEquipmentName } from '@/utils/localized-record'
import { writeLog } from '@/utils/log'
import {
  findGroup,
  groupTitle,
  isGroup,
  mayStart,
  placeholderGroup,
  type GroupMeta,
  type OrderRecord,
} from '@/utils/orders'
import { openDetail, openGroupList, startWork, type StartAction } from './starts'

export interface OrderDrawerOptions {
  /** Names the screen to the inspection that it opens. */
  origin: string
  /** Fetches an order by its row; left out, the row itself is shown. */
  loadOrder?(row: WorkOrder): Promise<WorkOrder | null>
  /** Fetches a group, or answers null when there is none. */
  loadGroup?(id: string): Promise<HierarchyGroup | null>
  /** A group that isn't found is shown as its card knew it; else it counts as failed. */
  placeholder?: boolean
  canStart?(record: OrderRecord): boolean
  start?: StartAction
  /** What a tap on an order of a group does; by default its detail opens above the drawer. */
  openChild?(order: WorkOrder): unknown
  /** What happens to the drawer when the list or the detail opens: it hides and keeps its record, or it closes. */
  onLeave?: 'hide' | 'close' | 'stay'
  openList?(): void
  features?: Partial<Record<'sop' | 'star' | 'material' | 'approvals', boolean>>
  /** The equipment name that a favourite keeps. */
  names?: 'localized' | 'asSent'
  /** Reloads the screen's own data after an approval or booked materials. */
  reload?(): unknown
  /** After booked materials: the material drawer stays and the screen reloads, or it goes. */
  materialSaved?: 'refresh' | 'hide'
  starChanged?(target: FavoriteTarget, state: FavoriteState): unknown
  texts?: {
    /** Text key told when an order has no id; null says nothing. */
    missingId?: string | null
    loadFailed?: string
    approval?: Partial<ApprovalTexts>
  }
}

interface ApprovalTexts {
  notFound: string
  noRecord: string
  lookupFailed: string
  withdrawn: string
  withdrawFailed: string
  resubmitted: string
  resubmitFailed: string
}
const approvalTexts: ApprovalTexts = {
  notFound: '未找到对应的审批记录',
  noRecord: '未找到审批记录',
  lookupFailed: '查询审批记录失败',
  withdrawn: '已撤回审批',
  withdrawFailed: '撤回审批失败',
  resubmitted: '已重新提交',
  resubmitFailed: '重新提交失败',
}

const warn = (...parts: unknown[]) => writeLog('warn', 'composables/overlay-host', '[Overlay]', ...parts)

export type OrderDrawer = ReturnType<typeof useOrderDrawer>

export function useOrderDrawer(options: OrderDrawerOptions) {
  const {
    origin,
    loadOrder,
    loadGroup = findGroup,
    placeholder = true,
    canStart = mayStart,
    start = startWork(origin),
    openChild = openDetail,
    onLeave = 'hide',
    openList = openGroupList,
    reload,
    materialSaved = 'refresh',
  } = options
  const features = { sop: true, star: true, material: true, approvals: true, ...options.features }
  const texts = { missingId: 'home.workOrderIdMissing', loadFailed: 'common.loadFailed', ...options.texts }
  const approval = { ...approvalTexts, ...options.texts?.approval }

  const visible = ref(false)
  const materialVisible = ref(false)
  const loading = ref(false)
  const record = shallowRef<OrderRecord | null>(null)
  const latest = useLatest()
  const sop = useSop()
  const starting = useBusy()
  const approving = useBusy()

  const nameOf = (order: WorkOrder) =>
    options.names === 'asSent' ? order.equipment_name : localizedEquipmentName(order)
  const star = useFavorite(
    () => (visible.value && features.star ? orderTarget(record.value, nameOf) : null),
    {
      changed: options.starChanged,
    },
  )

  const tellMissing = () => {
    if (texts.missingId) toast(translate(texts.missingId))
  }

  function close(): void {
    latest.drop()
    visible.value = materialVisible.value = loading.value = false
    record.value = null
    sop.close()
    void star.refresh()
  }

  function leave(): void {
    if (onLeave === 'close') close()
    else if (onLeave === 'hide') visible.value = false
  }

  /** Shows `first` at once and what `load` brings when it has come. */
  async function show<R extends OrderRecord>(first: R, load?: () => Promise<R | null>): Promise<void> {
    const isCurrent = latest.start()
    sop.close()
    materialVisible.value = false
    record.value = first
    visible.value = true
    loading.value = Boolean(load)
    if (load) {
      try {
        const loaded = await load()
        if (!isCurrent()) return
        if (!loaded) throw new Error('not found')
        record.value = loaded
      } catch (error) {
        if (!isCurrent()) return
        warn('not loaded:', error)
        close()
        toast(translate(texts.loadFailed))
        return
      }
      loading.value = false
    }
    await star.refresh()
  }

  async function showOrder(row: WorkOrder): Promise<void> {
    if (loadOrder && !row.work_order_id) return tellMissing()
    await show(row, loadOrder && (() => loadOrder(row)))
  }

  async function showGroup(id: string, { title = '', meta = {} }: { title?: string; meta?: GroupMeta } = {}) {
    if (!id) return
    const known = placeholderGroup(id, title, meta)
    await show<HierarchyGroup>(known, async () => (await loadGroup(id)) ?? (placeholder ? known : null))
  }

  /** Opens what a list card stands for. */
  const showRecord = (row: OrderRecord): Promise<void> =>
    isGroup(row)
      ? showGroup(row.hierarchy_group_id, { title: groupTitle(row, { plan: true }), meta: row })
      : showOrder(row)

  const startable = computed(() => Boolean(record.value) && canStart(record.value!))

  async function startShown(): Promise<void> {
    const shown = record.value
    if (!shown || !startable.value) return
    await starting.run(async () => {
      // The user may have closed the drawer, or opened another record, while it started.
      if ((await start(shown)) && record.value === shown) close()
    })
  }

  /** Runs an approval action on the shown record; its failure is told and leaves the drawer as it is. */
  async function approve(act: (shown: OrderRecord) => Promise<boolean>, done: string, failed: string) {
    const shown = record.value
    if (!shown) return
    await approving.run(async () => {
      try {
        if (!(await act(shown))) {
          toast(approval.noRecord)
          return
        }
      } catch (error) {
        warn(failed, error)
        toast(failed)
        return
      }
      toast(done, { icon: 'success' })
      if (record.value === shown) close()
      await reload?.()
    })
  }

  return {
    visible: readonly(visible),
    materialVisible: readonly(materialVisible),
    loading: readonly(loading),
    record,
    favorite: star.state,
    sop: sop.viewer,
    features,
    startable,
    showsSop: computed(() => Boolean(record.value) && features.sop && canViewSop()),
    showOrder,
    showGroup,
    showRecord,
    close,
    closeSop: sop.close,
    toggleFavorite: star.toggle,
    refreshFavorite: star.refresh,
    start: startShown,
    starting: starting.busy,

    async viewSop(): Promise<void> {
      const shown = record.value
      if (!shown) return
      if (isGroup(shown)) {
        await sop.openGroup(shown.work_orders ?? [], shown.hierarchy_group_id)
        return
      }
      await sop.openOrder(shown, {
        complete: (full) => {
          if (record.value === shown) record.value = full
        },
      })
    },
    viewDetail(): void {
      const order = record.value as WorkOrder | null
      if (!order?.work_order_id) return tellMissing()
      leave()
      void openDetail(order)
    },
    viewChild(order: WorkOrder): void {
      if (order.work_order_id) void openChild(order)
      else tellMissing()
    },
    viewList(): void {
      leave()
      openList()
    },

    openMaterial(): void {
      if (!isGroup(record.value)) return
      visible.value = false
      materialVisible.value = true
    },
    closeMaterial(): void {
      materialVisible.value = false
      if (record.value) visible.value = true
    },
    async materialBooked(): Promise<void> {
      if (materialSaved === 'hide') {
        materialVisible.value = false
        return
      }
      await reload?.()
      // A new record object makes the drawer read the materials again.
      if (isGroup(record.value)) record.value = { ...record.value }
    },

    async viewApproval(): Promise<void> {
      const shown = record.value
      if (!shown) return
      await approving.run(async () => {
        try {
          const id = await resolveRecordId(shown)
          if (id) await pages.push('approval-detail', { id })
          else toast(approval.notFound)
        } catch (error) {
          warn('approval not found:', error)
          toast(approval.lookupFailed)
        }
      })
    },
    withdrawApproval: () => approve(withdraw, approval.withdrawn, approval.withdrawFailed),
    resubmitApproval: () => approve(resubmit, approval.resubmitted, approval.resubmitFailed),
  }
}
