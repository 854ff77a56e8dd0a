/** The documents that belong to a work order, or to each order of a group. */
import { readonly, ref, type Ref } from 'vue'
import type { WorkOrder } from '@/types'
import { matchSopLinks } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { localizedEquipmentName } from '@/records/localized-record'
import { writeLog } from '@/utils/log'
import { findOrder } from '@/records/orders'
import { can } from '@/utils/permissions'
import { within } from '@/utils/within'
import { known } from '../reading/known'
import { useLatest } from '../reading/latest'
import type { Older } from '../reading/load'

/** A document as the server matched it; the viewer reads its many fields. */
export type SopItem = Record<string, unknown>

/** The documents of one order of a group. */
interface SopBlock {
  work_order_id: string
  title: string
  equipment_name: string
  items: SopItem[]
  /** They couldn't be read: there may be some. */
  failed: boolean
}

export interface SopViewer {
  visible: boolean
  loading: boolean
  error: string
  /** The text key that tells why some are as they were read last. */
  older: Older
  title: string
  /** One block an order, in place of one list. */
  batchMode: boolean
  items: SopItem[]
  batchGroups: SopBlock[]
  /** Reads them once more. */
  retry?(): void
}

interface OpenSopOptions {
  /** The id in the title, if it isn't the order's. */
  titleId?: string
  /** Fetches an order that lacks its equipment or type, and hands over what it got. */
  complete?(order: WorkOrder): void
}

export interface Sop {
  /** Bind the viewer drawer to it. */
  viewer: Readonly<Ref<SopViewer>>
  openOrder(order: WorkOrder, options?: OpenSopOptions): Promise<void>
  openGroup(orders: readonly WorkOrder[], titleId: string): Promise<void>
  /** Shows a document that is fetched by other means, such as a favourite. */
  openWith(
    title: string,
    load: () => Promise<{ title?: string; items: SopItem[] }>,
    failed: FailedText,
  ): Promise<void>
  close(): void
}
type FailedText = (error: unknown) => string

export const canViewSop = (): boolean => can('sop:link:view')

const closed = (): SopViewer => ({
  visible: false,
  loading: false,
  error: '',
  older: '',
  title: '',
  batchMode: false,
  items: [],
  batchGroups: [],
})

const titleOf = (id: string) => `${translate('workorderDetail.sop.title')} - ${id}`
const loadFailed = () => translate('workorderDetail.sop.loadFailed')

export function useSop(): Sop {
  const viewer = ref<SopViewer>(closed())
  const latest = useLatest()

  /** Opens the viewer at once; what `load` brings is shown if the viewer still waits for it. */
  async function open(
    title: string,
    batchMode: boolean,
    load: () => Promise<Partial<SopViewer>>,
    failed: FailedText,
  ) {
    const isCurrent = latest.start()
    viewer.value = { ...closed(), visible: true, loading: true, title, batchMode }
    let loaded: Partial<SopViewer>
    try {
      loaded = await load()
    } catch (error) {
      writeLog('error', 'composables/documents/sop', '[SOP] not loaded:', error)
      loaded = { error: failed(error) }
    }
    const retry = () => void open(title, batchMode, load, failed)
    if (isCurrent()) viewer.value = { ...viewer.value, ...loaded, loading: false, retry }
  }

  return {
    viewer: readonly(viewer) as Readonly<Ref<SopViewer>>,
    async openOrder(order, { titleId = order.work_order_id ?? '', complete } = {}) {
      if (!canViewSop()) return
      const load = async () => findDocuments(complete ? await completed(order, complete) : order)
      await open(titleOf(titleId), false, load, loadFailed)
    },
    async openGroup(orders, titleId) {
      if (!canViewSop() || orders.length === 0) return
      const load = async () => {
        const blocks = await Promise.all(orders.map(blockOf))
        return {
          batchGroups: blocks.map(({ block }) => block),
          older: blocks.find(({ older }) => older)?.older,
        }
      }
      await open(titleOf(titleId), true, load, loadFailed)
    },
    openWith: (title, load, failed) => open(title, false, load, failed),
    close() {
      latest.drop()
      viewer.value = closed()
    },
  }
}

async function completed(order: WorkOrder, use: (order: WorkOrder) => void): Promise<WorkOrder> {
  if ((order.equipment_id && order.type) || !order.work_order_id) return order
  try {
    const full = await findOrder(order.work_order_id)
    if (!full) return order
    use(full)
    return full
  } catch (error) {
    writeLog('warn', 'composables/documents/sop', '[SOP] order not completed:', error)
    return order
  }
}

interface Found {
  items: SopItem[]
  older?: Older
}

/** Nobody waits longer for a silent server when the documents are on the phone. */
const copyAfter = 4000

/** What was read before stays there for the cellar: somebody may need it to lock a machine out. */
async function findDocuments({ equipment_id, type }: WorkOrder): Promise<Found> {
  const documents = known<SopItem[]>(`sop ${JSON.stringify([equipment_id, type])}`, async () => {
    const reply = await matchSopLinks({
      equipment_id: equipment_id || undefined,
      work_order_type: type || undefined,
    })
    return Array.isArray(reply?.items) ? reply.items : []
  })
  const answer = documents.read()
  const isLate = await within(copyAfter, answer).then(
    () => false,
    () => true,
  )
  // That there were none may have changed.
  if (!documents.value.value?.length) await answer
  const { value: items } = documents.value
  if (!items || (documents.failed.value && !items.length)) throw documents.error.value
  return { items, older: isLate ? 'common.notUpdated' : documents.older.value }
}

/** An order whose documents can't be read says so beside the others. */
async function blockOf(order: WorkOrder): Promise<{ block: SopBlock; older?: Older }> {
  const found = await findDocuments(order).catch((error: unknown) => {
    writeLog('warn', 'composables/documents/sop', '[SOP] not loaded:', order.work_order_id, error)
    return null
  })
  const block = {
    work_order_id: order.work_order_id,
    title: order.title ?? '',
    equipment_name: localizedEquipmentName(order),
    items: found?.items ?? [],
    failed: !found,
  }
  return { block, older: found?.older }
}
