/** The order drawer of a screen: which order or group it shows, and what its buttons do. */
import { computed, readonly, ref, shallowRef } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { orderTarget, useFavorite, type FavoriteOptions } from '@/composables/equipment/favorite'
import { useLoad, type Load } from '@/composables/reading/load'
import { useReload } from '@/composables/reading/reload'
import { canViewSop, useSop } from '@/composables/documents/sop'
import { toast } from '@/platform/messages/toast'
import type { WorkOrder } from '@/types'
import { isRefusal, kindOf, statusOf } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { localizedEquipmentName } from '@/records/localized-record'
import { writeLog } from '@/utils/log'
import {
  childrenOf,
  findGroup,
  findOrder,
  groupTitle,
  isGroup,
  isTelling,
  mayStart,
  placeholderGroup,
  titleOf,
  type OrderRecord,
} from '@/records/orders'
import { useDrawerApproval, type ApprovalTexts } from './approval'
import { openDetail, openGroupList, type StartAction } from './starts'

export interface OrderDrawerOptions {
  /** What is read from the server when it opens; the rest is shown as its list has it. */
  fetches?: readonly ('order' | 'group')[]
  /** What the start button does; without it there is none. */
  start?: StartAction
  canStart?(record: OrderRecord): boolean
  /** An order of a group takes the group's place in the drawer; else its detail opens above. */
  childrenInDrawer?: boolean
  /** The drawer is still there when the user comes back from a detail. */
  staysOpen?: boolean
  openList?(): void
  features?: readonly ('sop' | 'star' | 'material' | 'approvals')[]
  /** The equipment name that a favourite keeps. */
  names?: 'localized' | 'asSent'
  /** Booked materials close their drawer; else more can be booked. */
  booksOnce?: boolean
  star?: FavoriteOptions
  texts?: {
    loadFailed?: string
    approval?(): ApprovalTexts
  }
}

const idOf = (record: OrderRecord) => (isGroup(record) ? record.hierarchy_group_id : record.work_order_id)

/** A card that tells what is behind it is shown by then, and completed when the rest has come. */
const timeForRest = 2500

export function useOrderDrawer(options: OrderDrawerOptions) {
  const {
    fetches = ['group'],
    start,
    canStart = mayStart,
    openList = openGroupList,
    features = ['sop', 'star', 'material', 'approvals'],
    texts: { loadFailed = 'common.loadFailed', approval: approvalTexts } = {},
  } = options

  const visible = ref(false)
  const materialVisible = ref(false)
  /** What the card knows of the record; null once it is closed. */
  const opened = shallowRef<OrderRecord | null>(null)
  /** What was tapped gives the title, whatever comes of the record. */
  const tapped = shallowRef<OrderRecord | null>(null)
  /** The order of a group from which it was opened: its inspection begins there. */
  let focus: string | undefined
  const full = useLoad(
    async () => {
      const first = opened.value!
      const found = await (isGroup(first) ? findGroup(first.hierarchy_group_id) : findOrder(idOf(first)))
      // A group that the server no longer lists is shown as its card knew it.
      return found ?? full.value.value ?? (isGroup(first) ? first : null)
    },
    {
      about: () => opened.value,
      failed: (error) => writeLog('warn', 'composables/overlay-host', '[Overlay] not loaded:', error),
      gone: () => false,
    },
  ) as Load<OrderRecord | null>
  const record = computed(() => full.value.value ?? opened.value)
  /** It is shown as its card knows it: the rest is on its way, or couldn't be loaded. */
  const lacksRest = ref(false)
  const rest = computed(() => {
    if (!lacksRest.value) return ''
    if (full.loading.value) return 'coming'
    return kindOf(full.error.value) === 'network' ? 'offline' : 'missing'
  })
  const loading = computed(() => full.loading.value && !lacksRest.value)
  const sop = useSop()
  const starting = useBusy()

  const nameOf = (order: WorkOrder) =>
    options.names === 'asSent' ? order.equipment_name : localizedEquipmentName(order)
  const star = useFavorite(
    () => (visible.value && features.includes('star') ? orderTarget(record.value, nameOf) : null),
    options.star,
  )

  const tellMissing = () => toast(translate('home.workOrderIdMissing'))

  function close(): void {
    visible.value = materialVisible.value = lacksRest.value = false
    opened.value = null
    full.clear()
    sop.close()
  }

  async function open(row: OrderRecord, isFetched: boolean): Promise<void> {
    close()
    // Each opening is another one, also of the same card.
    tapped.value = opened.value = { ...row }
    visible.value = true
    if (isFetched) await complete()
    else full.set(opened.value)
  }

  async function complete(): Promise<void> {
    const first = opened.value!
    const showFirst = () => opened.value === first && (lacksRest.value = true)
    const timer = isTelling(first) ? setTimeout(showFirst, timeForRest) : undefined
    const found = await full.load()
    clearTimeout(timer)
    if (opened.value !== first) return
    const { value: error } = full.error
    lacksRest.value = full.failed.value && isTelling(first) && !isRefusal(statusOf(error))
    if (found || lacksRest.value) return
    close()
    toast(translate(loadFailed))
  }

  function completeAgain(): void {
    if (['missing', 'offline'].includes(rest.value)) void complete()
  }
  useReload(
    {
      load() {},
      renew() {
        if (rest.value) completeAgain()
        else if (visible.value && !loading.value) return full.renew()
      },
      failed: computed(() => ['missing', 'offline'].includes(rest.value)),
    },
    { lists: ['work-orders', 'approvals'], onReturn: true },
  )

  /** Shows an order or a group; its id and a title are enough where it is fetched. */
  async function show(
    row: OrderRecord,
    isFetched = fetches.includes(isGroup(row) ? 'group' : 'order'),
    orderId?: string,
  ): Promise<void> {
    if (isFetched && !idOf(row)) return tellMissing()
    const card =
      isFetched && isGroup(row)
        ? placeholderGroup(row.hierarchy_group_id, groupTitle(row, { plan: true }), row)
        : row
    focus = orderId
    await open(card, isFetched)
  }

  /** A group without orders has nothing to start. */
  const starts = computed(() => {
    const shown = record.value
    return Boolean(start) && !(isGroup(shown) && childrenOf(shown).length === 0)
  })
  const startable = computed(() => Boolean(starts.value && record.value && canStart(record.value)))

  /** Another one may be shown by then, or the same one completed. */
  function changed(shown: OrderRecord): void {
    if (record.value && idOf(record.value) === idOf(shown)) close()
  }
  const approval = useDrawerApproval(record, changed, approvalTexts)

  return {
    visible: readonly(visible),
    materialVisible: readonly(materialVisible),
    loading,
    record,
    title: computed(() => (tapped.value ? titleOf(tapped.value) : '')),
    rest,
    completeAgain,
    favorite: star.state,
    sop,
    features,
    starts,
    startable,
    showsSop: computed(() => Boolean(record.value) && features.includes('sop') && canViewSop()),
    show,
    close,
    toggleFavorite: star.toggle,
    starting: starting.busy,

    async start(): Promise<void> {
      const shown = record.value
      if (!shown || !start || !startable.value) return
      await starting.run(async () => {
        // The user may have closed the drawer, or opened another record, while it started.
        if (await start(shown, shown === tapped.value, focus)) changed(shown)
      })
    },
    async viewSop(): Promise<void> {
      const shown = record.value
      if (!shown) return
      if (isGroup(shown)) {
        await sop.openGroup(childrenOf(shown), shown.hierarchy_group_id)
        return
      }
      await sop.openOrder(shown, {
        complete: (whole) => {
          if (record.value === shown) full.set(whole)
        },
      })
    },
    viewDetail(): void {
      const order = record.value as WorkOrder | null
      if (!order?.work_order_id) return tellMissing()
      if (!options.staysOpen) close()
      void openDetail(order)
    },
    viewChild(order: WorkOrder): void {
      if (!order.work_order_id) tellMissing()
      else if (options.childrenInDrawer) void show({ ...order, isGroup: false })
      else void openDetail(order)
    },
    viewList(): void {
      if (!options.staysOpen) close()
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
    materialBooked(): void {
      if (options.booksOnce) materialVisible.value = false
    },

    ...approval,
  }
}
